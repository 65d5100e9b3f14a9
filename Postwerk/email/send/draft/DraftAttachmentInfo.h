#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu::PluginNS {

namespace EMailNS {
class DraftAttachmentBean;
}

// The column "fileType".
enum draft_file_type_t : int {
    draft_file_local,
    draft_file_stored_part, // of a stored mail; its cid is the part's key
    draft_file_cloud,
    draft_file_invitation,
    draft_file_meeting_reply,
    draft_file_meeting_update,
    draft_file_meeting_cancel,
    draft_file_plugin_image,
};

// A file, inline picture or meeting that belongs to a draft. Texts are UTF-8. One thread at a time.
class CDraftAttachmentInfo {
public:
    using bean_t = EMailNS::DraftAttachmentBean;

    static boost::shared_ptr<CDraftAttachmentInfo> CreateNew(const bean_t& bean); // over a copy
    explicit CDraftAttachmentInfo(const boost::shared_ptr<bean_t>& bean) : m_bean(bean) {}

    int GetRecordId() const;
    int GetFileType() const;
    const std::string& GetName() const;
    const std::string& GetFullPath() const;
    void SetFullPath(const std::wstring& path);
    const std::string& GetCID() const; // its key within the draft
    // Where a part of a stored mail lies in the draft's account.
    const std::string& GetPartKey() const;
    void SetPartKey(const std::string& key);
    // The record of a cloud file, the text of a meeting, the content type of a stored mail's part. Of a
    // picture inside the text, its part's key, if that isn't its cid.
    const std::string& GetContent() const;
    void SetContent(const std::string& content);
    void SetGuid(const std::string& draftId);

    bool IsAttachment() const; // and no picture inside the text
    bool IsCalendar() const;
    bool IsAwaited() const; // a cloud file that is not in the cloud yet, or could not be brought there
    bool IsEqual(const CDraftAttachmentInfo& other) const;
    bool GetRawInfo(bean_t& out) const;

    // The program doesn't call what follows.
    void SetCID(const std::string& cid);
    bool IsHandled() const; // it knows its draft

private:
    const boost::shared_ptr<bean_t> m_bean;
};

using draft_attachment_list_t = std::vector<boost::shared_ptr<CDraftAttachmentInfo>>;

} // namespace Varnu::PluginNS
