#include "forms/tools/DirectGoForm.h"

#include "core/AppPaths.h"
#include "engine/UrlHistory.h"
#include "platform/text/FileName.h"
#include "widgets/DialogPlaces.h"
#include "widgets/URLDragDrop.h"

#include <QTreeWidget>
#include <QVBoxLayout>

enum { captionColumn, pathColumn };

static QString WithoutSlash(const QString& path)
{
    return path.size() > 1 && path.endsWith(u'/') ? path.chopped(1) : path;
}

QString DirectGoCaption(const TSettingsKey& stored, const QString& path)
{
    if (const QVariant caption = stored.ReadValue(path); caption.typeId() == QMetaType::QString)
        return caption.toString();
    const QString name = DisplayNameOfPath(WithoutSlash(path));
    return ReadableNames(name.isEmpty() ? path : name);
}

void StoreDirectGo(const TSettingsKey& stored, const QString& path)
{
    const QString name = WithoutSlash(path);
    if (!name.isEmpty() && !stored.ValueExists(name))
        stored.WriteInteger(name, 0);
}

TDirectGoForm::TDirectGoForm(const TSettingsKey& stored, QWidget* owner)
    : TDialog("DirectGoForm", "바로 가기 편집", owner)
    , stored(stored)
    , shown(stored.GetValueNames())
    , list(new QTreeWidget(this))
{
    list->setObjectName("List");
    list->setHeaderLabels({ "이름", "위치" });
    list->setRootIsDecorated(false);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setEditTriggers(QAbstractItemView::NoEditTriggers); // the path can't be changed
    for (const QString& path : shown)
        Add(path);
    Rows().addWidget(list);

    const auto rename = [this] { list->editItem(list->currentItem(), captionColumn); };
    connect(list, &QTreeWidget::itemDoubleClicked, this, rename);
    Buttons({
        { "OkButton", "확인", Accept, [this] { Store(); } },
        { "RenameButton", "이름 바꾸기", Stay, rename },
        { "RemoveButton", "삭제", Stay, [this] { qDeleteAll(list->selectedItems()); } },
        { "CancelButton", "취소", Cancel },
    });
    resize(GrownWithText(*this, { 560, 320 }));

    auto* target = new TURLDragDrop(*this);
    target->TakesText = [] { return false; };
    target->OnDrop = [this](const QStringList& names, Qt::KeyboardModifiers) {
        for (const QString& name : names) {
            const QString path = WithoutSlash(AddressWithoutPassword(name));
            if (list->findItems(ReadableNames(path), Qt::MatchExactly, pathColumn).isEmpty())
                Add(path);
        }
    };
}

void TDirectGoForm::Add(const QString& path)
{
    auto* item = new QTreeWidgetItem(list, { DirectGoCaption(stored, path), ReadableNames(path) });
    item->setData(pathColumn, Qt::UserRole, path);
    item->setFlags(item->flags() | Qt::ItemIsEditable);
}

void TDirectGoForm::Store() const
{
    QStringList removed = shown;
    for (QTreeWidgetItemIterator item(list); *item; ++item) {
        const QString path = (*item)->data(pathColumn, Qt::UserRole).toString();
        const QString caption = (*item)->text(captionColumn).trimmed();
        removed.removeOne(path);
        if (caption.isEmpty() || !shown.contains(path))
            stored.WriteInteger(path, 0);
        if (!caption.isEmpty() && caption != DirectGoCaption(stored, path))
            stored.WriteString(path, caption);
    }
    for (const QString& path : removed)
        stored.DeleteValue(path);
}
