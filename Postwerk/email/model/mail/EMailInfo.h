#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/weak_ptr.hpp>

#include <cstdint>
#include <optional>
#include <string>

namespace Varnu::PluginNS {

// One stored mail, shared by all who show it. Parts, text and folder links are read when they are first asked
// for; nothing here writes. UI thread.
class CEMailInfo : public boost::enable_shared_from_this<CEMailInfo>, public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailInfo> CreateNew(const boost::shared_ptr<EMailNS::CEMailContentBean>& row);

    int GetRecordId() const;
    int GetFlags() const;
    bool IsReaded() const;
    bool IsStarred() const;
    bool HasLabels() const; // in place of folders
    int GetDate() const;    // the server's, not the header's
    int GetCreateDate() const;
    bool IsEmpty() const { return GetCreateDate() == 0; }
    std::string GetDateString(bool relative) const;
    int GetFromAddressId() const; // 0 for the account's own mail
    // Anybody can send a mail in the person's name. It comes to the inbox, or lies in a folder that others
    // can fill, and never in Sent.
    bool IsFromPerson();
    // A filter may have put any other into a folder of the person's.
    bool IsSentByPerson();
    int GetGroupId() const;
    std::uint64_t GetDisplayPriority() const;
    int GetAttachmentCount() const;
    // Flags change through the writer and come back with Reload.
    void SetReaded(bool) {}
    void MakeStarred(bool) {}

    boost::shared_ptr<CEMailHeader> GetHeader() const { return m_header; }
    std::wstring GetSubject() const; // never blank
    std::string GetFromEMail() const;
    std::vector<std::string> GetAddressList() const; // From, To and Cc
    std::string GetSummary();
    bool HasSummary();
    boost::shared_ptr<CEMailGroup> GetGroup();

    void GetAllPartList(email_part_list_t& out);        // replaces
    void GetAttachmentPartList(email_part_list_t& out); // appends
    void GetImagePartList(email_part_list_t& out);      // appends
    bool HasCalendar();
    boost::shared_ptr<CEMailMeetingPartInfo> GetCalendarPart();
    bool HasInlinePictures();
    boost::shared_ptr<CEMailAttachmentPartInfo> GetEMailPartById(const std::string& partId);
    bool IsAttachmentLoaded() const { return m_parts.has_value(); }
    void SetAttachmentList(const email_part_list_t& parts); // unless they are loaded
    void ResetParts();

    boost::shared_ptr<CEMailTextPartInfo> GetTextPart(); // null when the mail has none
    void CheckText();
    bool IsTextLoaded() const;
    void SetText(const ZQ::ORM::BeanPointerT<EMailNS::CEMailTextPartBean>& row); // unless it is loaded

    email_link_list_t GetLinkList();
    bool IsLinkLoaded() const { return m_linksLoaded; }
    // Good for GetLabelsForRender only: the links don't count as loaded.
    void SetLinkList(const email_link_list_t& links) { m_links = links; }
    void ResetLinks();
    bool HasLinkItemFor(int folderId) { return GetFirstLinkForFolder(folderId) != nullptr; }
    int GetLinkListCountForFolder(int folderId);
    boost::shared_ptr<CEMailFolderLinkInfo> GetFirstLinkForFolder(int folderId);
    void GetLabelsForRender(std::vector<std::string>& folderNames) const; // doesn't load

    void CheckForRender(); // loads parts, links and text
    void Reload();         // a mail that is gone keeps its last row
    void Reload(const boost::shared_ptr<EMailNS::CEMailContentBean>& row); // null: it is gone
    // A copy with parts, links and text, which no later change reaches.
    boost::shared_ptr<CEMailInfo> Clone();

    // The program doesn't call what follows.
    void SetAttachmentCount(int count); // in memory only
    boost::shared_ptr<CEMailAttachmentPartInfo> GetEMailPartByKey(const std::string& key);
    bool HasAttachmentPart() const; // doesn't load

private:
    explicit CEMailInfo(const boost::shared_ptr<EMailNS::CEMailContentBean>& row);

    void __SetRow(const boost::shared_ptr<EMailNS::CEMailContentBean>& row);
    const email_part_list_t& __Parts();
    const email_link_list_t& __Links();
    template <class Test>
    bool __LiesIn(const Test& isMeant);

    boost::shared_ptr<EMailNS::CEMailContentBean> m_row;
    std::optional<email_part_list_t> m_parts;
    boost::shared_ptr<CEMailHeader> m_header;
    boost::shared_ptr<CEMailTextPartInfo> m_text;
    boost::weak_ptr<CEMailGroup> m_group;
    bool m_linksLoaded = false;
    email_link_list_t m_links;
};

} // namespace Varnu::PluginNS
