/*
 * Exercises the browser sign-in against the world's provider: when a kept token is used again,
 * when it is renewed quietly, and when the person has to be asked once more. SignIn turns the
 * callback into a return value and TokenOf takes the token out of it. NewPages tells a quiet
 * renewal from a new question, since only the latter opens a page. The last test goes below that
 * layer and gives AskInBrowser a browser of its own.
 */
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/account/oauth/TokenFile.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "platform/oauth/BrowserGrant.h"
#include "platform/oauth/Failure.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/account/World.h"
#include "tests/mailwire/servers/Loopback.h"

#include <gmock/gmock.h>
#include <thread>

using namespace Varnu;
using namespace testing;
namespace fs = std::filesystem;

namespace {

using result_t = boost::shared_ptr<PluginNS::IEMailErrorInfoWrapper>;

class OAuthSignIn : public InWorld {
protected:
    static result_t SignIn(const std::string& address) {
        result_t result;
        IGMailoAuthWrapperAction::StartOAuth(address, [&](const result_t& given) { result = given; });
        EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return result != nullptr; }));
        return result;
    }
    static std::string TokenOf(const std::string& address) {
        // value() throws when the sign-in gave no token, which fails the test at once instead of
        // comparing empty strings.
        return oauth_token_t::From(*SignIn(address)).value().token;
    }
    int NewPages() { return world.provider.Count("pages") - m_pages; }

    // The count at the start of the test, so that pages opened earlier are left out of NewPages.
    const int m_pages = world.provider.Count("pages");
};

} // namespace

TEST_F(OAuthSignIn, TheBrowserTellsWhoItIsAndAFreshTokenIsUsedAgain) {
    world.provider.Set("person", "Ann@Example.org");
    const auto first = oauth_token_t::From(*SignIn("")).value();
    EXPECT_THAT(first, FieldsAre("ann@example.org", Not(""), "4711"));
    // The token is found again whatever the case of the address, and the page count below stays at
    // one.
    EXPECT_EQ(TokenOf("ANN@example.org"), first.token);
    EXPECT_EQ(NewPages(), 1);

    const fs::path file = DataPath("64449342014672578.oauth2");
    // Only the owner may read or write the file, and even there the token must not stand in plain
    // text.
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_THAT(FileContentHelper::Load(file), Not(AnyOf(HasSubstr(first.token), HasSubstr("refresh/"))));
    IGMailoAuthWrapperAction::ResetToken("ann@example.org");
    EXPECT_FALSE(fs::exists(file));
}

TEST_F(OAuthSignIn, OnlyARevokedGrantOpensTheBrowserAgain) {
    world.provider.Set("person", "bea@example.org");
    // Too short a life for a token to be used again, so each of the three calls fetches a new one.
    // The set has three members only if all of them differ.
    world.provider.Set("lifetime", "30");
    const std::set tokens{TokenOf("bea@example.org"), TokenOf("bea@example.org"), TokenOf("bea@example.org")};
    EXPECT_EQ(tokens.size(), 3u);

    const auto tokenUrl = CSystemSettings::Get("oauthTokenUrl");
    // Nobody listens at this address. An unreachable provider is no reason to ask the person
    // again, so the page count has to stay at one.
    CSystemSettings::Set("oauthTokenUrl", "http://127.0.0.1:" + std::to_string(FreePort()));
    EXPECT_THAT(SignIn("bea@example.org")->What(), StartsWith(OAuth::TextOf("oauth_unreachable")));
    EXPECT_EQ(NewPages(), 1);

    CSystemSettings::Set("oauthTokenUrl", tokenUrl);
    // Makes the stored grant invalid at the provider. Only this may lead to a second page.
    world.provider.Set("generation", "bea");
    EXPECT_TRUE(SignIn("bea@example.org")->IsSuccess());
    EXPECT_EQ(NewPages(), 2);
}

TEST_F(OAuthSignIn, ATokenThatAServerHasRefusedIsNotGivenAgain) {
    world.provider.Set("person", "hal@example.org");
    const std::string refused = TokenOf("hal@example.org");
    result_t result;
    // The second argument names the token a server turned down. It is still fresh by its lifetime
    // and would otherwise be handed out again.
    IGMailoAuthWrapperAction::StartOAuthUntilSuccess("hal@example.org", refused,
                                                     [&](const result_t& given) { result = given; });
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return result != nullptr; }));
    EXPECT_NE(oauth_token_t::From(*result).value().token, refused);
}

