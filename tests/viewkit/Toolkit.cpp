#include "platform/viewkit/Application.h"
#include "platform/viewkit/Testing.h"
#include "tests/support/FreshAnswers.h"

#include <gtest/gtest.h>

namespace {

// One toolkit for all tests of the program.
class Toolkit : public testing::Environment {
    void SetUp() override {
        ZQ::UI::CreateApplication();
        FreshAnswers::Listen();
    }
    void TearDown() override { ZQ::Testing::End(); }
};

const auto* const toolkit = testing::AddGlobalTestEnvironment(new Toolkit);

} // namespace
