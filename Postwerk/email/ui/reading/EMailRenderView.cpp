/*
 * Runs the browser pane in which mail is read, together with its toolbar and script bridge. To
 * show something, it leaves the former session, registers a new session id with the data provider
 * and opens an address that belongs to it, so that the page's data can be found by that id. The
 * results of the last search are kept and go into the address of the next conversation. A change
 * of account or a switch to another folder takes the pane back to its default page, except in a
 * window of its own.
 */
#include "Postwerk/email/ui/reading/EMailRenderView.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/page/PageAddress.h"
#include "Postwerk/email/page/bridge/EMailJavascriptAction.h"
#include "Postwerk/email/page/data/EMailJSDataProvider.h"
#include "Postwerk/email/page/data/EMailJSPageManger.h"
#include "Postwerk/email/ui/reading/LastKeys.h"
#include "Postwerk/email/ui/toolbar/EMailToolbar.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/algorithm/string.hpp>
#include <boost/regex.hpp>

namespace Varnu::PluginNS {
namespace {

using namespace UI;

class CEMailRenderView : public IEMailRenderViewAction {
public:
    using IEMailRenderViewAction::IEMailRenderViewAction;
    // Without this the provider would keep the last session's mapping after the pane is gone.
    ~CEMailRenderView() override { __Reset(); }

    void Attach(ZQ::UI::IUIObject* toolbarHost, ZQ::UI::IUIObject* contentHost,
                bool followFolderSwitch) override {
        m_view->Attach(contentHost);
        m_bridge = CreateEMailJavascriptAction(GetContext());
        m_bridge->Init(m_view);
        // The flag is copied to the bridge here and not again, which is why SetPopForm has to come
        // earlier.
        m_bridge->SetChatPop(m_popup);
        m_lastKeys.Attach(m_view);
        m_toolbar.Attach(toolbarHost);
        auto* const hub = G::GlobalNotificationManager();
        // If another handler has already stopped the quitting, there is no need to wait for the
        // reply. The forced quit below can't be stopped, so it waits in any case.
        m_quitQuestion = hub->onAppCloseQuery.Add([this](bool* cancel) {
            if (!*cancel)
                AwaitReply();
        });
        m_forcedQuit = hub->onAppMustClose.Add([this] { AwaitReply(); });
        if (followFolderSwitch)
            m_folderSwitch = hub->onEmailFolderSwitch.Add([this](int, int to) { __OnFolderSwitch(to); });
        m_searchFinish =
            hub->onSearchEMailFinish.Add([this](const auto& result) { __OnSearchFinish(result); });
        // Called by hand to give the toolbar and the new bridge their account. The session id is
        // still empty, so no default page is opened by this.
        _OnContextChanged();
    }

    void Show(int folderId, int groupId) override { ShowEx(folderId, groupId, {}); }

    void ShowEx(int folderId, int groupId, const std::vector<int>& targets) override {
        const auto provider = __Provider();
        if (!provider)
            return;
        // Group 12 in folder 3 gives a random part followed by _12_3. The random part keeps two
        // showings of the same conversation apart.
        CPageAddress address = __BeginGroup(
            AnyFormatString("%1%_%2%_%3%", UUIDHelper::RandomOne(), groupId, folderId), folderId, groupId, 0);
        if (!m_keywords.empty())
            address.Add("keywords", m_keywords);
        if (const std::string found = __FoundIn(groupId); !found.empty())
            address.Add("unfoldIds", found);
        if (!targets.empty())
            address.Add("target", targets.front());
        // The session is registered before the address is opened, or the page could ask for data
        // that nobody can find yet.
        provider->SetEmailGroupRenderSession(m_sessionId, m_view, groupId);
        ShowUrl(address.Get());
    }

