#include "prefs/own/ConfigAssociateForm.h"

#include "core/texts/SharedTexts.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "widgets/MessageForm.h"
#include "widgets/ProgramIcon.h"

#include <QBuffer>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTreeWidget>

namespace {

constexpr TMessage notSaved { "CfgAssociationsNotSavedMsg", "파일 연결을 저장할 수 없습니다.\n%s" };

constexpr TPageRow usualNote[] = { Rows::Note("AssociateNote",
    "선택한 형식의 파일은 파일 관리자에서 이 플레이어로 열립니다. 선택을 지우면 이전 프로그램으로 돌아갑니다.") };
constexpr TPageRow portableNote[] = { Rows::Note(
    "PortableNote", "휴대용으로 실행 중인 플레이어는 이 컴퓨터의 파일 연결을 바꾸지 않습니다.") };

enum { ExtensionColumn, DescriptionColumn, ProgramColumn, ColumnCount };
constexpr int typesRole = Qt::UserRole;

QString Save(const QMap<QString, bool>& wishes)
{
    if (wishes.isEmpty())
        return {};
    const QString error = wishes.values().contains(true) ? JoinDesktop() : QString();
    return error.isEmpty() ? SaveAssociations(wishes) : error;
}

} // namespace

QString JoinDesktop()
{
    QMap<int, QByteArray> icons;
    for (const int size : { 16, 32, 48, 128 }) {
        QBuffer file(&icons[size]);
        ProgramPicture(size).save(&file, "PNG");
    }
    return RegisterOwnFileTypes(icons);
}

TConfigAssociateForm::TConfigAssociateForm(TPlayer& player, TPageRows)
    : TBaseConfigForm(player, IsPortable() ? portableNote : usualNote)
    , tree(new QTreeWidget(this))
{
    tree->setObjectName("Associations");
    tree->setProperty("IsData", true);
    tree->setColumnCount(ColumnCount);
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    tree->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    tree->setEnabled(!IsPortable());
    connect(tree, &QTreeWidget::itemChanged, this, [this](const QTreeWidgetItem* item) {
        if (isShowing)
            return;
        for (const QString& type : item->data(ExtensionColumn, typesRole).toStringList())
            wishes[type] = item->checkState(ExtensionColumn) == Qt::Checked;
        PostOnce(this, 0, [this] { Exchange(); }); // a group's box changes all of its rows
    });
    auto* holder = new QHBoxLayout;
    holder->addWidget(tree);
    AddWide(*holder, true);
}

TConfigAssociateForm::~TConfigAssociateForm()
{
    if (!wishes.isEmpty())
        RunInBackground([wishes = wishes] { Save(wishes); });
}

void TConfigAssociateForm::showEvent(QShowEvent* event)
{
    TBaseConfigForm::showEvent(event);
    Exchange();
}

// A worker saves what was ticked, and reads what the desktop has then.
void TConfigAssociateForm::Exchange()
{
    if (std::exchange(isBusy, true))
        return;
    struct TJob {
        QMap<QString, bool> Wishes;
        std::vector<TGroup> Groups;
        QString Error = {};
    };
    const auto& types = player.Options<TFileTypeOptions>();
    const auto job = std::make_shared<TJob>(TJob { std::exchange(wishes, {}),
        {
            { Texts::VideoExtFilterMsg, SplitNames(types.Video.Extensions) + SplitNames(types.Other.Extensions) },
            { Texts::AudioExtFilterMsg, SplitNames(types.Audio.Extensions) },
            { Texts::PlayListExtFilterMsg, SplitNames(types.PlayList.Extensions) },
        } });
    RunInBackground(
        [job] {
            job->Error = Save(job->Wishes);
            for (TGroup& group : job->Groups) {
                group.Extensions.sort(Qt::CaseInsensitive);
                group.Rows = ListAssociations(group.Extensions);
            }
        },
        [job, page = QPointer(this)] {
            if (!job->Error.isEmpty())
                WideMessageDlg(notSaved.With(job->Error), ErrorMessage);
            if (!page)
                return;
            page->isBusy = false;
            page->wishes.isEmpty() ? page->Show(job->Groups) : page->Exchange();
        });
}

// Rows that stand already stay, and so do the mark and the scroll bar.
void TConfigAssociateForm::Show(const std::vector<TGroup>& groups)
{
    const QScopedValueRollback showing(isShowing, true);
    const auto child = [](QTreeWidgetItem& parent, int index) {
        return index < parent.childCount() ? parent.child(index) : new QTreeWidgetItem(&parent);
    };
    for (int groupIndex = 0; const TGroup& group : groups) {
        QTreeWidgetItem& head = *child(*tree->invisibleRootItem(), groupIndex++);
        if (head.text(ExtensionColumn).isEmpty()) {
            head.setText(ExtensionColumn, group.Caption);
            head.setCheckState(ExtensionColumn, Qt::Unchecked);
            head.setFlags(head.flags() | Qt::ItemIsAutoTristate);
            head.setExpanded(true);
        }
        head.setHidden(group.Rows.empty());
        while (head.childCount() > int(group.Rows.size()))
            delete head.child(head.childCount() - 1);
        for (int index = 0; const TAssociation& row : group.Rows) {
            QTreeWidgetItem& item = *child(head, index++);
            item.setText(ExtensionColumn, row.Extensions.join(' '));
            item.setText(DescriptionColumn, row.Description);
            item.setText(ProgramColumn, row.Program);
            item.setData(ExtensionColumn, typesRole, row.Types);
            item.setCheckState(ExtensionColumn, row.IsOurs ? Qt::Checked : Qt::Unchecked);
        }
    }
}

void TConfigAssociateForm::RestoreDefaults()
{
    for (int i = 0; i < tree->topLevelItemCount(); i++)
        tree->topLevelItem(i)->setCheckState(ExtensionColumn, Qt::Unchecked);
}
