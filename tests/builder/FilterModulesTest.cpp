// Filters that others have written: in a module, in the list of registered ones, in a person's own list, in a film.
#include "engine/builder/BuilderPrompts.h"
#include "engine/builder/CodecCategories.h"
#include "engine/builder/UserFilters.h"
#include "engine/builder/registered/FilterEnum.h"
#include "engine/builder/registered/ModuleFilters.h"
#include "engine/builder/registered/Registrations.h"
#include "filterbase/modules/FilterModule.h"
#include "platform/filters/FileReader.h"
#include "platform/filters/Splitter.h"
#include "platform/graph/TransformFilter.h"
#include "platform/text/Files.h"
#include "tests/builder/Tools.h"
#include "tests/plugins/Modules.h"

#include <QProcess>

namespace {

constexpr Guid inverter = "{5B0C9F3E-2A47-4E61-9C0D-7F1E83B4A6D2}"_guid;

// With a folder of its own for notes, and without what others have registered.
struct FilterModules : ::testing::Test {
    // The members are initialised before this body runs, so the film has been made and
    // choices.folder exists by the time the folders are redirected to it.
    FilterModules()
    {
        qputenv("XDG_CONFIG_HOME", choices.folder.path().toLocal8Bit()); // of the module itself
        SetFoldersForTests(choices.folder.path(), choices.folder.path());
    }
    // The table is not part of the fixture and outlives it, so an inverter left there by one test
    // would still be found by the next.
    ~FilterModules() override { FilterTable::Machine().Unregister(inverter); }

    // Each call builds a fresh graph with the current film and settings. The result names the
    // filters that ended up in the graph, not those that were merely tried.
    QStringList Play()
    {
        FilterGraph graph;
        EXPECT_EQ(BuildGraph(graph, { film }, { settings }).Outcome, S_OK);
        return NamesIn(graph);
    }

    Choices choices;
    TSettingsStore* settings = &choices.registry;
    QString film = Film("film.mp4");
};

} // namespace

TEST_F(FilterModules, AreReadWithoutBeingRegistered)
{
    TModuleFilters mapper;
    ASSERT_EQ(mapper.CaptureDllRegistration(Example("filter_invert")), S_OK);
    ASSERT_EQ(mapper.Filters.size(), 1u);
    const TUserFilter& filter = mapper.Filters.front();
    EXPECT_EQ(filter.name, "Invert the picture"); // the module is gone, and so are its literals
    EXPECT_EQ(filter.clsid, inverter);
    EXPECT_EQ(filter.Merit, int(MERIT_NORMAL));
    EXPECT_EQ(filter.ftype, TUserFilter::InModule);
    EXPECT_EQ(filter.MediaTypes.front(), (TypePair { MEDIATYPE_Video, MEDIASUBTYPE_IYUV }));
    // Capturing reads what the module would register and keeps it in mapper.Filters. The table
    // must stay untouched by that.
    EXPECT_EQ(FilterTable::Machine().Find(inverter), nullptr);

    const TSettingsKey list = ExtCodecList(*settings);
    // The same filter is written twice on purpose: the list has to give back both entries in
    // order, without merging duplicates.
    WriteUserFilters(list, { filter, filter });
    EXPECT_EQ(ReadAllUserFilters(list), (std::vector { filter, filter }));
}

