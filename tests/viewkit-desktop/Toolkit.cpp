/*
 * Starts the desktop and the application once for the whole test program and hands the desktop to
 * the tests through TheDesktop(). The desktop comes before the application and goes after it, so
 * the application has it throughout. TheDesktop() may be called only between SetUp and TearDown,
 * as the pointer is null otherwise.
 */
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Testing.h"
#include "tests/support/FreshAnswers.h"
#include "tests/viewkit-desktop/Desktop.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

std::unique_ptr<Desktop> s_desktop;

class Toolkit : public testing::Environment {
    void SetUp() override {
        s_desktop = std::make_unique<Desktop>();
        ZQ::UI::CreateApplication();
        FreshAnswers::Listen();
    }
    void TearDown() override {
        ZQ::Testing::End();
        s_desktop.reset();
    }
};

// Registration happens while globals are initialised, before the tests run; GoogleTest owns the
// object and deletes it.
const auto* const s_toolkit = testing::AddGlobalTestEnvironment(new Toolkit);

} // namespace

Desktop& TheDesktop() {
    return *s_desktop;
}
