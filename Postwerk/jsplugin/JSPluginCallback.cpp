#include "Postwerk/jsplugin/JSPluginCallback.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/format/ScriptTextHelper.h"
#include "Postwerk/jsplugin/JSPluginManager.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>

namespace Varnu {
namespace {

using json11::Json;

// The plug-in's scripts for the page as one function, which has the plug-in's own object as "app".
std::string WrapScripts(const std::string& guid, const std::string& page) {
    Json manifest;
    G::JSPluginManager()->GetPluginInfoByGUID(guid, manifest);
    std::vector<std::string> scripts;
    for (const Json& entry : manifest["pageScripts"].array_items()) {
        if (std::ranges::count(entry["pages"].array_items(), Json(page)) == 0)
            continue;
        for (const Json& path : entry["js"].array_items())
            G::JSPluginManager()->GetPluginFileContent(guid, path.string_value(), scripts.emplace_back());
    }
    const std::string name = CScriptTextHelper::Escape(guid);
    return "(function(){var app = zorvanPlugin('" + name + "');" + boost::join(scripts, ";") +
           "})();\n//# sourceURL=" + name + "plugin.js";
}

void Send(const CMiniComPointerT<IJavascriptCallbackAsync>& reply, const Json& answer) {
    if (!reply)
        return;
    CMiniComPointerT<IDllStringA> text;
    DllUtils::StringToDllString(answer.dump(), text.Receive());
    reply->Answer(text.Get());
}

} // namespace

void CJSPluginCallbackImpl::OnCall(const char*, const char* argument, bool* handled,
                                   IJavascriptCallbackAsync* answerTo) {
    const CMiniComPointerT<IJavascriptCallbackAsync> reply = answerTo;
    const Json request = json11::ParseOrNull(argument ? argument : "");
    const std::string& uri = request["uri"].string_value();
    if (!uri.starts_with("/zorvan/plugin"))
        return;
    *handled = true;
    const std::string& page = request["page"].string_value();
    if (uri == "/zorvan/plugin" && request["method"] == Json("list")) {
        Json manifests;
        G::JSPluginManager()->GetPluginInfoFor(page, manifests);
        Send(reply, manifests);
    } else if (uri == "/zorvan/plugin/alljs") {
        Send(reply, Json::object{{"alljs", WrapScripts(request["guid"].string_value(), page)}});
    }
}

} // namespace Varnu
