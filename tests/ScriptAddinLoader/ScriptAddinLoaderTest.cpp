#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "ScriptAddinLoader/IScriptAddinLoader.h"
#include "kernel/Extcore.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <vector>

namespace fs = std::filesystem;

namespace {

struct ScriptAddinLoaderTest : testing::Test {
    static void SetUpTestSuite() { ASSERT_TRUE(GetExtcore()->LoadPlugin(PLUGIN)); }

    ScriptAddinLoaderTest() {
        fs::remove_all("plugins");
        fs::create_directories("plugins/folder.fs");
        loader = ExtcoreNS::CreateComponent<IScriptAddinLoader>("com.zorvan.jsplugin.loader");
    }

    void Pack(const std::wstring& file, const std::map<std::string, std::string>& entries) {
        CFileSystemWrapper package;
        ASSERT_TRUE(package.Create(L"plugins/" + file));
        for (const auto& [name, content] : entries)
            ASSERT_TRUE(package.Write(name, "", content.data(), static_cast<int>(content.size())));
    }

    std::vector<std::string> List() {
        CMiniComPointerT<IDllList> list;
        EXPECT_TRUE(loader->GetList(list.Receive()));
        std::vector<std::string> guids;
        for (int i = 0; i < list->GetCount(); ++i) {
            CMiniComPointerT<IDllStringA> guid;
            EXPECT_TRUE(list->GetItem(i, guid.ReceiveVoid()));
            guids.emplace_back(guid->GetCString(), guid->GetLength());
        }
        return guids;
    }

    CMiniComPointerT<IScriptAddinLoader> loader;
};

std::string File(IJSPlugin& plugin, const char* name) {
    CMiniComPointerT<IDllBuffer> buffer;
    if (!plugin.GetFile(name, buffer.Receive()))
        return "no package";
    const auto* data = static_cast<const char*>(buffer->GetData());
    return {data, data + buffer->GetLength()};
}

TEST_F(ScriptAddinLoaderTest, FindsOnlyPackagesWhoseManifestHasAGuid) {
    Pack(L"插件.fs", {{"manifest.json", R"({"guid": "b", "version": "1.2"})"}, {"page.html", "<p>"}});
    Pack(L"a.fs", {{"manifest.json", R"({"guid": "a"})"}});
    Pack(L"number.fs", {{"manifest.json", R"({"guid": 12})"}});
    Pack(L"capitals.FS", {{"manifest.json", R"({"guid": "capitals"})"}});
    Pack(L"no-guid.fs", {{"manifest.json", R"({"guid": null})"}});
    Pack(L"no-object.fs", {{"manifest.json", R"(["guid"])"}});
    Pack(L"no-json.fs", {{"manifest.json", R"({"guid": "x")"}});
    Pack(L"empty.fs", {{"manifest.json", ""}});
    Pack(L"no-manifest.fs", {{"page.html", "<p>"}});
    std::ofstream("plugins/text.fs") << "a text that is no package, though long enough to be one";
    loader->AddRootFolder(L"plugins");
    EXPECT_EQ(List(), (std::vector<std::string>{"", "a", "b"}));

    CMiniComPointerT<IJSPlugin> plugin;
    EXPECT_FALSE(loader->GetPlugin("x", plugin.Receive()));
    ASSERT_TRUE(loader->GetPlugin("b", plugin.Receive()));
    EXPECT_STREQ(plugin->GetGuid(), "b");
    EXPECT_STREQ(plugin->GetPluginVersion(), "1.2");
    EXPECT_EQ(File(*plugin, "page.html"), "<p>");
    EXPECT_EQ(File(*plugin, "missing"), "");
    ASSERT_TRUE(loader->GetPlugin("a", plugin.Receive()));
    EXPECT_STREQ(plugin->GetPluginVersion(), "");

    loader->AddRootFolder(L"plugins/missing");
    EXPECT_TRUE(List().empty());
    EXPECT_EQ(File(*plugin, "manifest.json"), R"({"guid": "a"})") << "a held plug-in outlives the scan";
}

TEST_F(ScriptAddinLoaderTest, RemovedPluginIsGoneFromDiskButItsHolderKeepsTheManifest) {
    Pack(L"a.fs", {{"manifest.json", R"({"guid": "a"})"}, {"page.html", "<p>"}});
    loader->AddRootFolder(L"plugins");
    CMiniComPointerT<IJSPlugin> plugin, again;
    ASSERT_TRUE(loader->GetPlugin("a", plugin.Receive()));
    EXPECT_FALSE(loader->RemovePlugin("b"));
    EXPECT_TRUE(loader->RemovePlugin("a"));
    EXPECT_FALSE(fs::exists("plugins/a.fs"));
    EXPECT_FALSE(loader->GetPlugin("a", again.Receive()));
    EXPECT_EQ(File(*plugin, "page.html"), "no package");
    EXPECT_EQ(File(*plugin, "manifest.json"), R"({"guid": "a"})");
}

} // namespace
