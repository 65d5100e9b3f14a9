#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/bean/BeanFwd.h"
#include "Postwerk/email/store/bean/BeanId.h"

#include <boost/enable_shared_from_this.hpp>

#include <optional>

namespace Varnu::PluginNS::EMailNS {

// The bits of a mail's flag word.
enum mail_flag_t : int { kMailRead = 1, kMailAnswered = 2, kMailStarred = 4 };

// A mail's header. The byte columns hold addresses in the form of EMailAddressMetaInfo.h.
class CEMailContentHeaderBean {
public:
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    int fromaddressId = 0; // 0: sent by the account itself
    std::vector<unsigned char> m_from;
    std::string m_messageID;
    std::string m_references; // ids joined by ";"
    std::string m_inReplyTo;
    std::vector<unsigned char> m_replyTo;
    std::string m_sender;
    std::string m_subject;
    unsigned int m_date = 0;
    std::vector<unsigned char> m_cc;
    std::vector<unsigned char> m_to;
    std::vector<unsigned char> m_bcc;
};

// One mail, in however many folders it lies.
class CEMailContentBean : public CBaseContextObject,
                          public CEMailContentHeaderBean,
                          public boost::enable_shared_from_this<CEMailContentBean> {
public:
    // What the listener needs of a mail whose rows are gone.
    struct delete_context_t {
        id_set_t senderAddressIds;
    };

    static const char* GetClassName() { return "emailContentBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return contentid; }

    // These keep m_readed and m_starred in step with the flag word. False: nothing has changed.
    void SetFlags(int flags);
    bool UpdateEMailFlag(int flags);
    bool SetReaded(bool read);
    bool SetStarred(bool starred);
    bool IsReaded() const { return m_readed != 0; }
    bool IsStarred() const { return m_starred != 0; }
    // The server's folders are labels: it has the mail once, under the same id in all of them.
    bool HasLabels() const { return IsIdOfLabelled(uniqueId); }
    static bool IsIdOfLabelled(const std::string& id) {
        return !id.empty() && id.find_first_not_of("0123456789") == id.npos;
    }
    bool IsReadChanged() const { return GetContext() && m_readedAtLoad != m_readed; }

    // From here on: write loop only.
    BeanListT<CEMailFolderLinkBean>& GetLinks();
    void CheckLinks();
    bool HasLinkTo(int folderId);
    // Without a UID: where the mail waits for one.
    BeanPointerT<CEMailFolderLinkBean> FindLink(int folderId, unsigned int uid);
    // For a link that is stored already.
    void AddLink(const BeanPointerT<CEMailFolderLinkBean>& link) { m_linkList.push_back(link); }
    // Deletes the link and corrects the sender's statistics. True when the mail lies in no folder any more.
    bool RemoveLink(BeanPointerT<CEMailFolderLinkBean> link);
    // Replaces the link by one into another folder, mostly without a UID. False when there is nothing to
    // move.
    bool MoveLocalLink(BeanPointerT<CEMailFolderLinkBean> link, int folderId, unsigned int uid = 0);
    // The same bean each time, for as long as anybody holds it.
    BeanPointerT<CEMailGroupBean> GetGroup();
    // Loads m_textPart and m_partList.
    void CheckBodyStruct();

    void OnBeanLoaded();
    void OnCreated();
    void OnBeforeUpdating();
    void OnUpdated();
    void OnDeleting();

    int contentid = 0;
    int m_flags = 0;
    unsigned int m_createDate = 0;
    std::string m_summary;
    int groupid = 0; // 0 is stored as "no conversation"
    int localid = 0;
    int m_hastext = 1;
    std::string uniqueId;
    int attach_count = 0;
    int m_readed = 0;
    int m_starred = 0;
    unsigned int serverdate = 0;
    unsigned long long display_priority = 0;

    // No columns.
    int m_readedAtLoad = 0;
    BeanListT<CEMailFolderLinkBean> m_linkList; // empty: not loaded
    BeanPointerT<CEMailTextPartBean> m_textPart;
    std::optional<BeanListT<CEMailAttachmentPartBean>> m_partList;
    boost::shared_ptr<delete_context_t> m_deleteInfo;

private:
    void __UpdateSender();

    ZQ::ORM::WeakBeanPointerT<CEMailGroupBean> m_group; // the conversation holds its mails
};

} // namespace Varnu::PluginNS::EMailNS
