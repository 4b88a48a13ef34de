// The builder with filters made for it: what fails is undone, and told where it matters.
#include "engine/builder/CustomGraphBuilder.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "platform/graph/Roles.h"

#include <QRegularExpression>
#include <gtest/gtest.h>

namespace {

MediaType TypeOf(const Guid& major, const Guid& subtype)
{
    MediaType type;
    type.major = major;
    type.subtype = subtype;
    return type;
}
// The four letters are made up, so that the filters offered in a test decide what becomes of these
// streams.
const MediaType packed = TypeOf(MEDIATYPE_Video, SubtypeOf("PACK"));
const MediaType plain = TypeOf(MEDIATYPE_Video, SubtypeOf("PLAN"));
const MediaType sound = TypeOf(MEDIATYPE_Audio, SubtypeOf("SOND"));
// For a sound that should find no taker.
const MediaType unknownSound = TypeOf(MEDIATYPE_Audio, SubtypeOf("NONE"));

// Takes one type and offers others, or ends the branch.
class MadeFilter : public Filter {
public:
    struct Output : OutputPin {
        Output(Filter& filter, QString name, MediaType type)
            : OutputPin(filter, std::move(name))
            , type(std::move(type))
        {
        }
        std::vector<MediaType> Types() const override { return { type }; }
        const MediaType type;
    };
    struct Input : InputPin {
        Input(Filter& filter, MediaType type)
            : InputPin(filter, "In")
            , type(std::move(type))
        {
        }
        // Only the subtype is compared, which is enough as each of the types above has its own.
        bool Accepts(const MediaType& offered) const override { return offered.subtype == type.subtype; }
        Result Receive(SampleRef) override { return S_OK; }
        Result EndOfStream() override { return S_OK; }
        const MediaType type;
    };

    // Without a type to take it is a source, without offers it ends a branch, and with both it
    // stands in the middle like a decoder.
    MadeFilter(std::optional<MediaType> takes, std::vector<std::pair<QString, MediaType>> offers)
    {
        if (takes)
            input = std::make_unique<Input>(*this, *takes);
        for (auto& [name, type] : offers)
            outputs.push_back(std::make_unique<Output>(*this, name, type));
    }
    // The pins still belong to the filter, and the pointers are good only as long as it lives. The
    // input comes first.
    std::vector<Pin*> Pins() override
    {
        std::vector<Pin*> pins;
        if (input)
            pins.push_back(input.get());
        for (const auto& output : outputs)
            pins.push_back(output.get());
        return pins;
    }

private:
    std::unique_ptr<Input> input;
    std::vector<std::unique_ptr<Output>> outputs;
};

// A splitter that lets one choose.
class MadeChooser : public MadeFilter, public IAMStreamSelect {
public:
    using MadeFilter::MadeFilter;
    int Count() override { return 0; }
    Result Info(int, Stream&) override { return S_FALSE; }
    Result Enable(int) override { return S_FALSE; }
};

struct Builder : ::testing::Test {
    using Offers = std::vector<std::pair<QString, MediaType>>;

    // Through the factory, as every filter of the player's own.
    void Offer(const QString& name, int64_t merit, const MediaType& takes, const Offers& offers = {})
    {
        // Each offer gets an id of its own, because nothing here removes a registered filter and
        // the next test would meet it again.
        const Guid id = NewGuid();
        // The types are captured by value, since the filter is made only when the builder tries
        // it, after this call has returned.
        RegisterBuiltInFilter(id, [=](const TBuiltInRequest&) { return std::make_shared<MadeFilter>(takes, offers); });
        builder.AddCandidate(std::make_unique<TBuiltInGraphFilter>(
            id, merit, name, std::vector<TypePair> { { takes.major, takes.subtype } }));
    }
    // Starts from a source with these outputs and lets the builder do the rest. Made decides
    // whether the source is one that lets the streams be chosen.
    template <class Made = MadeFilter> Result Render(const Offers& offers)
    {
        const auto source = std::make_shared<Made>(std::nullopt, offers);
        (void)graph.Add(source, "source");
        return builder.RenderOutputs(graph, *source);
    }
    // The names come in the order of the graph's list, so the expected strings also tell which
    // filter was added first.
    QString Present() const
    {
        QStringList names;
        for (const auto& filter : graph.Filters())
            names += filter->Name();
        return names.join(' ');
    }

    FilterGraph graph;
    TCustomGraphBuilder builder;
};

} // namespace

TEST_F(Builder, UndoesAWayThatLeadsNowhere)
{
    // The highest merit is tried first. The decoder and the converter connect, but the sound
    // behind them finds no taker, so both have to go before "slow" gets its turn.
    Offer("decoder", MeritTop(2), packed, { { "Out", plain } });
    Offer("converter", MeritTop(1), plain, { { "Out", sound } }); // and nobody plays that
    Offer("slow", MeritTop(0), packed);
    EXPECT_EQ(Render({ { "Out", packed } }), S_OK);
    const QStringList offered = builder.Tried().filter(QRegularExpression("^[a-z]")); // the machine may have others
    EXPECT_EQ(offered.join(' '), "decoder converter slow");
    EXPECT_EQ(Present(), "source slow");
    EXPECT_TRUE(builder.UnrenderedPins().empty()); // of what was tried before
}

