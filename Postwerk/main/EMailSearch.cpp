/*
 * Carries a search from the global notification to the full-text index, and the result back into
 * the mail list. Each request raises m_run and its answers remember the number, so that a late one
 * is dropped after a newer search, a change of account or the end of the search. The index answers
 * through a call posted to the UI loop. Ending a search withdraws the marks, gives the list its
 * folder back and returns to the view that was shown before.
 */
#include "Postwerk/main/EMailSearch.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/store/FolderType.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/list/EMailDataSources.h"
#include "Postwerk/email/ui/list/EMailListView.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"

#include <limits>
#include <utility>

namespace Varnu::PluginNS {

using UI::CMainUISwitchMonitor;

namespace {

// Those that the person has given, of which the mails know nothing.
CEMailFullTextSearchDatabase::names_t OwnNames(const boost::shared_ptr<CEMailContext>& context) {
    CEMailFullTextSearchDatabase::names_t names;
    const auto book = CAddrBookContext::Of(context);
    if (!book)
        return names;
    // A pair is added when the address is known and its stored name doesn't contain the person's
    // name, whatever the case. If the contact is "Boss" and the mails say "Office", the pair is
    // passed on; if they say "boss office", the index needs no help. Someone with several
    // addresses can yield several pairs.
    const auto addresses = context->AppRes()->EMailAddressManager();
    for (const auto& person : book->ABAppRes()->ContactPersonManager()->GetContactPersonList())
        for (const std::string& address : person->GetAddressList())
            if (const auto known = addresses->GetEMailAddress(address);
                known && !AsciiText::ContainsNoCase(known->GetName(), person->GetName()))
                names.emplace_back(person->GetName(), address);
    return names;
}

} // namespace

std::wstring NoteToOpen(const CEMailFolder& folder, const char* textId) {
    // The archive goes by the same text as its entry in the left bar, other folders by their
    // stored name.
    const std::wstring name = folder.GetFolderType() == folder_allmail
                                  ? LangUtils::GetMText("Archive_menu")
                                  : CCodecConvertHelper::Utf8ToUnicode(folder.GetFolderName());
    return AnyFormatString(LangUtils::GetMText(textId), name);
}

CEMailSearch::CEMailSearch(CEMailListView& list, std::function<void(const std::wstring&)> note)
    : m_list(list)
    , m_note(std::move(note)) {
    m_asked = G::GlobalNotificationManager()->onSearchEMail.Add([this](const query_t& conditions) {
        // Raised even without an account or conditions, so that an answer still under way is
        // dropped in those cases, too.
        ++m_run;
        if (GetContext())
            conditions.empty() ? __End() : __DoSearchEMail(conditions);
    });
}

void CEMailSearch::__DoSearchEMail(const query_t& conditions) {
    constexpr int kCount = std::numeric_limits<int>::max(); // the list shows them in pages
    // A search started from the results must not record the search view itself, or __End would
    // lead back to it. After two searches in a row from view_mail, this is still view_mail.
    if (CMainUISwitchMonitor::GetShowingType() != UI::view_search)
        m_viewBefore = CMainUISwitchMonitor::GetShowingType();
    // Has to come before Show, which replaces the view that is asked about here.
    if (CMainUISwitchMonitor::GetShowingType() == UI::view_calendar)
        UI::EMailActionMessagePanel::DisplayMessage(LangUtils::GetMText("search_finds_mail"));
    CMainUISwitchMonitor::Show(UI::view_search);
    // The answer takes a while, and until then the old rows would pass for results.
    m_list.Clear();

    using ids_t = std::vector<std::string>;
    // Three things can overtake the answer: the end of this object, which m_life covers, a newer
    // run, and a switch to another view. An answer from run 4 is dropped once m_run is 5.
    const auto show =
        m_life.Guard(boost::function<void(ids_t)>([this, run = m_run, conditions](const ids_t& found) {
            if (run == m_run && CMainUISwitchMonitor::GetShowingType() == UI::view_search)
                __ShowResult(conditions, found);
        }));
    // The ids are copied into a posted call, so that the list is touched on the UI loop and not
    // wherever Query calls back.
    GetContext()->AppRes()->EMailFullTextSearchDatabase()->Query(
        conditions, kCount, [show](const ids_t& found) { UILoop::Post([show, found] { show(found); }); },
        OwnNames(GetContext()));
}

void CEMailSearch::__ShowResult(const query_t& conditions, const std::vector<std::string>& mailIds) {
    // Remembered so that EndMarks knows that there is something to withdraw.
    m_hasMarks = true;
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire({conditions, mailIds});
    m_list.SetDataSource(boost::make_shared<CSearchEMailResultDataSource>(GetContext(), mailIds));
    __NoteWhatIsNotSearched();
}

// "Nothing here" would be untrue of a mail that lies there.
void CEMailSearch::__NoteWhatIsNotSearched() {
    // This answer comes later still, so run and view are tested again. An equal run also means the
    // same account, since _OnContextChanged raises m_run; GetContext() therefore needs no test of
    // its own.
    const auto note = m_life.Guard(boost::function<void(int)>([this, run = m_run](int folderId) {
        const auto folder = run == m_run && CMainUISwitchMonitor::GetShowingType() == UI::view_search
                                ? GetContext()->AppRes()->EMailFolderManager()->GetFolderByRecordId(folderId)
                                : nullptr;
        if (!folder)
            return;
        m_note(folder->GetFolderType() == folder_inbox ? LangUtils::GetMText("search_lacks_older")
                                                       : NoteToOpen(*folder, "search_lacks_folder"));
    }));
    GetContext()->AppRes()->EMailFolderSyncManager()->FindUnsearchedFolder(note);
}

void CEMailSearch::End() {
    ++m_run;
    if (GetContext() && CMainUISwitchMonitor::GetShowingType() == UI::view_search)
        __End();
}

void CEMailSearch::EndMarks() {
    // The flag is cleared before the event is fired, so a second call does nothing. The empty
    // value tells listeners that no search is left to mark.
    if (std::exchange(m_hasMarks, false))
        G::GlobalNotificationManager()->onSearchEMailFinish.Fire({});
}

// The caption and the left bar still name what was shown before.
void CEMailSearch::__End() {
    EndMarks();
    m_list.ResetFolder();
    // An empty search can also come from another view, which then stays in front while the list is
    // reset.
    if (CMainUISwitchMonitor::GetShowingType() == UI::view_search)
        CMainUISwitchMonitor::Show(m_viewBefore);
}

} // namespace Varnu::PluginNS
