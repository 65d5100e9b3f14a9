#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/Callback.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <functional>

namespace Varnu::PluginNS {

class CEMailFolder;
class CEMailListView;

// The text with the name of the folder, which the person has to open before its mail is known.
std::wstring NoteToOpen(const CEMailFolder& folder, const char* textId);

// Answers onSearchEMail from the account's full-text index, in the conversation list. Only the newest search
// shows its result, and only while the person has not gone elsewhere. UI thread.
class CEMailSearch : public CBaseContextObject {
public:
    // What there is to say of the search that is shown goes to `note`.
    CEMailSearch(CEMailListView& list, std::function<void(const std::wstring&)> note);
    // Back to what was shown before, if a search is shown.
    void End();
    // Whoever has left the search finds nothing marked in the mails that they open.
    void EndMarks();

private:
    using query_t = UI::IGlobalNotificationManager::query_t;

    void _OnContextChanged() override { ++m_run; }
    void __DoSearchEMail(const query_t& conditions);
    void __ShowResult(const query_t& conditions, const std::vector<std::string>& mailIds);
    void __NoteWhatIsNotSearched();
    void __End();

    CEMailListView& m_list;
    const std::function<void(const std::wstring&)> m_note;
    int m_run = 0;
    int m_viewBefore = 0;
    bool m_hasMarks = false;
    CLifeToken m_life;
    UI::CTypedNotifyWrapper m_asked;
};

} // namespace Varnu::PluginNS
