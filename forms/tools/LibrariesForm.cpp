#include "forms/tools/LibrariesForm.h"

#include "core/texts/MessageTable.h"
#include "filterbase/CodecModule.h"
#include "platform/threads/Background.h"
#include "widgets/DialogPlaces.h"
#include "widgets/Look.h"

#include <QHeaderView>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

constexpr TMessageArray presence { "EssFilePresence", "없음", "있음" };

struct TLibrary {
    TCodecLibrary Library;
    const char* Format;
    const char* Package = nullptr; // null: it is named after the file
};
constexpr TLibrary libraries[] = {
    { TCodecLibrary::Mpeg2, "MPEG-1, MPEG-2", "libmpeg2-4" },
    { TCodecLibrary::Xvid, "MPEG-4" },
    { TCodecLibrary::Theora, "Theora" },
    { TCodecLibrary::Vorbis, "Vorbis" },
    { TCodecLibrary::Mad, "MP1, MP2, MP3" },
    { TCodecLibrary::Faad, "AAC" },
    { TCodecLibrary::A52, "AC-3", "liba52-0.7.4" },
    { TCodecLibrary::Dts, "DTS" },
    { TCodecLibrary::Lame, "MP3 (LAME)" },
};
static_assert(std::size(libraries) == codecLibraryCount);

QString PackageOf(const TLibrary& library)
{
    return library.Package ? library.Package : CodecModuleName(library.Library).remove(".so.");
}

constexpr int stateColumn = 3;

} // namespace

TLibrariesForm::TLibrariesForm(QWidget* owner)
    : TDialog("EssFileMagForm", "필수 파일 관리", owner)
{
    Label("Prompt", "없는 라이브러리는 패키지 관리자로 설치할 수 있습니다. 나머지 기능은 그대로 쓸 수 있습니다.");
    auto* list = new QTreeWidget(this);
    list->setObjectName("List");
    list->setHeaderLabels({ "형식", "라이브러리", "패키지", "상태" });
    list->setRootIsDecorated(false);
    list->header()->setSectionResizeMode(QHeaderView::Stretch);
    Rows().addWidget(list);
    Buttons({ { "CloseButton", "닫기", Cancel } });
    resize(GrownWithText(*this, { 560, 380 }));

    for (const TLibrary& each : libraries)
        new QTreeWidgetItem(list, { each.Format, CodecModuleName(each.Library), PackageOf(each) });
    RunInBackground(
        list,
        [] {
            std::vector<bool> found;
            for (const TLibrary& each : libraries)
                found.push_back(bool(LoadLibraryFromAppFolder(CodecModuleName(each.Library))));
            return found;
        },
        [list](const std::vector<bool>& found) {
            for (int row = 0; row < list->topLevelItemCount(); row++) {
                const bool isThere = found[size_t(row)];
                list->topLevelItem(row)->setText(stateColumn, presence[isThere]);
                list->topLevelItem(row)->setForeground(stateColumn, QColor(isThere ? Look::Text : Look::Lamp));
            }
        });
}
