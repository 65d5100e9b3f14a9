#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/calendar/store/MeetingTypes.h"
#include "kernel/DataObjects.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <unordered_set>
#include <vector>

namespace Varnu::PluginNS {

struct EMailDllFolderInfo;

namespace EMailNS {
class CEMailAttachmentPartBean;
class CEMailContentBean;
class CEMailDraftBean;
class CEMailFolderBean;
class CEMailMeetingBean;
class CEMailMeetingResponseBean;
class CEMailPureAddressBean;
class DraftAttachmentBean;
struct CEMailContentBeanID;
} // namespace EMailNS

// The writer: every change to an account's stored mail and calendar goes through it. Its operations may be
// called on any thread, copy their arguments and return at once; the work is done on the write loop, in the
// order of the calls. Each is written whole or not at all. A callback may be empty; it runs on the write loop
// after the commit, and unless it says otherwise not at all when the work failed or the writer has stopped.
class IEMailSyncToDbLoopAction : public CBaseContextObject {
public:
    using done_t = std::function<void()>;
    using result_t = std::function<void(bool)>;
    using id_list_t = std::vector<int>;
    using id_set_t = std::unordered_set<int>;
    using uid_list_t = std::vector<unsigned>;
    using text_t = boost::shared_ptr<std::string>;
    using mail_list_t = std::vector<boost::shared_ptr<EMailNS::CEMailContentBean>>;
    using part_list_t = std::vector<boost::shared_ptr<EMailNS::CEMailAttachmentPartBean>>;
    // File id, name, size, address and expiry.
    using cloud_file_t = std::tuple<std::string, std::string, std::string, std::string, std::string>;

    static boost::shared_ptr<IEMailSyncToDbLoopAction>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Opens the databases for writing, on the caller's thread. What comes before, or after Stop, is dropped.
    virtual void Init() = 0;
    virtual void Stop() = 0;

    // ---- What the server reports

    // The server has exactly these UIDs from minUid to below maxUid (0: no end): the folder's other mails in
    // that window are removed.
    virtual void
    AsyncEMailHeader(int folderId, unsigned minUid, unsigned maxUid, const uid_list_t& serverUids,
                     std::function<void(const uid_list_t& toFetch, const uid_list_t& local)> done) = 0;
    virtual void ASyncEMailFlags(int folderId, CMiniComPointerT<IDllList> flags,
                                 std::function<void(id_list_t changedMailIds)> done) = 0;
    // The server has these mails no more. It does nothing when the folder's stored UIDs are of another
    // numbering. `done` always runs.
    virtual void AsyncMailsGone(int folderId, unsigned validity, const uid_list_t& uids, result_t done) = 0;
    // All that the server has told of the folder has been handed over before.
    virtual void AsyncFolderCompared(int folderId) = 0;
    // The same, after a walk through the whole folder. `done` gets the number of mails that weren't found
    // again under a new numbering, so that what the person wanted of them can't be carried out.
    virtual void AsyncFolderWhole(int folderId, std::function<void(int unfound)> done) = 0;
    // `isWhole` is false when the database refused some of the records.
    virtual void
    AsyncEMailHeaderContent(int folderId, CMiniComPointerT<IDllList> headers,
                            std::function<void(const mail_list_t& stored, bool isWhole)> done) = 0;
    // The numbering that the folder's next UIDs belong to. When the stored ones are of another, their mails
    // go.
    virtual void AsyncFolderValidity(int folderId, unsigned validity,
                                     std::function<void(bool isRenumbered)> done) = 0;

    // ---- Mails. What a person does is noted for the server with it, and overtakes what that reports.

    // `done` does not run when the mail is gone.
    virtual void AsyncTextSaved(int mailId, const std::string& key, text_t text, text_t plainText,
                                done_t done) = 0;
    virtual void ASyncSetEMailListReaded(const std::vector<EMailNS::CEMailContentBeanID>& mailIds,
                                         bool read) = 0;
    virtual void ASyncMakeStarred(const id_list_t& mailIds, bool starred) = 0;
    // A mail goes with its last link. Here and in the next one `done` always runs, with false when nothing
    // was written.
    virtual void AsyncDeleteLinks(const id_set_t& linkIds, result_t done) = 0;
    virtual void AsyncMoveLinks(const id_set_t& linkIds, int folderId, result_t done) = 0;
    // Moves the links that the server doesn't know.
    virtual void AsyncModifyLinks(const id_set_t& linkIds, int folderId) = 0;
    virtual void ASyncDeleEMailInFolder(int folderId, unsigned firstUid, unsigned endUid) = 0;
    virtual void AsyncRepairGroup(int groupId) = 0;
    virtual void ASyncDeleteEMailContent(int mailId) = 0;

    // ---- Folders

    virtual void ASyncDeleteFolder(int folderId) = 0;
    virtual void ASyncCreateFolder(const std::string& name, const std::string& secondName) = 0;
    virtual void ASyncRenameFolder(int folderId, const std::string& rawName, const std::string& name) = 0;
    // Makes the stored folders those of the server's list.
    virtual void AsyncCheckFolder(const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& serverFolders,
                                  done_t done) = 0;
    // Only the count, the version and syncAll.
    virtual void AsyncUpdateFolder(const EMailNS::CEMailFolderBean& folder) = 0;

