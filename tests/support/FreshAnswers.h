#pragma once

#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

// An answer that one test has left would reach a question of the next. Which one that is changes with every
// test that is added, as the parts of a test program take turns.
class FreshAnswers : public testing::EmptyTestEventListener {
public:
    static void Listen() { testing::UnitTest::GetInstance()->listeners().Append(new FreshAnswers); }

private:
    void OnTestStart(const testing::TestInfo&) override { ZQ::Testing::ForgetAnswers(); }
};
