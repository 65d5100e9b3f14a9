/*
 * Checks that packaged page scripts reach a web page through the native call and run there. Two
 * packages are written, the page asks for the list, then for each one's joined script, and
 * evaluates it; what the scripts say ends up in the title, which the test waits for.
 */
#include "Postwerk/jsplugin/JSPluginCallback.h"
#include "kernel/Extcore.h"
#include "tests/Postwerk/shell/Packages.h"
#include "tests/Postwerk/shell/TestAccounts.h"
#include "tests/ViewkitBrowser/Browser.h"

using TestAccounts::Folder;

// A page takes its plug-ins in as the program's own pages do.
constexpr char kPage[] = R"(<title>-</title><script>
    const log = [];
    const zorvanPlugin = guid => ({guid, say: text => log.push(guid + ':' + text)});
    const ask = request => new Promise(answered =>
        callNative(JSON.stringify({page: 'read', ...request}), text => answered(JSON.parse(text))));
    (async () => {
        for (const {guid} of await ask({uri: '/zorvan/plugin', method: 'list'}))
            (0, eval)((await ask({uri: '/zorvan/plugin/alljs', guid})).alljs);
        document.title = log.join(' ') + ' ' + typeof secret;
    })();
    </script>)";

TEST_F(BrowserTest, ScriptPluginsRunInAPage) {
    const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
    GetExtcore()->LoadPlugin((resources / "../PlugIns/libScriptAddinLoader.dylib").wstring().c_str());
    const auto manifest = [](const char* guid) {
        return std::string(
                   R"({"pageScripts": [{"pages": ["read"], "js": ["a.js", "none.js", "b.js"]}], "guid": ")") +
               guid + "\"}";
    };
    // The manifest also names none.js, which the package lacks. Only the first script declares
    // secret, so the later "undefined" twice proves that scripts share no scope.
    WritePackage(
        Folder("jsplugin/first.fs"),
        {{"manifest.json", manifest("first")}, {"a.js", "var secret = 'é'"}, {"b.js", "app.say(secret)"}});
    // The JSON parser turns the doubled backslash into one, so the guid holds a quote and a
    // backslash.
    WritePackage(Folder("jsplugin/second.fs"),
                 {{"manifest.json", manifest("it's \\\\2")}, {"b.js", "app.say(typeof secret)"}});

    view->AddJavaCallback(new Varnu::CJSPluginCallbackImpl);
    Open(kPage);
    EXPECT_TRUE(WaitForTitle(L"first:é it's \\2:undefined undefined")) << document->title.size();
    remove_all(Folder("jsplugin"));
}
