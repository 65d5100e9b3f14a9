/*
 * Checks how script plug-ins are found in packages, listed for a page, read by address and joined
 * into one script that a page can ask for. The suite loads the plug-in loader and writes three
 * packages; the tests then query the manager directly or send JSON requests through
 * CJSPluginCallbackImpl. The file disablePlugins tells which plug-ins to leave out of the lists.
 */
#include "Packages.h"
#include "Postwerk/jsplugin/JSPluginCallback.h"
#include "Postwerk/jsplugin/JSPluginManager.h"
#include "TestAccounts.h"
#include "kernel/Extcore.h"

#include <gtest/gtest.h>

#include <optional>

using namespace Varnu;
using namespace TestAccounts;

namespace {

// Keeps the answer to one request. The optional tells a call that was never answered from one
// answered with an empty text.
struct Reply : CBaseMiniComImplT<Reply, IJavascriptCallbackAsync> {
    void Answer(IDllStringA* answer) override { text = answer->GetCString(); }
    std::optional<std::string> text;
};

class JSPluginTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
        // The loader lives in a library of its own and must be there before the manager is used.
        // If it is missing, the assertion leaves this function and no package is written.
        GetExtcore()->LoadPlugin((resources / "../PlugIns/libScriptAddinLoader.dylib").wstring().c_str());
        ASSERT_TRUE(GetExtcore()->IsExists("com.zorvan.jsplugin.loader"));
        const auto folder = Folder("jsplugin");
        // The package names a script it lacks, lost.js, and has two entries for the page "read".
        // The guid in odd.fs holds a quote, a line break and a backslash, to test escaping.
        WritePackage(folder / "first.fs", {{"manifest.json", R"({"guid": "b", "pageScripts": [
                          {"pages": ["read"], "js": ["lost.js", "one.js"]},
                          {"pages": ["write"], "js": ["two.js"]},
                          {"pages": ["read", "write"], "js": ["two.js"]}]})"},
                                           {"one.js", "one(\"__extension_id__\")"},
                                           {"two.js", "two()"},
                                           {"css/main.css", "url(zorvanplugin://__extension_id__/a.png)"},
                                           {"b", "named like its plug-in"}});
        WritePackage(folder / "second.fs",
                     {{"manifest.json", R"({"guid": "a", "pageScripts": [{"pages": ["read"]}]})"}});
        WritePackage(folder / "odd.fs", {{"manifest.json", R"({"guid": "x'\n\\"})"}});
    }
    static void TearDownTestSuite() { remove_all(Folder("jsplugin")); }

    // Lists once before each test, because FilesByAddress asks for files without listing the
    // plug-ins first.
    JSPluginTest() { List("read"); }
    // Otherwise the plug-ins switched off by one test would be missing in the next.
    ~JSPluginTest() override { remove(Folder("disablePlugins")); }

    // The guids of the manifests.
    static std::string List(const std::string& page) {
        json11::Json manifests;
        EXPECT_TRUE(G::JSPluginManager()->GetPluginInfoFor(page, manifests));
        std::string guids;
        for (const auto& manifest : manifests.array_items())
            guids += manifest["guid"].string_value();
        return guids;
    }
    // "left": the call is for others; "nothing": it never gets an answer.
    static std::string Call(const char* request) {
        // Both the flag and the text are read right after OnCall, so an answer has to arrive
        // during the call to be seen.
        bool handled = false;
        const CMiniComPointerT<Reply> reply = new Reply;
        const CMiniComPointerT<CJSPluginCallbackImpl> callback = new CJSPluginCallbackImpl;
        callback->OnCall("", request, &handled, reply.Get());
        return handled ? reply->text.value_or("nothing") : "left";
    }
};

TEST_F(JSPluginTest, PagesLearnWhoTakesPart) {
    // "b" comes twice because two of its entries name the page, and "a" comes first although its
    // package is second.fs. The third plug-in has no page scripts and is not listed. Page names
    // are matched with their case.
    EXPECT_EQ(List("read"), "abb");
    EXPECT_EQ(List("write"), "bb");
    EXPECT_EQ(List("Read"), "");
    // The 7 in the list is ignored and "b" is still left out. Broken JSON, or an object instead of
    // a list, disables nothing.
    struct {
        const char* disabled;
        const char* listed;
    } const cases[] = {{"[\"b\", 7]", "a"}, {"[\"b\"", "abb"}, {"{\"b\": \"b\"}", "abb"}};
    for (const auto& [disabled, listed] : cases) {
        WriteFile(Folder("disablePlugins"), disabled);
        EXPECT_EQ(List("read"), listed) << disabled;
    }
}

TEST_F(JSPluginTest, FilesByAddress) {
    // The plug-in's guid replaces __extension_id__ in the style sheet but not in the script. An
    // address without a path looks for an entry named like the guid. A missing entry counts as
    // found and empty, while an unknown plug-in or another scheme leaves the caller's text alone.
    struct {
        const char* url;
        bool found;
        const char* content;
    } const cases[] = {
        {"zorvanplugin://b/css/main.css", true, "url(zorvanplugin://b/a.png)"},
        {"zorvanplugin://b/one.js", true, "one(\"__extension_id__\")"},
        {"zorvanplugin://b", true, "named like its plug-in"},
        {"zorvanplugin://b/none", true, ""},
        {"zorvanplugin://c/one.js", false, "before"},
        {"zorvan://b/one.js", false, "before"},
    };
    // A disabled plug-in still serves its files; it is missing from the lists alone.
    WriteFile(Folder("disablePlugins"), "[\"b\"]");
    for (const auto& [url, found, expected] : cases) {
        std::string content = "before";
        EXPECT_EQ(G::JSPluginManager()->GetPluginFileContentByURL(url, content), found) << url;
        EXPECT_EQ(content, expected) << url;
    }
}

TEST_F(JSPluginTest, AnswersPages) {
    // A request is taken when its address begins with "/zorvan/plugin", so "/zorvan/plugins" is
    // handled though nothing answers it, and "/zorvan/plugi" is left to others.
    struct {
        const char* request;
        const char* answer;
    } const cases[] = {
        {nullptr, "left"},
        {"{", "left"},
        {"{\"uri\": \"/zorvan/plugi\"}", "left"},
        {R"({"uri": "/zorvan/plugins"})", "nothing"},
        {R"({"uri": "/zorvan/plugin", "method": "remove"})", "nothing"},
        {R"({"uri": "/zorvan/plugin", "method": "list", "page": "none"})", "[]"},
        {R"({"uri": "/zorvan/plugin/alljs", "guid": "b", "page": "read"})",
         R"({"alljs": "(function(){var app = zorvanPlugin('b');;one(\"__extension_id__\");two()})();)"
         R"(\n//# sourceURL=bplugin.js"})"},
        {R"({"uri": "/zorvan/plugin/alljs", "guid": "none", "page": "read"})",
         R"({"alljs": "(function(){var app = zorvanPlugin('none');})();\n//# sourceURL=noneplugin.js"})"},
        {R"({"uri": "/zorvan/plugin/alljs", "guid": "x'\n\\", "page": "read"})",
         R"({"alljs": "(function(){var app = zorvanPlugin('x\\'\\n\\\\');})();\n//# sourceURL=x\\'\\n\\\\plugin.js"})"},
    };
    // In the joined script each part follows a semicolon, lost.js is passed over, and two.js
    // appears once, as its other entry is for "write". The guid is escaped for its place within
    // single quotes; an unknown one gives a script without parts.
    for (const auto& [request, answer] : cases)
        EXPECT_EQ(Call(request), answer) << (request ? request : "null");
}

} // namespace