    void ShowSingleEmail(int emailId) override {
        const auto provider = __Provider();
        const auto mail = provider ? GetContext()->AppRes()->EMailInfoManager()->GetEMail(emailId) : nullptr;
        if (!mail)
            return;
        const int groupId = mail->GetGroupId();
        // Here the folder is 0 and the mail id comes last: mail 345 of group 12 gives a random
        // part followed by _12_0_345.
        const CPageAddress address = __BeginGroup(
            AnyFormatString("%1%_%2%_0_%3%", UUIDHelper::RandomOne(), groupId, emailId), 0, groupId, emailId);
        provider->SetEmailGroupRenderSessionForSingleEmail(m_sessionId, m_view, groupId, emailId);
        ShowUrl(address.Get());
    }

    void ShowAddrList(const std::unordered_set<int>& addressIds) override {
        const auto provider = __Provider();
        if (!provider || addressIds.empty())
            return;
        // The page spans many conversations, so __BeginGroup doesn't fit; the session id and
        // address come as a pair from CorrespondentPage instead.
        const session_page_t page = CorrespondentPage(*GetContext(), addressIds);
        __Reset();
        m_toolbar.SetShown({}); // or it would act on a conversation that is out of sight
        m_sessionId = page.sessionId;
        provider->SetDialogaRenderSession(m_sessionId, m_view, addressIds);
        ShowUrl(page.address);
    }

    void SetPopForm(bool popup) override { m_popup = popup; }

    void ShowUrl(const std::wstring& url) override {
        // Noted here so that SetVisible doesn't put the default page over this one.
        m_hasPage = true;
        m_view->OpenUrl(url);
    }

    void ShowDefaultPage() override {
        // Without a session the page is left alone, and only the toolbar is cleared of what Expect
        // may have set.
        if (!m_sessionId.empty())
            __ShowDefaultPage();
        else
            m_toolbar.SetShown({}); // what was expected doesn't come
    }

    const CMailInSight& GetInSight() const override { return m_toolbar.GetShown(); }
    void Delete(bool forGood) override { m_toolbar.Delete(forGood); }

    void Expect(int folderId, int groupId) override {
        // The toolbar gets the conversation ahead of its page, so there is no session id to give
        // it yet; __BeginGroup adds that later.
        if (groupId)
            m_toolbar.SetShown({GetContext(), folderId, {groupId}});
        else
            m_toolbar.AwaitNext();
    }

    void SetFolder(int folderId) override {
        // Changes only the folder of what is shown and tells the page by script. The page isn't
        // reloaded, so a reply being typed in it stays.
        CMailInSight shown = m_toolbar.GetShown();
        shown.SetFolderId(folderId);
        m_toolbar.SetShown(shown);
        m_view->CallJS("nativeBridge.seenFrom(" + std::to_string(folderId) + ");");
    }

    void SetSelected(const CMailInSight& several) override { m_toolbar.SetSelected(several); }

    bool HasReply() const override {
        // No page under the current session id, as on the default page, counts as no reply.
        const auto page = CEMailJSPageManger::GetInstance()->Find(m_sessionId);
        return page && page->HasReply();
    }

    void AwaitReply() override {
        if (!m_sessionId.empty())
            m_lastKeys.Await();
    }

    // The default page is the reading page without a mail, so the first click finds it ready.
    void SetVisible(bool visible) override {
        m_view->SetVisible(visible);
        // Only a pane that has never had a page gets the default one; hiding and showing it later
        // keeps its content.
        if (visible && !m_hasPage)
            __ShowDefaultPage();
    }

private:
    void _OnContextChanged() override {
        // The ids in the page would mean other mails from now on, and its session holds the former account.
        if (!m_sessionId.empty()) {
            // Comes first, because __ShowDefaultPage clears the session id that is needed here.
            CEMailJSPageManger::GetInstance()->Earse(m_sessionId);
            __ShowDefaultPage();
        }
        // Record ids belong to one account; kept, they could unfold unrelated mails of the next.
        m_found.clear();
        m_toolbar.SetContext(GetContext());
        // The bridge exists only after Attach, but the account may change before that.
        if (m_bridge)
            m_bridge->SetContext(GetContext());
    }

    boost::shared_ptr<IEMailJSDataProvider> __Provider() const {
        // Null without an account or its services; the methods that show mail then return and
        // leave the pane as it is.
        const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
        return services ? services->EMailJSDataProvider() : nullptr;
    }

