/*
 * Loads the mail plugin and checks that creating the solution twice by name gives two separate
 * objects, and that a mail library can be had from one.
 */
#include "kernel/Extcore.h"
#include "platform/mailwire/Solution.h"

#include <gtest/gtest.h>

TEST(Plugin, MakesANewAccountEachTime) {
    ASSERT_TRUE(GetExtcore()->LoadPlugin(MAILWIRE_PLUGIN));
    const auto first = ExtcoreNS::CreateComponent<IEMailSolution>("com.zorvan.email.solution");
    const auto second = ExtcoreNS::CreateComponent<IEMailSolution>("com.zorvan.email.solution");
    ASSERT_TRUE(first && second);
    EXPECT_NE(first, second);
    CMiniComPointerT<IEMailLib> client;
    first->GetMailLib(client.Receive());
    EXPECT_TRUE(client);
}
