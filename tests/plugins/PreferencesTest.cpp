// The window of plug-ins' own preferences.
#include "plugins/windows/PlugInPagesForm.h"

#include <vantorel/plugins.h>

#include <QCoreApplication>

#include <gtest/gtest.h>

#include <stdexcept>

TEST(PlugInPreferences, CloseWithTheirLastPage)
{
    const auto fails = [](VTLPage*, VTLWindow, int32_t, int32_t) -> VTLWindow { throw std::runtime_error("a page"); };
    VTLPage first { nullptr, "First", fails, nullptr, nullptr }, second { nullptr, "Second", fails, nullptr, nullptr };
    TPlugInPagesForm form(nullptr);
    form.PostAddPage(&first);
    form.PostAddPage(&second);
    form.Open();
    QCoreApplication::processEvents();
    form.PostRemovePage(&first);
    QCoreApplication::processEvents();
    EXPECT_TRUE(form.isVisible());
    form.PostRemovePage(&second);
    QCoreApplication::processEvents();
    EXPECT_FALSE(form.isVisible());
}
