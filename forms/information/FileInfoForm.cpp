/*
 * Shows what is known of one file as a tree, the file being picked from a list or dropped on the
 * window. A choice, a drop and a change of the open file all lead to FillFileInfoTree, which
 * empties the tree and puts the question to the inquiry; Take builds the tree from the answer. The
 * copied text is read back from the tree's items, so it holds what is on display.
 */
#include "forms/information/FileInfoForm.h"

#include "core/texts/MessageTable.h"
#include "forms/information/FileReport.h"
#include "platform/text/FileName.h"
#include "plugins/input/InputPlugIns.h"
#include "widgets/DialogPlaces.h"
#include "widgets/URLDragDrop.h"

#include <QBoxLayout>
#include <QClipboard>
#include <QComboBox>
#include <QHeaderView>
#include <QPushButton>
#include <QStringListModel>
#include <QTreeWidget>

// With `hasCurrent` the list must not be empty, as its first name is replaced.
TFileInfoForm::TFileInfoForm(QStringList listed, bool hasCurrent, int chosen, QWidget* owner)
    : TDialog("FileInfoForm", "파일 정보", owner)
    , files(std::move(listed))
    , hasCurrent(hasCurrent)
{
    QStringList names;
    for (const QString& file : files)
        names << NameInFolder(ReadableNames(file));
    if (hasCurrent)
        names.first() = TMessage("FileInfoCurrent", "[현재 파일]");
    choice = NameChoice("TntComboBox1", this);
    choice->setModel(new QStringListModel(names, choice));
    choice->setCurrentIndex(chosen < files.size() ? chosen : 0);
    AddField("TntComboBox1", "파일 선택:", *choice);

    tree = Named("TntTreeView1", new QTreeWidget(this));
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    tree->header()->setStretchLastSection(false);
    tree->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    Rows().addWidget(tree, 1);

    Buttons({
        { "TntButton2", "플러그인 정보(&W)", Stay,
            [this] { TInputPlugIns::Current()->ShowWinampFileInfoBox(shown, VTLWindow(winId())); } },
        { "TntButton1", "닫기(&C)", Cancel },
        { "TntButton3", "복사(&O)", Stay, [this] { QGuiApplication::clipboard()->setText(TreeText()); } },
    });
    MoveButtonsLeft(*this, { "TntButton3" });
    Button("TntButton1").setDefault(true);
    resize(GrownWithText(*this, { 661, 609 }));

    auto* drops = new TURLDragDrop(*this);
    drops->TakesText = [] { return false; };
    drops->OnDrop = [this](const QStringList& dropped, Qt::KeyboardModifiers) {
        // This comes before the fill: it makes `select` run with index -1 and so with an empty
        // name, which would otherwise replace the dropped file. It also keeps TakeCurrent from
        // overwriting that file, since index 0 is no longer chosen.
        choice->setCurrentIndex(-1);
        FillFileInfoTree(dropped.first());
    };
    const auto select = [this] { FillFileInfoTree(files.value(choice->currentIndex())); };
    connect(choice, &QComboBox::currentIndexChanged, this, select);
    // The index was set before the connection was made, so the first fill has to be started by
    // hand.
    select();
}

void TFileInfoForm::FillFileInfoTree(const QString& fileName)
{
    tree->clear();
    shown = fileName;
    const auto* plugIns = TInputPlugIns::Current();
    // The button's action uses Current() without a check and relies on being disabled here when
    // there are no plug-ins.
    Button("TntButton2").setEnabled(plugIns && plugIns->HasInfoBox(fileName));
    inquiry.Ask([fileName](std::stop_token) { return DescribeFile(fileName); },
        [this](const TFileDescription& file) { Take(file); });
}

void TFileInfoForm::TakeCurrent(const QString& fileName)
{
    if (!hasCurrent)
        return;
    // Stored even while another item is chosen, so that a later return to the first item describes
    // the new file. Its label names no file and can stay.
    files.first() = fileName;
    if (choice->currentIndex() == 0)
        FillFileInfoTree(fileName);
}

void TFileInfoForm::Take(const TFileDescription& file)
{
    // The tree stays empty in these two cases.
    if (file.State == TFileDescription::NoLibrary || file.State == TFileDescription::NoFile)
        return;
    const QString head = file.State == TFileDescription::Described ? file.Name
        : file.State == TFileDescription::NotRecognised            ? "Cannot detect file..."
        : file.State == TFileDescription::Failed                   ? fileInfoFailedStr.Text()
                                                                   : "File Open Error...";
    auto* root = new QTreeWidgetItem(QStringList(head));
    for (const auto& stream : file.Streams) {
        auto* node = new QTreeWidgetItem(root, { stream.Heading });
        for (const QString& parameter : stream.Parameters)
            new QTreeWidgetItem(node, { ReadableNames(parameter) });
    }
    tree->addTopLevelItem(root);
    tree->expandAll();
}

// Walks the items from top to bottom and indents each by three spaces for every item above it: the
// file's name by none, "Video #1" by three, "Width : 320 pixels" by six.
QString TFileInfoForm::TreeText() const
{
    QStringList lines;
    for (QTreeWidgetItemIterator node(tree); *node; ++node) {
        QString line = (*node)->text(0);
        for (const QTreeWidgetItem* above = (*node)->parent(); above; above = above->parent())
            line.prepend("   ");
        lines << line;
    }
    return lines.join(u'\n');
}