TEST_F(Builder, TellsWhatNobodyTakes)
{
    // The renderer could play the captions, but that alone must not keep a decoder whose picture
    // nobody takes.
    Offer("decoder", MeritTop(0), packed, { { "Picture", plain }, { "~Captions", sound } });
    Offer("renderer", MeritTop(0), sound);
    EXPECT_EQ(Render({ { "First", sound }, { "Second", packed } }), VFW_S_PARTIAL_RENDER);
    EXPECT_EQ(Present(), "source renderer");
    ASSERT_EQ(builder.UnrenderedPins().size(), 1u);
    const TUnrenderedPin& pin = builder.UnrenderedPins().front();
    // Counted from 0, so this is "Second". What is reported is the pin where the way ended, the
    // decoder's "Picture", with the filters passed on the way, although the decoder itself is no
    // longer in the graph.
    EXPECT_EQ(pin.Stream, 1);
    EXPECT_EQ(pin.FilterName + ' ' + pin.PinName + ' ' + pin.Chain.join(' '), "decoder Picture decoder");
    EXPECT_EQ(pin.Types, std::vector<MediaType> { plain });
}

TEST_F(Builder, PlaysOneStreamOfAKindWhereThereIsAChoice)
{
    Offer("renderer", MeritTop(0), sound);
    Offer("screen", MeritTop(0), plain);
    // "Audio" finds no taker, so "Audio 2" is played in its place. "Audio 3" could be played too
    // but is left alone, and it isn't reported, because one sound is already playing.
    const Offers tracks { { "Video", plain }, { "Audio", unknownSound }, { "Audio 2", sound }, { "Audio 3", sound } };
    EXPECT_EQ(Render<MadeChooser>(tracks), VFW_S_PARTIAL_RENDER);
    EXPECT_EQ(Present(), "source screen renderer");
    ASSERT_EQ(builder.UnrenderedPins().size(), 1u);
    EXPECT_EQ(builder.UnrenderedPins().front().PinName, "Audio");
}

TEST_F(Builder, FindsTheWayToAGivenInput)
{
    Offer("another renderer", MeritTop(5), plain); // it would take the stream, but it isn't the one that was meant
    Offer("decoder", MeritTop(0), packed, { { "Out", plain } });
    const auto source = std::make_shared<MadeFilter>(std::nullopt, Offers { { "Out", packed } });
    const auto renderer = std::make_shared<MadeFilter>(plain, Offers {});
    (void)graph.Add(source, "source");
    (void)graph.Add(renderer, "renderer");
    // The decoder isn't in the graph yet; the builder has to put it between the two, which is why
    // it comes last in the list.
    EXPECT_EQ(builder.Connect(graph, *OutputsOf(*source).front(), InputsOf(*renderer).front()), S_OK);
    EXPECT_EQ(Present(), "source renderer decoder");

    const auto other = std::make_shared<MadeFilter>(std::nullopt, Offers { { "Out", sound } });
    const auto deaf = std::make_shared<MadeFilter>(packed, Offers {});
    (void)graph.Add(other, "other");
    (void)graph.Add(deaf, "deaf");
    // It would take the sound, but the input that was asked for doesn't. The attempt has to fail
    // and leave no speaker behind, while the chain made before stays.
    Offer("speaker", MeritTop(0), sound);
    EXPECT_EQ(builder.Connect(graph, *OutputsOf(*other).front(), InputsOf(*deaf).front()), VFW_E_CANNOT_CONNECT);
    EXPECT_EQ(Present(), "source renderer decoder other deaf");
}

TEST_F(Builder, SurvivesAFilterThatThrows)
{
    const Guid id = NewGuid();
    RegisterBuiltInFilter(
        id, [](const TBuiltInRequest&) -> std::shared_ptr<Filter> { throw std::runtime_error("no memory"); });
    // Its merit puts it before the renderer, and an empty subtype stands for every kind of sound,
    // so it is sure to be asked. What it throws must count as one failed candidate and not end the
    // search.
    builder.AddCandidate(std::make_unique<TBuiltInGraphFilter>(
        id, MeritTop(1), "thrower", std::vector<TypePair> { { MEDIATYPE_Audio, GUID_NULL } }));
    Offer("renderer", MeritTop(0), sound);
    EXPECT_EQ(Render({ { "Out", sound } }), S_OK);
    EXPECT_EQ(Present(), "source renderer");
}

// Names of codecs match in any case, but only the very same name is an exact one.
TEST(GraphFilter, MatchesTypes)
{
    const TBuiltInGraphFilter xvid({}, MeritLow, "", { { MEDIATYPE_Video, SubtypeOf("XVID") } });
    const std::vector<TypePair> small { { MEDIATYPE_Video, SubtypeOf("xvid") } };
    EXPECT_TRUE(xvid.AcceptsTypes(small));
    EXPECT_FALSE(xvid.MatchesTypesExactly(small));
    // An empty type in the question fits every filter. Otherwise both parts have to fit, as the
    // last two lines show: one has another codec, the other the same codec but another major type.
    EXPECT_TRUE(xvid.AcceptsTypes({ { GUID_NULL, GUID_NULL } }));
    EXPECT_FALSE(xvid.AcceptsTypes({ { MEDIATYPE_Video, SubtypeOf("DIVX") } }));
    EXPECT_FALSE(xvid.AcceptsTypes({ { MEDIATYPE_Audio, SubtypeOf("XVID") } }));
}
