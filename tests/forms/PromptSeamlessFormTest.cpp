#include "forms/tools/PromptSeamlessForm.h"

#include "engine/JoinedParts.h"
#include "tests/FreshMachine.h"

#include <QApplication>

// Another film may be opened while the question stands there.
TEST_F(FreshMachine, TheSeamlessQuestionGoesWithItsFilm)
{
    const TSeamlessPrompt prompt(Settings);
    std::stop_source opening;
    int answers = 0;
    TJoinedParts::Prompt(opening.get_token(), [&](bool) { answers++; });
    const auto isAsking = [] {
        return std::ranges::any_of(QApplication::topLevelWidgets(),
            [](const QWidget* each) { return each->isVisible() && dynamic_cast<const TPromptSeamlessForm*>(each); });
    };
    EXPECT_TRUE(isAsking());
    opening.request_stop();
    QApplication::processEvents();
    EXPECT_FALSE(isAsking());
    EXPECT_EQ(answers, 0);
}
