#include "forms/playlist/PlayListEditForm.h"

#include "core/texts/MessageTable.h"
#include "engine/Errand.h"
#include "engine/Player.h"
#include "forms/playlist/EntryFiles.h"
#include "forms/playlist/PlayListSide.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListWriter.h"
#include "widgets/Dialog.h"
#include "widgets/MessageForm.h"
#include "widgets/URLDragDrop.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr TMessage albumQueryTitle { "AlbumQueryTitle", "목록 이름:" };
constexpr TMessage newAlbumNameMsg { "NewAlbumNameMsg", "새 목록" };
constexpr TMessage renameAlbumNameMsg { "RenameAlbumNameMsg", "목록 이름 바꾸기" };
constexpr TMessage queryDeleteAlbumMsg { "QueryDeleteAlbumMsg", "이 목록을 지울까요?" };
constexpr TMessage queryClearAlbumMsg { "QueryClearAlbumMsg", "저장한 이 목록을 비울까요?" };
constexpr TMessage cannotRenameMLPlayList { "CannotRenameMLPlayList",
    "미디어 라이브러리의 목록은 이름을 바꿀 수 없습니다." };
constexpr TMessage cannotDeleteMLPlayList { "CannotDeleteMLPlayList", "미디어 라이브러리의 목록은 지울 수 없습니다." };
constexpr TMessage nameTaken { "AlbumNameTaken", "이 이름은 이미 쓰이고 있거나 쓸 수 없습니다." };
constexpr TMessage fileTaken { "AlbumFileTaken", "이 파일은 다른 목록이 쓰고 있습니다." };

// Some disks ignore case.
bool IsSameFile(const QString& one, const QString& other) { return one.compare(other, Qt::CaseInsensitive) == 0; }

struct TAlbumQuestion {
    QString Caption;
    QString Name = {};
    QString File = {};
    bool Renames = false; // it may keep its name, and needs no file
};

// An album's name, and the file for its entries.
class TPlayListEditForm : public TDialog {
public:
    using TAnswer = std::function<void(const QString& name, const QString& file)>; // the file may be empty

    TPlayListEditForm(TPlayer& player, const TAlbumQuestion& question, const TAnswer& answer)
        : TDialog("PlayListEditForm", question.Caption, player.PlayListSide->Owner())
        , albums(*player.Albums)
        , question(question)
        , isLocked(question.Renames && question.Name == TAlbum::DefaultName)
        , nameEdit(Edit("TntEdit1", albumQueryTitle, isLocked ? "Default" : question.Name))
        , complaint(Label("Complaint", {}))
        , external(Check("TntCheckBox1", "파일로 저장", !question.Renames || !question.File.isEmpty()))
        , fileEdit(*new QLineEdit(question.File, this))
        , followsName(question.File.isEmpty())
    {
        nameEdit.setEnabled(!isLocked);
        nameEdit.selectAll();
        fileEdit.setMinimumWidth(56 * fontMetrics().horizontalAdvance(u'0'));
        TakeDroppedFile(fileEdit, true);
        auto* browse = new QPushButton("...", this);
        browse->setAutoDefault(false);
        AddField("FilenameEdit1", "파일:", fileEdit).addWidget(browse);
        HangOn(external, fileEdit);
        browse->setEnabled(external.isChecked());
        Buttons({ { "OkButton", "확인", Accept, [this, answer] { answer(Name(), File()); } },
            { "CancelButton", "취소", Cancel } });

        connect(browse, &QPushButton::clicked, this, [this] { Browse(); });
        connect(&external, &QCheckBox::toggled, browse, &QWidget::setEnabled);
        connect(&external, &QCheckBox::toggled, this, [this] { Judge(); });
        connect(&fileEdit, &QLineEdit::textEdited, this, [this] { followsName = false; });
        connect(&fileEdit, &QLineEdit::textChanged, this, [this] { Judge(); });
        connect(&nameEdit, &QLineEdit::textChanged, this, [this] { NameChanged(); });
        NameChanged();
    }

private:
    QString Name() const { return isLocked ? question.Name : nameEdit.text().trimmed(); }

    QString File() const
    {
        QString file = fileEdit.text();
        if (!external.isChecked() || file == question.File)
            return external.isChecked() ? file : QString();
        if (!file.startsWith(u'/'))
            file.prepend(PlayListFolder());
        return ExtensionOfFile(file).isEmpty() ? QString(file + ".vpl") : ListFileName(TListFormat::ByExtension, file);
    }

    void NameChanged()
    {
        const QString stem = PlayListFolder() + nameEdit.text().trimmed().replace(u'/', u'_');
        QString file = stem + ".vpl";
        for (int number = 1; !albums.IsFileFree(file); number++)
            file = stem + u'(' + QString::number(number) + ").vpl";
        if (followsName)
            fileEdit.setText(stem == PlayListFolder() ? stem : file);
        Judge();
    }

