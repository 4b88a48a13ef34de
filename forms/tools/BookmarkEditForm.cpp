/*
 * Shows the bookmarks as a tree with a head for each file and its marks below. Every row holds an
 * index into one flat vector of bookmarks, where an entry without a key stands for a whole file.
 * The commands look up the chosen entry and pass it to the bookmarks without touching the tree.
 * The tree is rebuilt from scratch by Refresh(), which the Changed callback runs.
 */
#include "forms/tools/BookmarkEditForm.h"

#include "core/AppPaths.h"
#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "widgets/DialogPlaces.h"
#include "widgets/MessageForm.h"
#include "widgets/StickyWindow.h"

#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>
#include <QVBoxLayout>

constexpr TMessage inputBookmarkTitle { "InputBookmarkTitle", "책갈피 이름" };
constexpr TMessage queryBookmarkTitle { "QueryBookmarkTitle", "책갈피 이름을 입력하세요:" };
constexpr TMessage deleteMarks { "BookMarkDelQuestion", "%s\n책갈피 %d개를 지울까요?" };

// Two marks or more bring up the question; one or none goes straight to the removal. File name and
// callback are held by value, since the answer may come after this has returned, but the bookmarks
// are held by reference and must still exist then.
void DeleteBookmarksOf(QObject* receiver, TBookmarks& bookmarks, const QString& file, std::function<void()> then)
{
    const auto remove = [&bookmarks, file, then = std::move(then)] {
        bookmarks.DeleteFileBookmarks(file);
        if (then)
            then();
    };
    const size_t count = bookmarks.MarksOf(file).size();
    if (count > 1)
        WideAsk(receiver, deleteMarks.With(ReadableNames(DisplayNameOfPath(file)), int(count)), remove);
    else
        remove();
}

TBookmarkEditForm::TBookmarkEditForm(TPlayer& player)
    : TDialog("BookmarkEditForm", "책갈피 편집", player.Window)
    , bookmarks(*player.Bookmarks)
    , tree(new QTreeWidget(this))
{
    (new TStickyWindow(*this))->SetSlack(10);
    tree->setObjectName("Tree");
    tree->setHeaderLabels({ "파일과 위치", "이름" });
    Rows().addWidget(tree);
    Buttons({
        { "GoButton", "이동", Stay, [this] { Go(); } },
        { "RenameButton", "이름 바꾸기...", Stay, [this] { Rename(); } },
        { "RemoveButton", "삭제", Stay, [this] { Remove(); } },
        { "CloseButton", "닫기", Cancel },
    });
    new QShortcut(Qt::Key_F2, this, [this] { Rename(); });
    new QShortcut(Qt::Key_Delete, this, [this] { Remove(); });
    connect(tree, &QTreeWidget::itemDoubleClicked, this, [this] { Go(); });
    // A file's head has no key, so it can be removed but neither gone to nor renamed.
    connect(tree, &QTreeWidget::currentItemChanged, this, [this] {
        const auto chosen = Chosen();
        Button("GoButton").setEnabled(chosen && !chosen->Key.isEmpty());
        Button("RenameButton").setEnabled(chosen && !chosen->Key.isEmpty());
        Button("RemoveButton").setEnabled(chosen.has_value());
    });
    // The callback stays set when the form is gone, so it holds a guarded pointer and then does
    // nothing.
    bookmarks.Changed = [form = QPointer(this)](const QString& addedKey) {
        if (form)
            form->Refresh(addedKey);
    };
    // With no bookmarks at all, no row ever becomes current and no signal would disable these.
    for (const char* name : { "GoButton", "RenameButton", "RemoveButton" })
        Button(name).setEnabled(false);
    Refresh({});
    resize(GrownWithText(*this, { 560, 360 }));
    tree->setColumnWidth(0, width() / 2);
}

// The chosen row stays where it is in the list, so that one mark after the other can be removed.
void TBookmarkEditForm::Refresh(const QString& addedKey)
{
    const QTreeWidgetItem* before = tree->currentItem();
    int wanted = before ? before->data(0, Qt::UserRole).toInt() : -1;
    // The signal this sends finds no row. Were a row still current while the vector is emptied,
    // Chosen() could look up an index that is no longer there.
    tree->setCurrentItem(nullptr);
    tree->clear();
    shown.clear();
    std::vector<QTreeWidgetItem*> rows;
    const auto add = [&](QTreeWidgetItem* row, const TBookmark& mark) {
        // A mark just added is found by its key in the current file. With no key given and no
        // earlier row, the first match is the head of the current file; it sets the index, so
        // later rows no longer match.
        if (mark.File == bookmarks.CurrentFile() && (addedKey.isEmpty() ? wanted < 0 : mark.Key == addedKey))
            wanted = int(rows.size());
        // The index is taken before both vectors grow, and they grow together, so it fits either
        // of them.
        row->setData(0, Qt::UserRole, int(rows.size()));
        rows.push_back(row);
        shown.push_back(mark);
    };
    QList<QTreeWidgetItem*> heads;
    for (const QString& file : bookmarks.Files()) {
        auto* head = heads.emplaceBack(new QTreeWidgetItem({ ReadableNames(DisplayNameOfPath(file)) }));
        head->setToolTip(0, ReadableNames(file));
        add(head, { file, {} });
        for (const TBookmark& mark : bookmarks.MarksOf(file))
            add(new QTreeWidgetItem(head, { mark.Key, mark.Label }), mark);
    }
    tree->addTopLevelItems(heads); // all at once, since the tree is laid out anew whenever some are added
    for (QTreeWidgetItem* head : heads)
        head->setFirstColumnSpanned(true);
    tree->expandAll();
    // If the last of five rows was chosen and is gone, 4 is held to 3, the new last row. With
    // nothing wanted, -1 becomes 0.
    if (!rows.empty())
        tree->setCurrentItem(rows[size_t(std::clamp(wanted, 0, int(rows.size()) - 1))]);
}

// Gives a copy, which stays good when the vector is refilled.
std::optional<TBookmark> TBookmarkEditForm::Chosen() const
{
    const QTreeWidgetItem* row = tree->currentItem();
    return row ? std::optional(shown[row->data(0, Qt::UserRole).toUInt()]) : std::nullopt;
}

void TBookmarkEditForm::Go()
{
    if (const auto mark = Chosen(); mark && !mark->Key.isEmpty())
        bookmarks.GoToBookmark(*mark);
}

// The mark is captured by value, since the list may be rebuilt before the name is entered.
void TBookmarkEditForm::Rename()
{
    if (const auto mark = Chosen(); mark && !mark->Key.isEmpty())
        InputQueryWide(this, inputBookmarkTitle, queryBookmarkTitle, mark->Label,
            [this, mark](const QString& label) { bookmarks.SetLabel(*mark, label.trimmed()); });
}

// A head removes all marks of its file, perhaps after a question; a mark's own row removes just
// that mark.
void TBookmarkEditForm::Remove()
{
    if (const auto mark = Chosen())
        mark->Key.isEmpty() ? DeleteBookmarksOf(this, bookmarks, mark->File) : bookmarks.Remove(*mark);
}