// Whatever merit they have, others show the picture first, unless the person lets other filters in.
TEST_F(FilterModules, PlayByTheirMerit)
{
    settings->OpenArea().WriteBool("RemoveCaptionFilter", false);
    ASSERT_EQ(RegisterDllFile(*settings, Example("filter_invert")), S_OK);
    EXPECT_TRUE(Play().contains("Invert the picture"));
    // MERIT_DO_NOT_USE keeps the filter out of the graph but does not remove its registration,
    // which is why its merit can be raised again below.
    EXPECT_TRUE(ChangeFilterMerit(*settings, inverter, MERIT_DO_NOT_USE));
    EXPECT_FALSE(Play().contains("Invert the picture"));

    EXPECT_TRUE(ChangeFilterMerit(*settings, inverter, 0x600001));
    // The table alone forgets the filter here. The settings still hold the registration and the
    // changed merit, and building the next graph has to bring both back, so Find must succeed
    // again after Play.
    FilterTable::Machine().Unregister(inverter); // as if the program had been started again
    EXPECT_TRUE(Play().contains("Invert the picture"));
    EXPECT_EQ(FilterTable::Machine().Find(inverter)->merit, 0x600001u);

    EXPECT_EQ(UnregisterDllFile(*settings, Example("filter_invert")), S_OK);
    EXPECT_FALSE(Play().contains("Invert the picture"));
}

TEST_F(FilterModules, ThoseOfTheProgramAreRankedButStay)
{
    // Read before anything is changed, because the reset at the end must lead back to exactly this
    // value.
    const uint32_t merit = FilterTable::Machine().Find(CLSID_MachineSplitter)->merit;
    EXPECT_TRUE(ChangeFilterMerit(*settings, CLSID_MachineSplitter, MERIT_PREFERRED));
    RegisterMachineFilters(); // as at the next start
    // Loaded after the program's own filters are registered, so that the merit kept in the
    // settings is the one that stands at the end.
    LoadRegistrations(*settings);
    EXPECT_EQ(FilterTable::Machine().Find(CLSID_MachineSplitter)->merit, MERIT_PREFERRED);
    // For a filter of the program itself the removal returns false, and the filter can still be
    // created. The decoder that comes from a module, in a later test, is removed with true.
    EXPECT_FALSE(RemoveFilterInstanceKeys(*settings, CLSID_MachineSplitter));
    EXPECT_NE(FilterTable::Machine().Create(CLSID_MachineSplitter), nullptr);

    // What nobody else splits goes there all the same.
    EXPECT_TRUE(ChangeFilterMerit(*settings, CLSID_MachineSplitter, MERIT_DO_NOT_USE));
    film = Film("film.webm", "-c:v libvpx-vp9 -deadline realtime -c:a libopus");
    EXPECT_TRUE(Play().contains("FFmpeg Splitter"));

    // The fixture's destructor takes out the inverter alone, so the splitter's merit has to be put
    // back here, or it would stay changed for the tests that follow.
    EXPECT_TRUE(ResetFilterMerit(*settings, CLSID_MachineSplitter));
    EXPECT_EQ(FilterTable::Machine().Find(CLSID_MachineSplitter)->merit, merit);
}

TEST_F(FilterModules, ServeAsThePersonWantsIt)
{
    TUserFilter mine;
    mine.name = "mine";
    mine.ftype = TUserFilter::InModule;
    mine.path = Example("filter_invert");
    mine.clsid = inverter;
    // GUID_NULL as the subtype matches whatever kind of video is offered, so the entry is not tied
    // to IYUV as the module's own registration is.
    mine.MediaTypes = { { MEDIATYPE_Video, GUID_NULL } };
    WriteUserFilters(UserFilterList(*settings), { mine });
    const QStringList names = Play();
    // The graph shows the name from the person's list, not "Invert the picture", which the module
    // gives itself. So it was the list entry that brought the filter in.
    EXPECT_TRUE(names.contains("mine")) << names.join(", ").toStdString();

    TUserFilter source;
    source.name = "source";
    source.clsid = CLSID_AsyncReader;
    source.LoadType = TUserFilter::Source;
    // Extensions are separated by spaces and compared without regard to case: ".MP4" serves
    // film.mp4.
    source.ext = ".AVI .MP4";
    WriteUserFilters(UserFilterList(*settings), { source });
    EXPECT_EQ(Play().value(0), "source");
    source.ext = "MP4"; // without its dot it is no extension
    WriteUserFilters(UserFilterList(*settings), { source });
    EXPECT_NE(Play().value(0), "source");
}

