#include "forms/information/AdvFilterInfoForm.h"
#include "forms/information/FileInfoForm.h"
#include "forms/information/FileReport.h"
#include "forms/information/GraphResultForm.h"
#include "forms/information/MediaTypeDump.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "tests/FreshMachine.h"
#include "tests/Media.h"
#include "widgets/PropertyPage.h"

#include <QComboBox>
#include <QPushButton>
#include <QRandomGenerator>
#include <QScrollBar>
#include <QTreeWidget>

namespace {

constexpr int patience = 60'000;

QString MemoOf(const QWidget& form) { return form.findChild<QPlainTextEdit*>("Memo1")->toPlainText(); }

MediaType Wave(uint16_t tag, uint16_t announced, size_t present)
{
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, SubtypeOf(tag), present);
    type.Edit<WaveFormat>()->wFormatTag = tag;
    type.Edit<WaveFormat>()->cbSize = announced;
    return type;
}

class TTunedFilter : public Filter, public ISpecifyPropertyPages {
public:
    struct TPage : TPropertyPage {
        QString Title() const override { return Fails ? "Failing" : "Level"; }
        void Apply() override { Fails ? throw std::runtime_error("refused") : Owner->Applied++; }
        std::shared_ptr<TTunedFilter> Owner;
        bool Fails = false;
    };

    std::vector<Pin*> Pins() override { return {}; }
    std::vector<std::unique_ptr<TPropertyPage>> GetPages() override
    {
        std::vector<std::unique_ptr<TPropertyPage>> pages;
        for (const bool fails : { true, false }) {
            auto page = std::make_unique<TPage>();
            page->Owner = std::static_pointer_cast<TTunedFilter>(Shared());
            page->Fails = fails;
            page->setMinimumSize(1000, 300);
            Last = page.get();
            pages.push_back(std::move(page));
        }
        return pages;
    }

    int Applied = 0;
    TPropertyPage* Last = nullptr;
};

} // namespace

TEST(MediaTypeDump, ReadsNoFurtherThanTheBlockGoes)
{
    MediaType mpeg = TypeWith<Mpeg2VideoInfo>(MEDIATYPE_Video, MEDIASUBTYPE_MPEG2_VIDEO, 2);
    mpeg.Edit<Mpeg2VideoInfo>()->cbSequenceHeader = 0xFFFFFFFF;
    MediaType cut = mpeg;
    cut.format.truncate(100);

    const struct {
        MediaType Type;
        const char *Has, *Lacks;
    } cases[] = {
        { mpeg, "bSequenceHeader: $00 00 \n\nBITMAPINFOHEADER:", "WAVE" },
        { cut, "cbFormat: 100", "VIDEOINFOHEADER" },
        { Wave(0x55, 12, 12), "MPEGLAYER3($0055)", "WAVEFORMATEXTENSIBLE" },
        { Wave(0xFFFE, 22, 22), "wSamplesPerBlock: 0", "DOLBY" },
        { Wave(0xFFFE, 22, 1), "extra bytes: $00 \n", "WAVEFORMATEXTENSIBLE" },
        { Wave(0x2000, 5, 5), "nAuxBitsCode: 0", "WAVEFORMATEXTENSIBLE" },
        { Wave(0x2000, 5, 4), "cbSize: 5", "DOLBYAC3WAVEFORMAT" },
    };
    for (const auto& [type, has, lacks] : cases) {
        const QString dump = MediaTypeDump(type).join(u'\n');
        EXPECT_TRUE(dump.contains(has) && !dump.contains(lacks)) << dump.toStdString();
    }
}

TEST(GraphResultForm, DumpsAnUnknownFileAsOdDoes)
{
    QByteArray bytes(3000, '\0');
    std::ranges::generate(bytes, [random = QRandomGenerator(7)]() mutable { return char(random.bounded(256)); });
    TGraphReport why;
    why.FileName = Folder() + "/noise.avi";
    ASSERT_TRUE(WriteFile(why.FileName, bytes));

    const TGraphResultForm form(why, {}, nullptr);
    const auto& memo = *form.findChild<QWidget*>("Memo1");
    EXPECT_FALSE(memo.isVisibleTo(&form));
    form.Button("ReportButton").click();
    EXPECT_TRUE(memo.isVisibleTo(&form));
    ASSERT_TRUE(Until([&] { return MemoOf(form).contains("PLAYBACK INFO"); }, patience));
    EXPECT_FALSE(MemoOf(form).split(u'\n').contains("test_forms")); // what else runs is nobody's business
    QString hex;
    for (const QString& line : MemoOf(form).split(u'\n').mid(5, 64))
        hex += line.left(48) + '\n';
    EXPECT_EQ(hex.toStdString(), Shell("od -An -v -tx1 -N1024 " + why.FileName).toStdString());
    EXPECT_TRUE(MemoOf(form).contains("Cannot analyze it."));
}

