#include "forms/subtitles/CaptionSearchForm.h"

#include "core/Browser.h"
#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "engine/SubtitleFileOptions.h"
#include "engine/subtitles/SubtitleNames.h"
#include "engine/subtitles/SubtitleSite.h"
#include "forms/subtitles/CompressedSubListForm.h"
#include "forms/subtitles/ToolParts.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "subtitles/CaptionOptions.h"
#include "subtitles/SubtitleArchive.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"
#include "widgets/controls/PageControls.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>

namespace {

constexpr TMessage notSupportVTLCaptionMsg { "NotSupportVTLCaptionMsg",
    "\n바로 열 수 없는 자막입니다. 파일로 저장합니다." };
constexpr TMessage noSite { "SubwebNoSite", "자막 사이트가 설정되어 있지 않습니다. 위에 주소를 입력하세요." };
constexpr TMessage searching { "SubwebSearching", "검색 중..." };
constexpr TMessage nothingFound { "SubwebNothingFound", "찾은 자막이 없습니다." };
constexpr TMessage downloading { "SubwebDownloading", "내려받는 중..." };
constexpr TMessage noBrowser { "SubwebNoBrowser", "이 주소를 웹 브라우저로 열 수 없습니다." };

constexpr int templateCount = 10, firstTemplate = 3; // of their numbers in the settings

QString TemplateKey(size_t index) { return "SubwebSearchPreset" + QString::number(firstTemplate + index); }

QPushButton* MakeButton(const QString& name, const QString& text, std::function<void()> click)
{
    auto* button = Named(new QPushButton(text), name);
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, std::move(click));
    return button;
}

QLineEdit* AddEdit(QGridLayout& grid, const QString& name, const QString& label, const QString& text)
{
    auto* edit = Named(new QLineEdit(text), name);
    const int row = grid.count() ? grid.rowCount() : 0;
    grid.addWidget(Named(new QLabel(label), name + "Label"), row, 0);
    grid.addWidget(edit, row, 1);
    return edit;
}

void Browse(const QString& url)
{
    if (!OpenUrlInBrowser(url))
        WideShowMessage(url + u'\n' + noBrowser);
}

} // namespace

TCaptionSearchForm::TCaptionSearchForm(TPlayer& player)
    : TDialog("CaptionSearchForm", "온라인 자막 검색", player.Window)
    , player(player)
    , pages(new TXPPageControl(this))
{
    pages->setDocumentMode(true);
    pages->addTab(Named(new TScrolledPage(MakeSitePage()), "TntTabSheet1"), "자막 사이트 검색");
    pages->addTab(Named(new TScrolledPage(MakeTemplatePage()), "TntTabSheet2"), "일반적인 자막 검색");
    pages->setCurrentIndex(player.Settings->OpenArea().ReadOptionInteger("CapSearchPageNum", 0));
    Rows().addWidget(pages);
    Buttons({ { "CancelButton", "닫기(&C)", Cancel } });
    Button("CancelButton").setAutoDefault(false); // Enter in a field searches, or does nothing
    Button("CancelButton").setDefault(false);
    const auto chooseDefault = [this] { Button("SearchButton").setDefault(pages->currentIndex() == 0); };
    connect(pages, &TXPPageControl::currentChanged, this, chooseDefault);
    chooseDefault();

    (Site().IsSet() ? word : address)->setFocus();
    word->selectAll();
    Search();
}

QWidget* TCaptionSearchForm::MakeSitePage()
{
    auto* page = new QWidget(this);
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(0, Look::Margin, 0, 0);
    column->setSpacing(Look::RowGap);

    auto* grid = new QGridLayout;
    column->addLayout(grid); // first, since Tab follows the order in which controls come to the page
    TOption<QString>& siteUrl = player.Options<TSubtitleSiteOptions>().SiteUrl;
    address = AddEdit(*grid, "SiteEdit", "사이트 주소:", siteUrl);
    word = AddEdit(*grid, "TntEdit1", "검색어:", FindSearchWord(player.Now.FileName));
    grid->removeWidget(address);
    grid->addWidget(address, 0, 1, 1, 3);
    grid->addWidget(MakeButton("SearchButton", "검색(&S)", [this] { Search(); }), 1, 2);
    grid->addWidget(
        MakeButton("BrowseButton", "직접 열기(&B)", [this] { Browse(Site().BrowserPage(word->text())); }), 1, 3);
    connect(address, &QLineEdit::textChanged, this, [this, &siteUrl](const QString& text) {
        siteUrl.Set(text.trimmed());
        ShowState();
    });

    results = Named(new QTreeWidget, "TntListView1");
    results->setHeaderLabel("제목");
    results->setRootIsDecorated(false);
    results->setMinimumWidth(520);
    column->addWidget(results, 1);
    connect(results, &QTreeWidget::itemSelectionChanged, this, &TCaptionSearchForm::ShowState);
    connect(results, &QTreeWidget::itemDoubleClicked, this, [this] { Button("OpenButton").click(); });

    note = Named(new QLabel, "TntLabel13");
    note->setProperty("IsData", true);
    note->setTextFormat(Qt::PlainText);
    note->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    column->addWidget(note);

    auto* actions = new QHBoxLayout;
    actions->addStretch();
    actions->addWidget(MakeButton("OpenButton", "자막 열기(&O)", [this] { Open(); }));
    actions->addWidget(MakeButton("SaveButton", "다른 이름으로 저장(&A)...", [this] { SaveAs(SelectedUrl(), false); }));
    column->addLayout(actions);

    modes = Named(
        new TRadioGroup("재생을 시작할 때 자막이 없으면",
            { "검색하지 않습니다.", "자동으로 검색해서 알려 줍니다.", "자동으로 검색해서 첫 번째 자막을 사용합니다." }),
        "ModeGroup");
    modes->SetItemIndex(std::clamp<int>(player.Subtitles->Options.OnlineCaptionSearchMode, 0, 2));
    autoSave = Named(new QCheckBox("동영상과 같은 이름으로 자동으로 저장합니다."), "AutoSaveCheck");
    autoSave->setChecked(player.Subtitles->Options.OnlineCaptionAutoSave);
    column->addWidget(modes);
    column->addWidget(autoSave);
    return page;
}