TEST_F(OAuthSignIn, UntilSuccessTriesAgainAfterAFailure) {
    world.provider.Set("person", "cy@example.org");
    world.provider.Set("lifetime", "30");
    // Opens the first page and leaves a grant, which the next two lines make useless: it is
    // revoked, and the person says no to a new one.
    TokenOf("cy@example.org");
    world.provider.Set("generation", "cy");
    world.provider.Set("agrees", "no");
    const int refreshes = world.provider.Count("refreshes");
    std::vector<result_t> results;
    IGMailoAuthWrapperAction::StartOAuthUntilSuccess(
        "cy@example.org", "", [&](const result_t& result) { results.push_back(result); });
    // Three more refreshes show that the retrying goes on, while the page count of two covers the
    // first sign-in and the single refusal.
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return world.provider.Count("refreshes") >= refreshes + 3; }));
    EXPECT_EQ(NewPages(), 2) << "a person who said no is not asked again and again";
    EXPECT_THAT(results, IsEmpty());

    world.provider.Set("agrees", "yes");
    // Another caller gets a token by asking anew. The waiting request has to notice it and finish
    // without being started again.
    TokenOf("cy@example.org"); // as when the person sends a mail
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return !results.empty(); }));
    EXPECT_TRUE(results[0]->IsSuccess());
}

TEST_F(OAuthSignIn, EveryFailureIsTold) {
    world.provider.Set("agrees", "no");
    EXPECT_THAT(SignIn("")->What(), HasSubstr("access_denied"));

    result_t result;
    const auto keep = [&](const result_t& given) { result = given; };
    IGMailoAuthWrapperAction::StartOAuthUntilSuccess("gone@example.org", "", keep);
    // Giving up the address must end the waiting request with a failure, and the callback has to
    // run before ResetToken returns, as nothing is waited for here.
    IGMailoAuthWrapperAction::ResetToken("gone@example.org");
    EXPECT_TRUE(result && !std::exchange(result, {})->IsSuccess());

    CSystemSettings::Set("oauthClientId", "");
    // Trying again cannot help without a client id, so even this variant reports the failure at
    // once. The exchange above emptied result, so it can only hold the new answer.
    IGMailoAuthWrapperAction::StartOAuthUntilSuccess("", "", keep);
    EXPECT_TRUE(result && result->What() == OAuth::TextOf("OAuth is not set up"));
}

TEST_F(OAuthSignIn, TheListenerTakesOnlyTheAnswerToItsOwnQuestion) {
    OAuth::Settings settings = World::OAuthSettings();
    // Declared outside the callback, because AskInBrowser waits for an answer that this thread has
    // to send meanwhile. The thread is joined when the variable goes.
    std::jthread browser;
    settings.openBrowser = [&](const std::string& url) {
        browser = std::jthread([query = OAuth::DecodeFields(url.substr(url.find('?') + 1))] {
            const std::string back = query.at("redirect_uri");
            // A connection that sends nothing, as browsers open them in advance. It must not keep
            // the listener from serving the others.
            const int idle = ConnectTo(std::stoi(back.substr(back.rfind(':') + 1)));
            // None of these carries the state of this question, so they get an empty answer and
            // the listener keeps waiting.
            for (const char* other : {"/favicon.ico", "/?code=forged", "/?code=forged&state=guessed"})
                EXPECT_EQ(Browse(back + other), "");
            // The code is sent percent-encoded: "real%2F1" has to arrive as "real/1".
            EXPECT_NE(Browse(back + "/?code=real%2F1&state=" + query.at("state")), "");
            close(idle);
        });
    };
    EXPECT_EQ(OAuth::AskInBrowser(settings, "", {}).at("code"), "real/1");

    // The browser never answers here, so the wait has to end at the limit of 10 milliseconds with
    // a Failure.
    settings.openBrowser = [](const std::string&) {};
    settings.browserLimit = std::chrono::milliseconds(10);
    EXPECT_THROW(OAuth::AskInBrowser(settings, "", {}), OAuth::Failure);
}