TEST(GraphResultForm, SaysOnlyOfWhatIsGoneThatItIs)
{
    const QString archive = Folder() + "/film.zip", gone = "File does not exist!";
    ASSERT_TRUE(WriteFile(Folder() + "/film.avi", "AVI, it says"));
    Shell("cd " + Folder() + " && rm -f film.zip && zip -q film.zip film.avi");
    const struct {
        QString Name, Has;
    } cases[] = { { "zip://" + archive + ",0", "AVI, it says" }, { "zip:///gone.zip,0", gone }, { "/gone.avi", gone },
        { "http://localhost/film.avi", "PLAYBACK INFO" } };
    for (const auto& [name, has] : cases) {
        TGraphReport why;
        why.FileName = name;
        const TGraphResultForm form(why, {}, nullptr);
        ASSERT_TRUE(Until([&] { return MemoOf(form).contains(has); }, patience)) << name.toStdString();
        EXPECT_EQ(MemoOf(form).contains(gone), has == gone) << name.toStdString();
    }
}

TEST(GraphResultForm, ShowsEachPinsTypesAndNoPassword)
{
    TGraphReport why;
    why.FileName = "http://me:secret@host";
    const MediaType picture = TypeWith<VideoInfoHeader>(MEDIATYPE_Video, SubtypeOf("xvid"));
    why.Unrendered = { { 0, {}, why.FileName, "Video", { picture }, {} },
        { 1, {}, "Splitter", "Audio", { Wave(0x1234, 0, 0) }, {} } };
    const TGraphResultForm form(why, { "0) - " + why.FileName }, nullptr);
    ASSERT_TRUE(Until([&] { return MemoOf(form).contains("PLAYBACK INFO"); }, patience));

    auto& pins = *form.findChild<QComboBox*>("ComboBox1");
    EXPECT_EQ(pins.currentText(), "http://me@host::Video");
    EXPECT_FALSE(MemoOf(form).contains("secret"));
    EXPECT_TRUE(MemoOf(form).contains("majortype: MEDIATYPE_Video"));
    EXPECT_TRUE(form.CodecSearchAddress().endsWith("img_codec&c_code=" + GuidText(SubtypeOf("XVID"))));
    pins.setCurrentIndex(1);
    EXPECT_TRUE(MemoOf(form).contains("wFormatTag: Unknown($1234)") && !MemoOf(form).contains("MEDIATYPE_Video"));
}

TEST(FileReport, HasWhatMediainfoPrintsUnderAnyName)
{
    const QString chapters = Folder() + "/chapters.txt", sources = "-f lavfi -i testsrc=d=1 -f lavfi -i sine=d=1 ";
    ASSERT_TRUE(WriteFile(chapters, ";FFMETADATA1\n[CHAPTER]\nTIMEBASE=1/10\nSTART=0\nEND=5\ntitle=처음\n"));
    for (const QString& file : { Media("told.mkv", sources + "-i " + chapters + " -map 0 -map 1 -map_chapters 2"),
             Media("told.mp4", sources), Media("told.mp3", "-f lavfi -i sine=d=1 -metadata title=노래") }) {
        QStringList printed;
        for (const QString& line : QString::fromUtf8(Shell("LC_ALL=C.UTF-8 mediainfo " + file)).split(u'\n')) {
            if (!line.isEmpty() && !line.startsWith("Complete name"))
                printed << line.simplified();
        }
        for (const QString& name : { QString("/한글"), NameFromNative("/\xC7\xD1\xB1\xDB") }) {
            const QString copy = Folder() + name + ExtensionOfFile(file);
            ASSERT_TRUE(WriteFile(copy, *ReadFile(file)));
            QStringList ours;
            for (const auto& stream : DescribeFile(copy).Streams)
                ours << stream.Heading.section(u' ', 0, 0) << stream.Parameters;
            RemoveFile(copy);
            EXPECT_TRUE(ours.removeOne("Complete name : " + Folder() + "/한글" + ExtensionOfFile(file)));
            EXPECT_EQ(ours.join(u'\n').simplified().toStdString(), printed.join(u' ').toStdString());
        }
    }
}

TEST(FileReport, ReadsOldTagsInTheirCodePage)
{
    const QString file = Folder() + "/old.mp3";
    const QByteArray title = BytesInCodePage(u"서른 즈음에", "CP949").leftJustified(30, '\0');
    const QByteArray artist = QByteArray("Caf\xE9 M\xFCller").leftJustified(95, '\0');
    ASSERT_TRUE(WriteFile(file, *ReadFile(Media("untold.mp3", "-f lavfi -i sine=d=1")) + "TAG" + title + artist));
    const QString report = BuildFileInfoReport(file).join(u'\n');
    EXPECT_TRUE(report.contains(" : 서른 즈음에\n")) << report.left(900).toStdString(); // "Track name" or "Title"
    EXPECT_TRUE(report.contains("Performer : Café Müller\n")) << report.left(900).toStdString();
}

