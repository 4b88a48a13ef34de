#include "forms/tools/DropWhenStopped.h"

#include "engine/JoinedParts.h"
#include "forms/tools/PromptSeamlessForm.h"
#include "forms/tools/RealPassForm.h"
#include "tests/FreshMachine.h"

#include <QApplication>

template <class Form> static bool IsAsking()
{
    return std::ranges::any_of(QApplication::topLevelWidgets(),
        [](const QWidget* each) { return each->isVisible() && dynamic_cast<const Form*>(each); });
}

// Another film may be opened while the question stands there.
TEST_F(FreshMachine, QuestionsGoWithTheFilmThatPutThem)
{
    const TSeamlessPrompt seamless(Settings);
    const TLoginPrompt login;
    std::stop_source opening;
    int answers = 0;
    TJoinedParts::Prompt(opening.get_token(), [&](bool) { answers++; });
    TRealMediaSource::Prompt(opening.get_token(), [&](auto) { answers++; });
    EXPECT_TRUE(IsAsking<TPromptSeamlessForm>());
    EXPECT_TRUE(IsAsking<TRealPassForm>());
    opening.request_stop();
    QApplication::processEvents();
    EXPECT_FALSE(IsAsking<TPromptSeamlessForm>());
    EXPECT_FALSE(IsAsking<TRealPassForm>());
    EXPECT_EQ(answers, 0);
}