QWidget* TCaptionSearchForm::MakeTemplatePage()
{
    auto* page = new QWidget(this);
    auto* grid = new QGridLayout(page);
    grid->setContentsMargins(0, Look::Margin, 0, 0);
    grid->setSpacing(Look::RowGap);
    QLineEdit* sought = AddEdit(*grid, "TntEdit2", "검색어:", word->text());
    sought->selectAll();
    const TSettingsKey key = player.Settings->OpenArea();
    for (size_t index = 0; index < templateCount; index++) {
        const QString number = QString::number(firstTemplate + index), stored = key.ReadString(TemplateKey(index));
        QLineEdit* edit = AddEdit(*grid, "TntEdit" + number, QString("Url%1:").arg(index + 1),
            stored.isEmpty() ? Site().BrowserTemplate() : stored);
        QPushButton* button = MakeButton("TemplateButton", "검색", [this, edit, sought] {
            const bool isOfSite = edit->text() == Site().BrowserTemplate();
            Browse(isOfSite ? Site().BrowserPage(sought->text()) : FillSearchTemplate(edit->text(), sought->text()));
        });
        grid->addWidget(button, grid->rowCount() - 1, 2);
        button->setEnabled(!edit->text().isEmpty());
        connect(edit, &QLineEdit::textChanged, button,
            [button](const QString& text) { button->setEnabled(!text.isEmpty()); });
        connect(edit, &QLineEdit::returnPressed, button, &QPushButton::click);
        edit->setProperty("Offered", edit->text());
        templates.push_back(edit);
    }
    grid->setRowStretch(grid->rowCount(), 1);
    return page;
}

// A template that nobody has touched isn't stored, so it follows the site's address.
void TCaptionSearchForm::done(int result)
{
    search.Cancel();
    transfer.Cancel();
    player.Subtitles->Options.OnlineCaptionSearchMode.Set(modes->ItemIndex());
    player.Subtitles->Options.OnlineCaptionAutoSave.Set(autoSave->isChecked());
    const TSettingsKey key = player.Settings->OpenArea();
    key.WriteInteger("CapSearchPageNum", pages->currentIndex());
    for (size_t index = 0; index < templates.size(); index++) {
        if (templates[index]->text() != templates[index]->property("Offered").toString())
            key.WriteString(TemplateKey(index), templates[index]->text());
    }
    TDialog::done(result);
}

TSubtitleSite TCaptionSearchForm::Site() const { return TSubtitleSite(player.Options<TSubtitleSiteOptions>()); }

QString TCaptionSearchForm::SelectedUrl() const
{
    const QTreeWidgetItem* item = results->selectedItems().value(0);
    return item ? item->data(0, Qt::UserRole).toString() : QString();
}

void TCaptionSearchForm::ShowState()
{
    const bool hasSite = Site().IsSet();
    const QString name = FileNameOfUrl(SelectedUrl());
    for (QWidget* control :
        std::initializer_list<QWidget*> { &Button("SearchButton"), &Button("BrowseButton"), modes, autoSave })
        control->setEnabled(hasSite);
    Button("SaveButton").setEnabled(hasSite && !SelectedUrl().isEmpty());
    Button("OpenButton").setEnabled(Button("SaveButton").isEnabled() && !player.Now.FileName.isEmpty());
    note->setText(!hasSite ? noSite : name.isEmpty() ? name : u'[' + ExtensionOfFile(name) + "]  " + name);
}

