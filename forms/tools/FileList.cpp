#include "forms/tools/FileList.h"

#include "core/texts/SharedTexts.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "widgets/DialogPlaces.h"

#include <QApplication>
#include <QDateTime>
#include <QElapsedTimer>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QLocale>
#include <QPainter>
#include <QScrollBar>

namespace {

enum TColumn { NameColumn, SizeColumn, TypeColumn, TimeColumn };

} // namespace

class TFileList::TItem : public QTreeWidgetItem {
public:
    TItem(const FolderName& entry, bool isFolder)
        : Name(entry.Name)
        , IsFolder(isFolder)
        , order(NaturalKey(ReadableNames(NameInFolder(Name))))
    {
        setText(NameColumn, ReadableNames(NameInFolder(Name)));
        setTextAlignment(SizeColumn, Qt::AlignTrailing | Qt::AlignVCenter);
        ShowKind();
    }

    void Know(const FileEntry& found)
    {
        Size = found.IsFolder ? 0 : found.Size;
        Modified = found.Modified;
        if (std::exchange(IsFolder, found.IsFolder) != found.IsFolder)
            ShowKind();
        if (!IsFolder)
            setText(SizeColumn, QLocale::system().formattedDataSize(Size));
        setText(TimeColumn, QLocale::system().toString(QDateTime::fromSecsSinceEpoch(Modified), QLocale::ShortFormat));
    }

    bool operator<(const QTreeWidgetItem& item) const override
    {
        const auto& other = static_cast<const TItem&>(item);
        const QHeaderView& header = *treeWidget()->header();
        if (IsFolder != other.IsFolder) // folders stand above in either order
            return IsFolder == (header.sortIndicatorOrder() == Qt::AscendingOrder);
        const int column = header.sortIndicatorSection();
        if (column == SizeColumn && Size != other.Size)
            return Size < other.Size;
        if (column == TimeColumn && Modified != other.Modified)
            return Modified < other.Modified;
        if (column == TypeColumn && text(TypeColumn) != other.text(TypeColumn))
            return text(TypeColumn) < other.text(TypeColumn);
        return order < other.order;
    }

    const QString Name;
    bool IsFolder;
    int64_t Size = 0, Modified = 0;

private:
    const std::u16string order;

    void ShowKind()
    {
        const QStyle& style = *QApplication::style();
        static const QIcon folder = style.standardIcon(QStyle::SP_DirIcon);
        static const QIcon file = style.standardIcon(QStyle::SP_FileIcon);
        setIcon(NameColumn, IsFolder ? folder : file);
        setText(TypeColumn, IsFolder ? QString() : ExtensionOfFile(Name).mid(1).toUpper());
    }
};

TFileList::TFileList(QWidget* parent)
    : QTreeWidget(parent)
{
    setObjectName("Files");
    setHeaderLabels({ QFileSystemModel::tr("Name"), QFileSystemModel::tr("Size"), QFileSystemModel::tr("Type"),
        QFileSystemModel::tr("Date Modified") });
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    header()->setStretchLastSection(false);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setSectionResizeMode(NameColumn, QHeaderView::Stretch);
    header()->setSectionsClickable(true);
    header()->setSortIndicatorShown(true);
    RememberOrder(*header());
    connect(header(), &QHeaderView::sortIndicatorChanged, this, &QTreeWidget::sortItems);
}

void TFileList::GoTo(const QString& newFolder)
{
    const QString whole = newFolder.endsWith(u'/') ? newFolder : newFolder + u'/';
    if (whole != folder) {
        folder = whole;
        isClosed = false;
        listed.clear();
        items.clear();
        clear();
        Entered();
    }
    ReadAgain();
}

void TFileList::ReadAgain()
{
    const auto read = [folder = folder] {
        std::vector<FolderName> names = NamesIn(folder);
        const bool mayNotRead = names.empty() && IsClosed(folder);
        return std::pair(std::move(names), mayNotRead);
    };
    RunInBackground(this, read, [this, now = ++reading](const std::pair<std::vector<FolderName>, bool>& found) {
        if (now != reading)
            return;
        if (found.first != listed)
            Fill(found.first);
        if (std::exchange(isClosed, found.second) != isClosed)
            viewport()->update();
    });
}

void TFileList::paintEvent(QPaintEvent* event)
{
    QTreeWidget::paintEvent(event);
    if (isClosed)
        QPainter(viewport()).drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, Texts::ClosedFolderMsg);
}

void TFileList::Filter(const QString& newMask, bool withHidden)
{
    mask = newMask;
    showsHidden = withHidden;
    Fill(std::vector(listed));
}