    // Leaves the former page's session for this one, and gives the address of its page.
    CPageAddress __BeginGroup(const std::string& sessionId, int folderId, int groupId, int mailId) {
        // Has to run before the new id is stored, since it unmaps the id in m_sessionId and clears
        // it.
        __Reset();
        m_sessionId = sessionId;
        m_toolbar.SetShown({GetContext(), folderId, {groupId}, mailId, sessionId});
        if (m_bridge) {
            m_bridge->SetDataContext(folderId, groupId);
            m_bridge->DisabledUrlFilter(false);
        }
        return CPageAddress("emailgroup")
            .Add("groupId", groupId)
            .AddSession(sessionId, *GetContext())
            .Add("folderId", folderId)
            .Add("bPopup", m_popup);
    }

    // The conversation's mails that the last search has found. All that it has found can be thousands.
    std::string __FoundIn(int groupId) const {
        const auto group =
            m_found.empty() ? nullptr : GetContext()->AppRes()->EMailGroupManager()->GetGroup(groupId);
        // If the search found 5, 8 and 9 and the conversation holds 8, 9 and 11, the result is
        // "8,9".
        std::vector<std::string> ids;
        for (const auto& mail : group ? group->GetEMailList() : email_list_t())
            if (const std::string id = std::to_string(mail->GetRecordId()); m_found.contains(id))
                ids.push_back(id);
        return boost::join(ids, ",");
    }

    void __Reset() {
        if (const auto provider = __Provider())
            provider->DelMapping(m_sessionId);
        m_sessionId.clear();
    }

    void __ShowDefaultPage() {
        // A window of its own has no default page to return to, so its mail and session stay.
        if (m_popup)
            return;
        __Reset();
        m_hasPage = true;
        m_view->ShowDefaultPage();
        m_toolbar.SetShown({});
    }

    void __OnFolderSwitch(int folderId) {
        m_keywords.clear();
        // Folder 0 stands for all folders, so going there drops the search words but leaves the
        // shown mail in place.
        if (folderId != 0)
            __ShowDefaultPage();
    }

    void __OnSearchFinish(const ss_map_list_t& result) {
        m_found = {result.idList.begin(), result.idList.end()};
        m_keywords.clear();
        if (const auto keyword = result.conditions.find("keyword"); keyword != result.conditions.end()) {
            // Commas divide the words, and two stand for the one within an amount.
            m_keywords = boost::regex_replace(keyword->second, boost::regex(R"((?<=\d),(?=\d))"), ",,");
            // "1,000 red, blue" has become "1,,000 red, blue" by now and ends as
            // "1,,000,red,blue". The order matters: done first, this step would turn "5, 6" into
            // "5,6", and the other would then take it for an amount.
            m_keywords = boost::regex_replace(m_keywords, boost::regex(",* +"), ",");
        } else if (!result.conditions.empty()) {
            // Without a keyword, the first condition's value is marked just as it is, with no
            // treatment of commas or spaces.
            m_keywords = result.conditions.begin()->second;
        }
    }

    // Shared, because the bridge, the data provider and m_lastKeys are handed the same view.
    const boost::shared_ptr<CChromeView> m_view = boost::make_shared<CChromeView>();
    boost::shared_ptr<IEMailJavascriptAction> m_bridge;
    CEMailToolbar m_toolbar;
    bool m_popup = false;
    bool m_hasPage = false;
    std::string m_sessionId; // empty while no mail is shown
    // Of the last search: what to mark, and which mails to open.
    std::string m_keywords;
    std::unordered_set<std::string> m_found;
    CLastKeys m_lastKeys;
    // Declared last and so destroyed first, before the toolbar, the view and the strings that
    // their handlers use.
    CTypedNotifyWrapper m_folderSwitch, m_searchFinish, m_quitQuestion, m_forcedQuit;
};

} // namespace

boost::shared_ptr<IEMailRenderViewAction>
CreateEMailRenderView(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailRenderView>(context);
}

} // namespace Varnu::PluginNS