// Damaged files make it crash, or take all memory.
TEST(FileReport, OutlivesTheLibrary)
{
    const QString folder = Folder() + "/config/vantorel";
    ASSERT_TRUE(MakeFolders(folder) && WriteFile(folder + "/library.c", R"(
        #include <stdlib.h>
        #include <string.h>
        void* MediaInfo_New(void) { return ""; }
        size_t MediaInfo_Open(void* handle, const wchar_t* name)
        {
            for (int i = 0; i < 2000; i++)
                memset(malloc(1 << 20), 1, 1 << 20);
            return 0;
        }
        void MediaInfo_Option(void) {}
        void MediaInfo_Count_Get(void) {}
        void MediaInfo_Get(void) {}
        void MediaInfo_GetI(void) {})"));
    Shell("cc -w -shared -fPIC -o " + folder + "/libmediainfo.so.0 " + folder + "/library.c");
    const QByteArray before = qgetenv("XDG_CONFIG_HOME");
    qputenv("XDG_CONFIG_HOME", (Folder() + "/config").toUtf8());
    const auto file = DescribeFile(folder + "/library.c");
    before.isNull() ? qunsetenv("XDG_CONFIG_HOME") : qputenv("XDG_CONFIG_HOME", before);
    EXPECT_EQ(file.State, TFileDescription::Failed);
}

TEST(FileInfoForm, TellsFilesOfTheSameNameApart)
{
    const QStringList files { Media("one/same.wav", "-f lavfi -i sine=d=0.1"),
        Media("two/same.wav", "-f lavfi -i sine=d=0.1") };
    const TFileInfoForm form(files, false, 0, nullptr);
    form.findChild<QComboBox*>()->setCurrentIndex(1); // before the first has answered
    ASSERT_TRUE(BackgroundEnded(std::chrono::milliseconds(patience)));
    ASSERT_TRUE(Until([&] { return !form.TreeText().isEmpty(); }));
    EXPECT_TRUE(form.TreeText().startsWith(files[1] + "\n   General\n      Complete name : "));
    EXPECT_FALSE(form.TreeText().contains(files[0]));
}

TEST(FileInfoForm, FollowsThePlayerUntilAnotherFileIsChosen)
{
    const QString first = Media("first.wav", "-f lavfi -i sine=d=0.1"),
                  second = Media("second.wav", "-f lavfi -i sine=d=0.1");
    TFileInfoForm form({ first, first }, true, 0, nullptr);
    const auto shows = [&](const QString& file) {
        return Until([&] { return form.TreeText().startsWith(file + '\n'); }, patience);
    };
    form.TakeCurrent(second);
    EXPECT_TRUE(shows(second));
    form.findChild<QComboBox*>()->setCurrentIndex(1);
    ASSERT_TRUE(shows(first));
    form.TakeCurrent(second);
    EXPECT_TRUE(shows(first));
    form.findChild<QComboBox*>()->setCurrentIndex(0);
    EXPECT_TRUE(shows(second));
}

TEST(ReportMemo, KeepsPlaceAndSelectionWhenALineIsAdded)
{
    QStringList lines;
    for (int i = 0; i < 200; i++)
        lines << QString("line %1").arg(i);
    TReportMemo memo("Memo1", nullptr);
    memo.SetLines(lines);
    memo.show();
    ASSERT_TRUE(memo.find("line 150"));
    const int place = memo.verticalScrollBar()->value();
    lines.insert(20, "line 19");
    memo.SetLines(lines);
    EXPECT_EQ(memo.toPlainText(), lines.join(u'\n'));
    EXPECT_EQ(memo.textCursor().selectedText(), "line 150");
    EXPECT_GT(place, 0);
    EXPECT_NEAR(memo.verticalScrollBar()->value(), place, 1);
}

TEST(PropertyPages, BothHostsFitApplyAndLetGo)
{
    for (const bool inTree : { false, true }) {
        FilterGraph graph;
        const auto filter = std::make_shared<TTunedFilter>();
        ASSERT_EQ(graph.Add(filter, "Tuned"), S_OK);
        const long holders = filter.use_count();
        std::unique_ptr<TDialog> host;
        if (inTree) {
            auto form = std::make_unique<TAdvFilterInfoForm>(nullptr);
            form->FillFilterInfoTree(graph);
            auto& tree = *form->findChild<QTreeWidget*>();
            tree.setCurrentItem(tree.topLevelItem(0)->child(1));
            host = std::move(form);
        } else {
            host = std::make_unique<TPropertyPageForm>(*filter, nullptr);
        }
        host->ShowBeside();
        EXPECT_TRUE(Until([&] { return host->width() > 1000; }));
        EXPECT_EQ(filter->Last->isVisible(), inTree);

        QPushButton& apply = host->Button("Button3");
        EXPECT_FALSE(apply.isEnabled());
        filter->Last->OnStatusChange();
        apply.click();
        EXPECT_EQ(filter->Applied, 1);
        EXPECT_FALSE(apply.isEnabled());
        host->Button(inTree ? "Button1" : "Button2").click();
        EXPECT_EQ(filter->Applied, inTree ? 2 : 1);
        host.reset();
        EXPECT_EQ(filter.use_count(), holders);
    }
}