    void Judge()
    {
        const bool isOwn = question.Renames && Name().compare(question.Name, Qt::CaseInsensitive) == 0;
        const bool isFree = isOwn || albums.IsNameFree(Name());
        const bool lacksFile = external.isChecked() && NameInFolder(fileEdit.text()).isEmpty();
        const bool sharesFile =
            external.isChecked() && !IsSameFile(File(), question.File) && !albums.IsFileFree(File());
        complaint.setText(!isFree && !Name().isEmpty() ? nameTaken.Text() : sharesFile ? fileTaken.Text() : QString());
        Button("OkButton").setEnabled(isFree && !lacksFile && !sharesFile);
    }

    void Browse()
    {
        const TFileQuestion which { TFileQuestion::NewFile, {},
            "PlayListFile|*.vpl;*.pls;*.m3u;*.m3u8;*.asx|All files (*.*)|*.*", fileEdit.text(), false };
        AskForFiles(this, which, [this](const QStringList& names) {
            followsName = false;
            fileEdit.setText(names.first());
        });
    }

    const TAlbums& albums;
    const TAlbumQuestion question;
    const bool isLocked;
    QLineEdit& nameEdit;
    QLabel& complaint;
    QCheckBox& external;
    QLineEdit& fileEdit;
    bool followsName; // the file is named after the album
};

void EditAlbumProperties(TPlayer& player, const TAlbumQuestion& question, const TPlayListEditForm::TAnswer& answer)
{
    auto* form = new TPlayListEditForm(player, question, answer);
    form->Show();
    form->setWindowTitle(question.Caption);
}

// An album may end while a question stands open, and the next one come. The deed is not meant for that.
void ForThisAlbum(TAlbums& albums, const QString& name, const std::function<void()>& deed)
{
    albums.LoadAlbum(name);
    if (albums.AlbumName() == name)
        deed();
}

} // namespace

void AskForNewAlbum(TPlayer& player)
{
    EditAlbumProperties(
        player, { newAlbumNameMsg }, [&albums = *player.Albums](const QString& name, const QString& file) {
            albums.NewAlbum(name, file);
            albums.RefreshAlbumList();
        });
}

void AskToRenameAlbum(TPlayer& player)
{
    TAlbums& albums = *player.Albums;
    const TAlbum old = albums.Album();
    if (old.IsOfLibrary()) {
        WideShowMessage(cannotRenameMLPlayList);
        return;
    }
    EditAlbumProperties(player, { renameAlbumNameMsg, old.Name, old.File, true },
        [&player, &albums, old](const QString& name, const QString& file) {
            const auto rename = [&albums, old, name](const QString& free) {
                ForThisAlbum(albums, old.Name, [&] { albums.RenameAlbum(name, free); });
            };
            if (IsSameFile(file, old.File))
                rename(old.File);
            else if (file.isEmpty())
                rename(file);
            else
                UnlessKept(player, file, rename);
        });
}

void AskToCopyAlbum(TPlayer& player, bool onlySelected)
{
    TAlbums& albums = *player.Albums;
    const TAlbum old = albums.Album();
    std::vector<TPlayListEntry> chosen; // the marks go along with what plays meanwhile
    if (onlySelected)
        chosen = player.PlayList->AlbumEntries().Copy(true);
    EditAlbumProperties(player, { newAlbumNameMsg, TAlbums::Caption(old.Name.sliced(old.IsOfLibrary())) },
        [&player, &albums, old, chosen](const QString& name, const QString& file) {
            const auto copy = [&albums, old, name, chosen](const QString& free) {
                ForThisAlbum(albums, old.Name, [&] { albums.CopyAlbum(name, free, chosen); });
            };
            file.isEmpty() ? copy(file) : UnlessKept(player, file, copy);
        });
}

void AskToDeleteAlbum(TPlayer& player)
{
    TAlbums& albums = *player.Albums;
    const TAlbum old = albums.Album();
    if (old.IsOfLibrary()) {
        WideShowMessage(cannotDeleteMLPlayList);
        return;
    }
    const auto remove = [&albums, old] { ForThisAlbum(albums, old.Name, [&] { albums.DeleteAlbum(); }); };
    WideMessageDlg(
        TAlbums::Caption(old.Name) + '\n' + queryDeleteAlbumMsg, WarningMessage, YesButton | NoButton,
        [remove](TMessageButton answer) { answer == YesButton ? remove() : void(); }, NoButton);
}

void ClearPlayList(TPlayer& player)
{
    AskWhereStored(player, queryClearAlbumMsg, [&list = *player.PlayList] { list.Clear(); });
}

void AskWhereStored(TPlayer& player, const QString& question, std::function<void()> deed, TMessageButton standard)
{
    TAlbums& albums = *player.Albums;
    const QString name = albums.AlbumName();
    const bool isStored = name != TAlbum::DefaultName && name != TAlbums::QueueName;
    if (!isStored || TErrand::Current()) { // another program can't answer
        deed();
        return;
    }
    WideAsk(
        &albums, TAlbums::Caption(name) + '\n' + question,
        [&albums, name, deed] { ForThisAlbum(albums, name, [&] { albums.WhenLoaded(deed); }); }, standard);
}
