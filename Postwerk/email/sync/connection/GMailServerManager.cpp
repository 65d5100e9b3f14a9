/*
 * Picks one entry of a JSON list of relays and stays with it until an error is reported or it
 * leaves the list. The list is read anew for each choice, while the kept id comes from its own
 * file once, at the first choice. A report only empties the current id; the replacement is drawn
 * when GetBestServerInfo is called next. The public methods take the mutex, and the private ones
 * count on its being held.
 */
#include "Postwerk/email/sync/connection/GMailServerManager.h"

#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/account/oauth/EMailProxyConfig.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/make_shared.hpp>

#include <ctime>
#include <mutex>
#include <optional>

namespace Varnu::PluginNS {
namespace {

using json11::Json;

std::wstring ChoiceFile() {
    return CGlobalPathManager::GetAppFolderFile("email_serverid.json");
}

Json Load(const std::wstring& path) {
    return json11::ParseOrNull(FSOrFileContentHelper::Load(path));
}

email_server_t ServerOf(const Json& entry) {
    return {entry["serverid"].string_value(), entry["imap"].string_value(), entry["smtp"].string_value()};
}

class GMailServerManagerImpl : public IGMailServerManager {
public:
    explicit GMailServerManagerImpl(const std::wstring& listPath) : m_listPath(listPath) {}

    bool GetBestServerInfo(email_server_t& server) override {
        const std::lock_guard lock(m_mutex);
        // A missing or broken file gives an empty id, which still counts as read.
        if (!m_currentId)
            m_currentId = m_lastId = Load(ChoiceFile())["serverid"].string_value();
        server = __Choose(Load(m_listPath).array_items());
        __SetCurrentId(server.serverid);
        return true;
    }
    void ReportServerError() override {
        const std::lock_guard lock(m_mutex);
        __SetCurrentId("");
    }
    void SaveConfig() override {
        const std::lock_guard lock(m_mutex);
        if (std::exchange(m_changed, false))
            FileContentHelper::Save(ChoiceFile(), Json(Json::object{{"serverid", *m_currentId}}).dump());
    }

private:
    email_server_t __Choose(const Json::array& list) const {
        // The empty id matches no entry, so a list that appears later is drawn from afresh.
        if (list.empty())
            return {"", BuiltInRelayAddress(8993), BuiltInRelayAddress(8465)};
        for (const Json& entry : list)
            if (!m_currentId->empty() && entry["serverid"].string_value() == *m_currentId)
                return ServerOf(entry);
        // The last id is compared as a position in the list: of three entries with last id "2", a
        // draw of 2 wraps to 0, and a draw of 1 stands.
        const std::size_t drawn = std::time(nullptr) % list.size();
        return ServerOf(list[std::to_string(drawn) == m_lastId ? (drawn + 1) % list.size() : drawn]);
    }
    void __SetCurrentId(const std::string& id) {
        // Saving relies on this: m_changed is set only where m_currentId gets a value.
        m_changed |= std::exchange(m_currentId, id) != id;
        if (!id.empty())
            m_lastId = id;
    }

    const std::wstring m_listPath;
    std::mutex m_mutex;
    std::optional<std::string> m_currentId; // none until the kept choice has been read
    // survives a reported error, so that the next draw can avoid it
    std::string m_lastId;
    bool m_changed = false;
};

} // namespace

boost::shared_ptr<IGMailServerManager> IGMailServerManager::CreateNew(const std::wstring& listPath) {
    return boost::make_shared<GMailServerManagerImpl>(listPath);
}

} // namespace Varnu::PluginNS

Varnu::PluginNS::IGMailServerManager* G::GMailServerManager() {
    static Varnu::PluginNS::GMailServerManagerImpl chooser(
        Varnu::CGlobalPathManager::GetResFolderFile("emails.fs@gmail_server.json"));
    return &chooser;
}
