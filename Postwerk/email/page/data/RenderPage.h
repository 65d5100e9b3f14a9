#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/weak_ptr.hpp>

#include <set>

struct DbChangeInfoAndFolderChange_t;

namespace json11 {
class Json;
}

namespace Varnu::UI {

class CChromeView;

// The session of a page that shows mails. It knows which ones the page has, and tells the page's nativeBridge
// what becomes of them. UI thread.
class CBaseRenderPage : public CBaseContextObject {
public:
    using id_set_t = PluginNS::id_set_t;
    using id_list_t = std::vector<int>;

    CBaseRenderPage(const boost::shared_ptr<CEMailContext>& context,
                    const boost::weak_ptr<CChromeView>& view);

    bool HasView() const { return !m_view.expired(); }
    // The page has been loaded once more, and shows nothing yet.
    void BeginAnew();
    // The mails that come with twenty more, newest first.
    id_list_t NextPage();
    bool HasMore() const { return m_hasMore; }
    // 0 unless it shows one mail of a conversation alone.
    virtual int GetOnlyMail() const { return 0; }
    // These mails have come into sight. Who works in another window, or has left the desk, reads them when he
    // is back.
    void MarkAsRead(const id_set_t& mailIds);
    // Those that have come since the page was opened and are yet to be seen there, as further down. No
    // command means them.
    id_set_t GetUnseen() const;
    // The person types this reply into the page now.
    void SetReply(const std::string& key) { m_replyKey = key; }
    // Whether it is half-written.
    bool HasReply() const;
    // What was typed into another page, or has left one: {"draftKey", "body"...}.
    void TellOfReply(const std::string& function, const json11::Json& reply) const;

protected:
    struct list_change_t {
        id_list_t added, removed;
    };

    // Brings the shown mails up to date for the pages that were asked for.
    virtual list_change_t HandleEmailList(const id_set_t& changed) = 0;
    // These mails have entered or left a folder.
    virtual void NotifyEmailListChange(const id_set_t&) {}

    int _Limit() const { return m_pageCount * 20; }
    list_change_t _Show(const id_list_t& mailIds); // in place of those that are shown
    void _PushListChange(const list_change_t& change);
    void _Push(const std::string& call) const;

    std::set<int> m_shown;
    id_set_t m_notChosen; // mails that no command means, though they were read
    bool m_hasMore = true;
    std::vector<CTypedNotifyWrapper> m_connections;

private:
    void MarkSeenAsRead();
    id_list_t InRendering(const id_set_t& mailIds) const;
    void NotifyEmailChange(const id_set_t& mailIds) const;
    void NotifyAttachChange(int mailId, const std::string& partId) const;

    const boost::weak_ptr<CChromeView> m_view;
    std::set<int> m_everShown;
    PluginNS::email_list_t m_kept; // the store tells what becomes of mails that somebody holds
    int m_pageCount = 0;
    id_set_t m_seen; // and not yet marked as read
    id_set_t m_onceRead;
    id_set_t m_unreadAgain; // as the person has marked them, when the page was loaded once more
    id_set_t m_newcomers;
    CDelayPostProxy m_lookAgain;
    std::string m_replyKey;
};

// A conversation.
class CEmailGroupRenderPage : public CBaseRenderPage {
public:
    CEmailGroupRenderPage(const boost::shared_ptr<CEMailContext>& context,
                          const boost::weak_ptr<CChromeView>& view, int groupId);

private:
    list_change_t HandleEmailList(const id_set_t&) override;
    void __OnEMailGroupDbChange(const DbChangeInfoAndFolderChange_t& change);
    void __OnJoined(PluginNS::CEMailGroup& group);

    const int m_groupId;
    int m_presentId; // another one once a later mail has joined the two
};

class CSingleEmailRenderPage : public CBaseRenderPage {
public:
    CSingleEmailRenderPage(const boost::shared_ptr<CEMailContext>& context,
                           const boost::weak_ptr<CChromeView>& view, int mailId);

    int GetOnlyMail() const override { return m_mailId; }

private:
    list_change_t HandleEmailList(const id_set_t&) override;

    const int m_mailId;
};

// The mails exchanged with some addresses.
class CDialogaRenderPage : public CBaseRenderPage {
public:
    CDialogaRenderPage(const boost::shared_ptr<CEMailContext>& context,
                       const boost::weak_ptr<CChromeView>& view, const id_set_t& addressIds)
        : CBaseRenderPage(context, view)
        , m_addressIds(addressIds) {}

private:
    list_change_t HandleEmailList(const id_set_t& changed) override;
    void NotifyEmailListChange(const id_set_t& mailIds) override;

    const id_set_t m_addressIds;
    std::uint64_t m_oldestPriority = 0; // of the last query's mails
};

} // namespace Varnu::UI
