/*
 * Renders a short film into a filter graph and walks that graph with the helper functions. The
 * first half checks the finished graph: names, ends, neighbours and free pins. The second half
 * takes the audio decoder out and puts it back, so its checks depend on the order of the calls.
 */
#include "filterbase/graph/GraphTools.h"

#include "Tools.h"

#include "platform/filters/MachineFilters.h"
#include "platform/filters/Splitter.h"

#include <QTemporaryDir>

TEST(GraphTools, FindTheirWayInAFilm)
{
    const QTemporaryDir folder;
    const QString film = folder.filePath("film.mkv");
    // One second of test picture and tone, giving the graph two branches. The film has to exist
    // before RenderFile opens it.
    Shell("ffmpeg -v error -f lavfi -i testsrc=d=1:s=64x48 -f lavfi -i sine=d=1 -c:v mpeg4 -c:a ac3 " + film, {});
    RegisterMachineFilters();
    FilterGraph graph;
    ASSERT_EQ(RenderFile(graph, film), S_OK);

    QStringList names;
    for (const auto& listed : ListGraphFilters(graph, true))
        names += listed.Name;
    EXPECT_EQ(names.join(", ").toStdString(),
        "film.mkv, FFmpeg Splitter, FFmpeg Video Decoder(FMP4), Video Renderer, FFmpeg Audio Decoder(0x00002000), "
        "Default Sound Device");

    const auto picture = FindVideoRenderer(graph);
    const auto sound = FindAudioRenderer(graph);
    const auto splitter = FindFilterByClassID(graph, CLSID_MachineSplitter);
    // Stops here if one is missing, because all three are dereferenced below.
    ASSERT_TRUE(picture && sound && splitter);
    EXPECT_EQ(FindFilterByInterface<IFileSourceFilter>(graph)->FileName(), film);
    // Two steps, as a decoder sits between splitter and renderer.
    EXPECT_EQ(GetUpstreamFilter(*GetUpstreamFilter(*picture)), splitter.get());
    EXPECT_EQ(GetDownstreamFilter(*GetDownstreamFilter(*splitter)), picture.get());
    EXPECT_EQ(GetDownstreamFilter(*picture), nullptr);
    EXPECT_EQ(FindUnconnectedPin<OutputPin>(*splitter), nullptr);

    Filter* decoder = GetUpstreamFilter(*sound);
    EXPECT_FALSE(ConnectFiltersDirect(graph, *decoder, *sound)); // nothing is free
    // Frees both sides of the decoder: the sound loses its source and the splitter's second output
    // becomes its only free one, so the reconnection below can't pick the picture.
    DisconnectFilter(graph, *decoder);
    EXPECT_EQ(GetUpstreamFilter(*sound), nullptr);
    EXPECT_EQ(FindUnconnectedPin<OutputPin>(*splitter), GetPinByIndex<OutputPin>(*splitter, 1));
    EXPECT_TRUE(ConnectFiltersDirect(graph, *splitter, *decoder));
    EXPECT_TRUE(ConnectFiltersDirect(graph, *decoder, *sound));
}
