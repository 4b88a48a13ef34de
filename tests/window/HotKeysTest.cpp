/*
 * HasAll must fail while another live object holds one of the wanted combinations, and succeed
 * once that object is gone.
 */
#include "platform/window/Keyboard.h"
#include "tests/XServer.h"

#include <gtest/gtest.h>

TEST(HotKeys, SayWhenAnotherProgramHoldsOne)
{
    XServer screen;
    const QKeyCombination taken(Qt::ControlModifier, Qt::Key_J);
    auto other = std::make_unique<HotKeys>(std::vector { taken }, [](size_t) {});
    EXPECT_TRUE(other->HasAll());
    EXPECT_FALSE(HotKeys({ Qt::Key_F5, taken }, {}).HasAll());
    other.reset();
    EXPECT_TRUE(HotKeys({ taken }, {}).HasAll());
}
