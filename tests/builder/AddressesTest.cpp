// Who reads an address.
#include "tests/builder/Tools.h"

TEST(Addresses, OfWindowsMediaServersAreReadByThePlayer)
{
    Choices choices;
    FilterGraph graph;
    TGraphItem item { "http://127.0.0.1:1/live" }; // nobody answers there; what counts is who asks
    item.IsAsfStream = true;
    const auto built = BuildGraph(graph, item, { &choices.registry });
    EXPECT_TRUE(built.Tried.contains("VTL ASF Reader/Source")) << built.Tried.join(", ").toStdString();
}