bool TFileList::IsWanted(const FolderName& entry) const
{
    const QString name = NameInFolder(entry.Name);
    return (showsHidden || !name.startsWith(u'.')) && (entry.Kind != FolderName::File || MatchesMask(name, mask));
}

void TFileList::Fill(const std::vector<FolderName>& names)
{
    const QStringList marked = Selected();
    const QString current = currentItem() ? static_cast<TItem*>(currentItem())->Name : QString();
    const int scrolled = verticalScrollBar()->value();
    listed = names;
    items.clear();
    clear();
    QList<QTreeWidgetItem*> rows;
    QStringList files, links, folders;
    for (const FolderName& entry : listed) {
        if (!IsWanted(entry))
            continue;
        // What a link leads to is found later. Until then its name says what it is likely to be.
        const bool isFolder = entry.Kind == FolderName::Folder
            || (entry.Kind == FolderName::Unknown && !MatchesMask(NameInFolder(entry.Name), mask));
        rows += items[entry.Name] = new TItem(entry, isFolder);
        (entry.Kind == FolderName::File ? files : entry.Kind == FolderName::Folder ? folders : links) += entry.Name;
    }
    addTopLevelItems(rows);
    sortItems(header()->sortIndicatorSection(), header()->sortIndicatorOrder());
    verticalScrollBar()->setValue(scrolled);
    setCurrentItem(items.value(current), NameColumn, QItemSelectionModel::NoUpdate);
    if (items.contains(sought))
        Select(sought);
    else if (!marked.isEmpty())
        SelectAgain({ marked.begin(), marked.end() });
    round++;
    AskSizes(files, LookAt);
    AskSizes(links + folders, LookShortly); // one of these may hang
}

void TFileList::AskSizes(QStringList names, TLook lookAt)
{
    constexpr int atOnce = 100; // ms
    if (names.isEmpty())
        return;
    const auto look = [names, lookAt] {
        QElapsedTimer clock;
        clock.start();
        std::vector<std::optional<FileEntry>> found;
        while (std::ssize(found) < names.size() && clock.elapsed() < atOnce)
            found.push_back(lookAt(names[std::ssize(found)]));
        return found;
    };
    RunInBackground(this, look, [this, names, lookAt, now = round](const std::vector<std::optional<FileEntry>>& found) {
        if (now != round)
            return;
        for (const auto& each : found) {
            TItem* item = each ? items.value(each->Name) : nullptr;
            if (!item)
                continue;
            {
                const QSignalBlocker quiet(model()); // it looks for each item that tells of a change, among all
                item->Know(*each);
            }
            if (!item->IsFolder && !MatchesMask(NameInFolder(each->Name), mask))
                delete items.take(each->Name);
        }
        viewport()->update();
        if (std::ssize(found) == names.size()) // earlier the rows would jump about, and many take long to sort
            sortItems(header()->sortIndicatorSection(), header()->sortIndicatorOrder());
        AskSizes(names.sliced(std::ssize(found)), lookAt);
    });
}

void TFileList::Select(const QString& name)
{
    TItem* item = items.value(name);
    sought = item ? QString() : name;
    if (!item)
        return;
    item->setSelected(true);
    setCurrentItem(item, NameColumn, QItemSelectionModel::NoUpdate);
    scrollToItem(item);
}

// All at once, since there may be very many. Some aren't listed any more.
void TFileList::SelectAgain(const QSet<QString>& names)
{
    QItemSelection rows;
    const auto isMarked = [&](int row) {
        return row < topLevelItemCount() && names.contains(static_cast<TItem*>(topLevelItem(row))->Name);
    };
    for (int row = 0, first = 0; row < topLevelItemCount(); row++) {
        if (!isMarked(row))
            first = row + 1;
        else if (!isMarked(row + 1))
            rows.select(model()->index(first, 0), model()->index(row, columnCount() - 1));
    }
    selectionModel()->select(rows, QItemSelectionModel::Select);
    if (rows.isEmpty())
        Q_EMIT itemSelectionChanged();
}

QStringList TFileList::Selected() const
{
    QStringList files, folders;
    for (QTreeWidgetItem* item : selectedItems()) {
        const auto& each = static_cast<const TItem&>(*item);
        (each.IsFolder ? folders : files) += each.Name;
    }
    return files.isEmpty() ? folders : files;
}

std::optional<FileEntry> TFileList::Known(const QString& name) const
{
    const TItem* item = items.value(name);
    return item ? std::optional(FileEntry { name, item->IsFolder }) : std::nullopt;
}