TEST_F(FilterModules, DecodeWhatTheyAreChosenFor)
{
    const Guid decoder = "{3E6D1B52-8C0F-4B7A-A1E9-64D0C2F75A18}"_guid;
    // Both options go off first, so that the decoders registered below get their turn at MJPEG and
    // XVID.
    for (const char* own : { "CodecMJPEG", "CodecXVID" })
        settings->OpenArea().WriteBool(own, false);
    film = Film("jpeg.avi", "-c:v mjpeg -pix_fmt yuvj420p");
    ASSERT_EQ(RegisterDllFile(*settings, Example("filter_jpeg")), S_OK);
    EXPECT_TRUE(Play().contains("JPEG by Qt"));
    // This frees the guid, which the Xvid row below uses again for a different decoder.
    EXPECT_TRUE(RemoveFilterInstanceKeys(*settings, decoder));

    // FFmpeg has another name for what this file calls XVID.
    class TXvid : public RendererFilter {
        bool AcceptsInput(const MediaType& type) const override { return type.subtype == SubtypeOf("XVID"); }
        Result Receive(SampleRef) override { return S_OK; }
    };
    const RegisteredFilter row { decoder, "Xvid", CLSID_LegacyAmFilterCategory, MERIT_UNLIKELY, true,
        { { false, { { MEDIATYPE_Video, SubtypeOf("XVID") } } } }, [] { return std::make_shared<TXvid>(); }, "x.so" };
    FilterTable::Machine().Register(row);
    TUserFilter codec = UserFilterOf(row);
    codec.ftype = TUserFilter::Registered;
    // Merit carries no rank here but the category the filter is chosen for: the bit numbered
    // XvidVideo is set.
    codec.Merit = 1 << XvidVideo;
    WriteUserFilters(ExtCodecList(*settings), { codec });
    settings->OpenArea().WriteInteger("ExtXvidVideo", 2);
    film = Film("xvid.avi", "-c:v mpeg4 -vtag XVID");
    EXPECT_TRUE(Play().contains("Xvid"));
    // An entry saved this way keeps the filter out. The codec list still names it for Xvid, yet
    // the graph is built without it.
    SaveFilterToExtFilterList(UserFilterList(*settings), TRegisteredGraphFilter(row));
    EXPECT_FALSE(Play().contains("Xvid"));
    // The fixture clears away the inverter but not this guid, so the row has to be taken out by
    // hand.
    FilterTable::Machine().Unregister(decoder);
}

TEST_F(FilterModules, InvertThePicture)
{
    Recording white(Media("white.mp4", "-f lavfi -i color=white:s=160x120:d=1 -pix_fmt yuv420p"));
    const auto filter = CreateFromDll(Example("filter_invert"), inverter);
    ASSERT_TRUE(filter && Succeeded(white.graph.Add(filter, "Inverter")));
    // The recorder's input leads back to the output pin that feeds it. Fetch that pin before
    // disconnecting, since afterwards there is no peer to ask.
    OutputPin& decoder = *InputsOf(*white.pictures).front()->Peer();
    (void)white.graph.Disconnect(decoder);
    MediaType noted; // what the recorder takes
    noted.subtype = MEDIASUBTYPE_IYUV;
    ASSERT_EQ(white.graph.ConnectDirect(decoder, *InputsOf(*filter).front(), &noted), S_OK);
    ASSERT_EQ(white.graph.ConnectDirect(*OutputsOf(*filter).front(), *InputsOf(*white.pictures).front()), S_OK);
    ASSERT_TRUE(white.PlayToEnd());
    // White in limited-range video has a luma of 235. Inverting the byte gives 255 - 235 = 20, and
    // the tolerance of 1 leaves room for rounding in the codec.
    EXPECT_NEAR(white.pictures->Notes().back().brightness, 255 - 235, 1);
    // Nothing is registered in this test, so the module's path has to be found by guid without a
    // registration.
    EXPECT_EQ(FindFilterModulePath(inverter), Example("filter_invert"));
}

