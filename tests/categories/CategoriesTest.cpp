/*
 * Checks how the category plugin sorts senders by their address, first with the shipped rules and
 * then with small ones written by a test. The fixture loads the plugin, creates its component and
 * loads the rules, in this order, as each step needs the one before. Of() then classifies an
 * address and fetches the result, and Load() replaces the rules.
 */
#include "kernel/Extcore.h"
#include "platform/categories/IEMailCategoryLib.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

namespace {

class Categories : public testing::Test {
protected:
    Categories() {
        GetExtcore()->LoadPlugin((resources / "../PlugIns/categories.dylib").wstring().c_str());
        component = ExtcoreNS::CreateComponent<IEMailCategoryLib>(kEMailCategoryComponentId);
        EXPECT_TRUE(component->LoadRules((resources / "config.fs@email_regex.json").wstring().c_str()));
    }

    // Classify() leaves its result in the component for FetchCategory(). A null result means no
    // category and becomes an empty string.
    std::string Of(const std::string& address) const {
        component->Classify(address.c_str());
        const char* const category = component->FetchCategory();
        return category ? category : "";
    }

    bool Load(const std::string& rules) const {
        // The temporary stream closes at the end of this statement, so the file is complete before
        // it is loaded.
        std::ofstream("rules.json") << rules;
        return component->LoadRules(std::filesystem::absolute("rules.json").wstring().c_str());
    }

    const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
    CMiniComPointerT<IEMailCategoryLib> component;
};

TEST_F(Categories, TheShippedRulesKnowDomainsFirstAndThenWholeWords) {
    const std::pair<const char*, const char*> senders[] = {
        {"Jobs@E.LinkedIn.com", "Category Social"},
        {"no-reply@weibo.com", "Category Social"},
        {"newsletter@paypal.com", "Category Finance"},
        {"bill@message.cmbchina.com", "Category Finance"},
        {"12306@rails.com.cn", "Category Travel"},
        {"spring.offers@shop.example", "Category Promotions"},
        {"noreply-newsletter@shop.example", "Category Promotions"},
        {"do_not_reply@shop.example", "Category Notify"},
        {"MAILER-DAEMON@example.org", "Category Notify"},
        {"alerts+7@example.org", "Category Notify"},
        {"x@notlinkedin.com", ""},
        {"x@linkedin.com.example.org", ""},
        {"x@linkedin.com\n@example.org", ""},
        {"ideals@example.org", ""},
        {"ann@newsletter.example.org", ""},
        {"", ""},
    };
    for (const auto& [address, category] : senders)
        EXPECT_EQ(Of(address), category) << address;
    // A very long address must still get an answer and not exhaust the matching.
    EXPECT_EQ(Of(std::string(200'000, '.') + "@example.org"), "");
}

TEST_F(Categories, APersonAtAMailProviderHasNone) {
    std::ifstream file(resources / "email.xml");
    // Captures the whole pattern attribute, a list of domains with "|" between them, which is
    // split below.
    const std::regex domains("<email .*pattern=\"([^\"]+)\"");
    int count = 0;
    for (std::string line; std::getline(file, line);)
        if (std::smatch found; std::regex_search(line, found, domains)) {
            std::istringstream list(found[1]);
            for (std::string domain; std::getline(list, domain, '|'); ++count)
                EXPECT_EQ(Of("anna.lee@" + domain), "") << domain;
        }
    // Guards against a test that checks nothing: a missing file or another format would leave the
    // count at 0.
    EXPECT_GT(count, 40);
}

TEST_F(Categories, ABadPatternIsSkippedAndABadFileKnowsNobody) {
    // "(" is no valid expression and the empty pattern would match everybody. Both are skipped,
    // while "^a" after them still counts.
    EXPECT_TRUE(
        Load(R"([{"category": "A", "patterns": ["(", "", "^a"]}, {"category": "B", "patterns": ["b"]}])"));
    // Matches "^a" and "b" alike, and the category that comes first in the file wins.
    EXPECT_EQ(Of("ab"), "A");
    EXPECT_EQ(Of("cb"), "B");
    EXPECT_EQ(Of("c"), "");
    EXPECT_FALSE(Load("[{"));
    // The failed load also drops the rules from before, by which this address was an "A".
    EXPECT_EQ(Of("ab"), "");
}

} // namespace