void TCaptionSearchForm::Search()
{
    search.Cancel();
    results->clear();
    ShowState();
    if (!Site().IsSet() || word->text().isEmpty())
        return;
    note->setText(searching);
    search.Ask([site = Site(), sought = word->text()](std::stop_token stop) { return site.Search(sought, stop); },
        [this](const TOutcome<std::vector<TSubtitleLink>>& found) {
            for (const TSubtitleLink& link : found.Value) {
                if (!link.Title.isEmpty())
                    (new QTreeWidgetItem(results, { link.Title }))->setData(0, Qt::UserRole, link.Url);
            }
            results->setCurrentItem(results->topLevelItem(0));
            if (results->topLevelItemCount() == 0)
                note->setText(found.Problem.isEmpty() ? nothingFound : found.Problem);
        });
}

// ---- downloads ------------------------------------------------------------------------------------

bool TCaptionSearchForm::Succeeded(const QString& what, const QString& problem)
{
    ShowState();
    if (!problem.isEmpty())
        WideShowMessage(what + u'\n' + problem);
    return problem.isEmpty();
}

void TCaptionSearchForm::Download(const QString& url, std::function<void(const QByteArray&)> then)
{
    note->setText(downloading);
    transfer.Ask([url](std::stop_token stop) { return DownloadSubtitle(url, stop); },
        [this, url, then](const TOutcome<QByteArray>& file) {
            if (Succeeded(url, file.Problem))
                then(file.Value);
        });
}

template <class Read> void TCaptionSearchForm::OpenTrack(const QString& url, bool thenClose, Read read)
{
    transfer.Ask([read, &settings = *player.Settings](std::stop_token) { return read(settings); },
        [this, url, thenClose](const TReadTrack& track) {
            if (!Succeeded(url, track.Problem) || player.Now.FileName != wantedFor)
                return;
            player.Options<TCaptionOptions>().Visible.Set(true); // they were perhaps switched off for another film
            player.Subtitles->Adopt(track.Value);
            player.Host->ShowMessage(track.Value->FileName + u'\n' + Texts::LoadCaptionFile);
            if (thenClose)
                accept();
        });
}

void TCaptionSearchForm::Open()
{
    using TArchive = std::shared_ptr<const TSubtitleArchive>;
    const QString url = SelectedUrl(), name = FileNameOfUrl(url);
    wantedFor = player.Now.FileName;
    Download(url, [=, this](const QByteArray& bytes) {
        if (player.Options<TFileTypeOptions>().IsSubtitleFileName(name)) {
            OpenTrack(url, false, [=](TSettingsStore& settings) { return ReadDownloadedTrack(settings, name, bytes); });
        } else if (IsSubtitleExtension(".ZIP .RAR", name)) {
            transfer.Ask([bytes](std::stop_token) -> TArchive { return std::make_shared<TSubtitleArchive>(bytes); },
                [this, url](const TArchive& archive) { OpenArchive(url, archive); });
        } else {
            WideMessageDlg(url + notSupportVTLCaptionMsg, InformationMessage, OkButton,
                [self = QPointer(this), url](TMessageButton) {
                    if (self)
                        self->SaveAs(url, true);
                });
        }
    });
}

void TCaptionSearchForm::OpenArchive(const QString& url, const std::shared_ptr<const TSubtitleArchive>& archive)
{
    const auto open = [=, this](const QString& entry) {
        OpenTrack(url, true, [=](TSettingsStore& settings) { return ReadArchivedTrack(settings, *archive, entry); });
    };
    if (archive->Names().isEmpty())
        Succeeded(url, DamagedArchiveText());
    else if (archive->Names().size() == 1)
        open(archive->Names().first());
    else
        (new TCompressedSubListForm(archive->Names(), this, open))->Show();
}

void TCaptionSearchForm::SaveAs(const QString& url, bool thenClose)
{
    const QString offered = FileNameOfUrl(url), extension = ExtensionOfFile(offered);
    const QString proposed = player.Now.FileName.startsWith(u'/')
        ? WithExtension(player.Now.FileName, extension.isEmpty() ? ".smi" : extension)
        : qEnvironmentVariable("HOME") + u'/' + offered;
    const auto write = [this, thenClose](const QString& name, const QByteArray& bytes) {
        transfer.Ask([=](std::stop_token) { return WriteFile(name, bytes) ? QString() : qt_error_string(); },
            [=, this](const QString& error) {
                if (!error.isEmpty())
                    return WideShowMessage(CaptionSaveFailed.With(ReadableNames(name), error));
                player.Host->ShowMessage(ReadableNames(NameInFolder(name)) + Texts::SaveCaptionMsg);
                if (thenClose)
                    accept();
            });
    };
    AskForFiles(this, { TFileQuestion::NewFile, {}, SubtitleOpenFilter(player), proposed },
        [=, this](const QStringList& names) {
            Download(url, [=](const QByteArray& bytes) { write(names.value(0), bytes); });
        });
}