TEST_F(FilterModules, AreRefusedWhenTheyAreNone)
{
    // Builds a small shared library while the test runs, so a C compiler must be reachable as cc.
    const auto compiled = [&](const char* name, const char* code) {
        const QString module = choices.folder.path() + '/' + name;
        WriteFile(module + ".c", code);
        EXPECT_EQ(QProcess::execute("cc", { "-shared", "-fPIC", "-o", module, module + ".c" }), 0);
        return module;
    };
    const QString text = choices.folder.path() + "/text.so";
    WriteFile(text, "no library");
    // DllRegisterServer in older.so traps, which would end the whole test process. Getting past it
    // shows that a module reporting version 0 is refused before that function is called.
    const QString files[] = { text, choices.folder.path() + "/missing.so", Example("dsp_half"),
        compiled("older.so",
            "unsigned VTLFilterVersion(void) { return 0; }"
            "int DllRegisterServer(void) { __builtin_trap(); }"),
        compiled("empty.so", "int nothing;") };
    for (const QString& file : files) {
        EXPECT_TRUE(Failed(RegisterDllFile(*settings, file))) << file.toStdString();
        EXPECT_NE(WhyNot(file), "") << file.toStdString();
        EXPECT_EQ(CreateFromDll(file, inverter), nullptr);
    }
    // A refused module must leave no key behind in the settings.
    EXPECT_TRUE(settings->OpenIdentity().GetKeyNames().isEmpty());
}

// ---- a filter that fails --------------------------------------------------------------------------

namespace {

constexpr Guid thrower = "{0F3A8C11-55D2-4A0E-8E0B-6B1C2D3E4F50}"_guid;

// Both hooks throw plain integers, which a handler for std::exception would not catch.
// Disconnected throws as well, so taking the filter out again can fail just as connecting it does.
class TThrower : public TransformFilter {
    bool AcceptsInput(const MediaType& type) const override { return type.major == MEDIATYPE_Video; }
    std::vector<MediaType> OutputTypes() const override { return { Input().Type() }; }
    Result Receive(SampleRef) override { return S_OK; }
    Result Connected(Pin&) override { throw 1; }
    void Disconnected(Pin&) override { throw 2; }
};

} // namespace

TEST_F(FilterModules, AreKeptOutWhenTheyFailAndThePersonAgrees)
{
    RegisteredFilter row { thrower, "Thrower", CLSID_LegacyAmFilterCategory, MERIT_PREFERRED, false,
        { { false, { { MEDIATYPE_Video, GUID_NULL } } } }, [] { return std::make_shared<TThrower>(); }, "thrower.so" };
    FilterTable::Machine().Register(row);
    settings->OpenArea().WriteBool("RemoveCaptionFilter", false);
    QStringList questions;
    // Answers yes at once. The handler is static and refers to the local list of questions, so it
    // must be cleared before the test returns.
    TBuilderPrompts::KeepOut = [&](const QString& question, std::function<void(bool)> then) {
        questions += question;
        then(true);
    };
    // The first round asks and gets its answer; the second must remember it. That is why two
    // builds may lead to one question in total.
    for (int times = 0; times < 2; times++) {
        QStringList names;
        std::atomic<bool> isDone = false;
        // The graph is built in a worker while this thread goes on handling events. A build that
        // waits for something to be done on this thread would otherwise never finish.
        std::jthread worker([&] {
            names = Play();
            isDone = true;
        });
        while (!isDone)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 20);
        // The worker fills names, and this thread reads it after the join, so the two do not touch
        // it at the same time.
        worker.join();
        EXPECT_FALSE(names.contains("Thrower"));
        EXPECT_TRUE(names.contains("Video Renderer")) << names.join(", ").toStdString();
    }
    TBuilderPrompts::KeepOut = {};
    FilterTable::Machine().Unregister(thrower);
    ASSERT_EQ(questions.size(), 1);
    EXPECT_TRUE(questions.front().contains("Thrower"));
}