    // ---- Parts

    // `done` runs when the meeting is stored, or the text turned out to hold none.
    virtual void ASyncCalendarSaved(int mailId, const std::string& key, text_t ics, done_t done = {}) = 0;
    // Finds the invitations that were never read, and those whose meeting the calendar doesn't have.
    virtual void ASyncFindMissingMeetings(std::function<void(const part_list_t&)> done) = 0;
    // Finds the mails whose text is still to come, the newest last.
    virtual void ASyncFindMissingTexts(std::function<void(const id_list_t&)> done) = 0;
    // `done` always runs, on any thread, and tells whether the content is in the attachment store.
    virtual void ASyncAttachmentSaved(int mailId, const std::string& key, text_t content, result_t done) = 0;
    virtual void AsyncUpdateAttachment(const std::string& key, bool isInline) = 0;
    // The content ids that the mail's text refers to, and which of them stay files all the same.
    virtual void AsyncAttachmentInlineInfo(int mailId, const std::set<std::string>& inlineIds,
                                           const std::set<std::string>& fileIds = {}) = 0;
    virtual void ASyncAddCloudAttachment(int mailId, const cloud_file_t& file) = 0;

    // ---- Drafts. These overtake waiting mail, but not one another. `done` runs exactly once: with true
    // on the write loop after the commit, else with false on any thread, maybe within the call.

    // The draft's row and exactly these attachment rows, in this order. Their record ids are not looked at.
    virtual void AsyncSaveDraft(const EMailNS::CEMailDraftBean& draft,
                                const std::vector<EMailNS::DraftAttachmentBean>& attachments,
                                result_t done = {}) = 0;
    virtual void AsyncDeleteDraft(const std::set<std::string>& guids, result_t done = {}) = 0;
    virtual void ASyncCreateOrUpdateEMailDraft(const EMailNS::CEMailDraftBean& draft, result_t done = {}) = 0;
    virtual void AsyncSyncDraftAttachment(const id_list_t& removedIds,
                                          const std::vector<EMailNS::DraftAttachmentBean>& added,
                                          result_t done = {}) = 0;
    virtual void ASyncCreateEMailDraftAttachment(const EMailNS::DraftAttachmentBean& attachment,
                                                 result_t done = {}) = 0;

    // ---- Addresses and sender groups

    // What a person can change of it; the counters stay the writer's.
    virtual void AsyncUpdateAddress(const EMailNS::CEMailPureAddressBean& address) = 0;
    virtual void ASyncEMailAddress(const std::string& address) = 0;
    virtual void AsyncRepairAddress(int addressId) = 0;
    virtual void ASyncCreateContactGroupList(const id_set_t& groupTypes, result_t done) = 0;
    virtual void ASyncCreateAddressGroup(const std::string& title, const id_list_t& addressIds) = 0;
    virtual void ASyncChangeAddressGroup(const std::map<int, id_list_t>& addressIdsByGroup) = 0;
    void ASyncAddAddressToGroup(const std::map<int, id_list_t>& addressIdsByGroup) {
        ASyncChangeAddressGroup(addressIdsByGroup);
    }
    void ASyncUpdateAddressGroupId(const id_list_t& addressIds, int groupId) {
        ASyncChangeAddressGroup({{groupId, addressIds}});
    }
    virtual void ASyncUpdateAddressGroupName(const std::string& title, int groupId) = 0;
    virtual void ASyncDeleteAddressGroup(int groupId) = 0;

    // ---- Meetings. Alarm times and appointments overtake waiting mail. Addresses match in any case.

    virtual void ASyncCreateMeetingBean(const EMailNS::CEMailMeetingBean& meeting) = 0;
    virtual void ASyncUpdateMeetingTime(const std::set<std::string>& meetingIds, int alertTime,
                                        result_t done) = 0;
    // At the time that the person has chosen.
    virtual void ASyncSnoozeMeeting(const std::string& meetingId, int alertTime) = 0;
    virtual void ASyncUpdateMeetingFlag(const std::string& meetingId, EMailNS::meeting_flag_t flag) = 0;
    virtual void ASyncUpdateMeetingMethod(const std::string& meetingId, const std::string& method) = 0;
    virtual void ASynCreateMeetingMember(const EMailNS::CEMailMeetingResponseBean& member) = 0;
    virtual void ASyncUpdateMeetingResponse(const std::string& meetingId, const std::string& address,
                                            ical_response_type_t response) = 0;
    virtual void ASyncUpdateMeetingResponseSync(const std::string& meetingId, const std::string& address,
                                                EMailNS::response_syncflag_t flag) = 0;
    // `done` runs exactly once, on any thread.
    virtual void ASyncSaveAppointment(const std::string& ics, const EMailNS::CalendarContext& context,
                                      result_t done = {}) = 0;
    virtual void ASyncDeleteAppointment(const std::string& meetingId) = 0;
};

} // namespace Varnu::PluginNS
