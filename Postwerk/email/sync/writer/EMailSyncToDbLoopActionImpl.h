/*
 * Declares the writer through which the rest of the program changes stored mails, folders, drafts,
 * correspondents and meetings. The operations shown only post work and return; the change happens
 * later in the write loop, so a caller that needs the result must wait for the callback. Private
 * helpers differ in who makes the transaction and who hears of the outcome. The state is small: a
 * stop flag, and a list of new addresses shared with the task that stores them.
 */
#pragma once

#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/writer/WriteTask.h"

#include <atomic>
#include <mutex>

namespace Varnu::PluginNS {

class CActionJournal;

namespace EMailNS {
class CCalendarDatabaseManager;
}

// The operations lie in the files beside this one, a file for each kind of row.
class EMailSyncToDbLoopActionImpl : public IEMailSyncToDbLoopAction {
public:
    using IEMailSyncToDbLoopAction::IEMailSyncToDbLoopAction;

    // Must be called before any operation, as the writer starts out stopped. It may throw, and
    // then the writer goes on refusing work; only a failure of the calendar is tolerated.
    void Init() override;
    // From here on new operations are dropped without a word to their callbacks' owners by the
    // posting helper. Init lets the writer take work again.
    void Stop() override;

    void
    AsyncEMailHeader(int folderId, unsigned minUid, unsigned maxUid, const uid_list_t& serverUids,
                     std::function<void(const uid_list_t& toFetch, const uid_list_t& local)> done) override;
    void ASyncEMailFlags(int folderId, CMiniComPointerT<IDllList> flags,
                         std::function<void(id_list_t changedMailIds)> done) override;
    void AsyncMailsGone(int folderId, unsigned validity, const uid_list_t& uids, result_t done) override;
    void AsyncFolderCompared(int folderId) override;
    void AsyncFolderWhole(int folderId, std::function<void(int unfound)> done) override;
    void AsyncEMailHeaderContent(int folderId, CMiniComPointerT<IDllList> headers,
                                 std::function<void(const mail_list_t& stored, bool isWhole)> done) override;
    void AsyncFolderValidity(int folderId, unsigned validity,
                             std::function<void(bool isRenumbered)> done) override;

    void AsyncTextSaved(int mailId, const std::string& key, text_t text, text_t plainText,
                        done_t done) override;
    void ASyncSetEMailListReaded(const std::vector<EMailNS::CEMailContentBeanID>& mailIds,
                                 bool read) override;
    void ASyncMakeStarred(const id_list_t& mailIds, bool starred) override;
    void AsyncDeleteLinks(const id_set_t& linkIds, result_t done) override;
    void AsyncMoveLinks(const id_set_t& linkIds, int folderId, result_t done) override;
    void AsyncModifyLinks(const id_set_t& linkIds, int folderId) override;
    void ASyncDeleEMailInFolder(int folderId, unsigned firstUid, unsigned endUid) override;
    void AsyncRepairGroup(int groupId) override;
    void ASyncDeleteEMailContent(int mailId) override;

    void ASyncDeleteFolder(int folderId) override;
    void ASyncCreateFolder(const std::string& name, const std::string& secondName) override;
    void ASyncRenameFolder(int folderId, const std::string& rawName, const std::string& name) override;
    void AsyncCheckFolder(const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& serverFolders,
                          done_t done) override;
    void AsyncUpdateFolder(const EMailNS::CEMailFolderBean& folder) override;

    // Default arguments depend on the class a call is made through. The follow-ups of a new mail
    // call the interface and leave out done, so the defaults there matter.
    void ASyncCalendarSaved(int mailId, const std::string& key, text_t ics, done_t done) override;
    void ASyncFindMissingMeetings(std::function<void(const part_list_t&)> done) override;
    void ASyncFindMissingTexts(std::function<void(const id_list_t&)> done) override;
    // The follow-ups pass an empty done, so it has to be allowed.
    void ASyncAttachmentSaved(int mailId, const std::string& key, text_t content, result_t done) override;
    void AsyncUpdateAttachment(const std::string& key, bool isInline) override;
    // A new mail's follow-up passes the content ids found in its text and leaves out fileIds.
    void AsyncAttachmentInlineInfo(int mailId, const std::set<std::string>& inlineIds,
                                   const std::set<std::string>& fileIds) override;
    // Takes one file a call; a new mail with three cloud files leads to three calls.
    void ASyncAddCloudAttachment(int mailId, const cloud_file_t& file) override;

    // The attachments are the complete list, not an addition: stored ones that differ are
    // replaced, and an empty list removes them all.
    void AsyncSaveDraft(const EMailNS::CEMailDraftBean& draft,
                        const std::vector<EMailNS::DraftAttachmentBean>& attachments, result_t done) override;
    void AsyncDeleteDraft(const std::set<std::string>& guids, result_t done) override;
    // Writes the draft's own row and leaves its attachments alone.
    void ASyncCreateOrUpdateEMailDraft(const EMailNS::CEMailDraftBean& draft, result_t done) override;
    // Changes the attachments without touching the draft's row. Use it when the caller knows the
    // difference, and AsyncSaveDraft when it has the whole list.
    void AsyncSyncDraftAttachment(const id_list_t& removedIds,
                                  const std::vector<EMailNS::DraftAttachmentBean>& added,
                                  result_t done) override;
    void ASyncCreateEMailDraftAttachment(const EMailNS::DraftAttachmentBean& attachment,
                                         result_t done) override;

    // Overwrites the name, nickname, hidden mark, group, user id and latest tick, so the bean must
    // carry current values for all six and not just for the one that changed.
    void AsyncUpdateAddress(const EMailNS::CEMailPureAddressBean& address) override;
    // Makes sure that the address has a row and leaves an existing one as it is.
    void ASyncEMailAddress(const std::string& address) override;
    // Works out the latest mail and its date anew from the stored mails, for when the values kept
    // with the correspondent may no longer hold.
    void AsyncRepairAddress(int addressId) override;
    // Creates untitled groups without looking for existing ones of the type, so a second call adds
    // further groups. Done is called after the commit.
    void ASyncCreateContactGroupList(const id_set_t& groupTypes, result_t done) override;
    void ASyncCreateAddressGroup(const std::string& title, const id_list_t& addressIds) override;
    // The groups are taken in ascending order of id and the last one wins: address 7 listed under
    // groups 2 and 5 ends in 5.
    void ASyncChangeAddressGroup(const std::map<int, id_list_t>& addressIdsByGroup) override;
    void ASyncUpdateAddressGroupName(const std::string& title, int groupId) override;
    void ASyncDeleteAddressGroup(int groupId) override;

    void ASyncCreateMeetingBean(const EMailNS::CEMailMeetingBean& meeting) override;
    void ASyncUpdateMeetingTime(const std::set<std::string>& meetingIds, int alertTime,
                                result_t done) override;
    void ASyncSnoozeMeeting(const std::string& meetingId, int alertTime) override;
    void ASyncUpdateMeetingFlag(const std::string& meetingId, EMailNS::meeting_flag_t flag) override;
    void ASyncUpdateMeetingMethod(const std::string& meetingId, const std::string& method) override;
    void ASynCreateMeetingMember(const EMailNS::CEMailMeetingResponseBean& member) override;
    void ASyncUpdateMeetingResponse(const std::string& meetingId, const std::string& address,
                                    ical_response_type_t response) override;
    void ASyncUpdateMeetingResponseSync(const std::string& meetingId, const std::string& address,
                                        EMailNS::response_syncflag_t flag) override;
    void ASyncSaveAppointment(const std::string& ics, const EMailNS::CalendarContext& context,
                              result_t done) override;
    void ASyncDeleteAppointment(const std::string& meetingId) override;

private:
    // Kept apart from the writer so that a queued task can own it jointly. The mutex must be held
    // for every access to waiting.
    struct new_addresses_t {
        std::mutex mutex;
        std::vector<std::string> waiting;
    };

    using work_t = std::function<void(write_task_t&)>;
    // Drafts and the calendar use the urgent priority; work posted without a priority is ordinary.
    static constexpr int kOrdinary = 0, kUrgent = EMailNS::CEMailWriteDatabaseLoop::kUrgent;

    // The work makes its transactions itself.
    void __SafePostEx(int priority, work_t work);
    // These make one around it.
    void __SafePost(work_t work, int priority = kOrdinary);
    // Done hears true only after the commit, and false when the work or the commit throws. The
    // work must not commit by itself, as the transaction is already around it.
    void __PostWithResult(work_t work, result_t done, int priority);
    void __DoForPerson(std::function<void(CActionJournal&)> work, result_t done = {});
    // All with one priority: an answer to a reminder may follow on the note that it was shown.
    void __PostToCalendar(std::function<void(EMailNS::CCalendarDatabaseManager&)> work, result_t done = {});

    // True until Init has finished. Atomic, because posting reads it without a lock.
    std::atomic<bool> m_isStopped = true;
    // The pointer never changes, so it can be read without the mutex; only the list behind it
    // needs the lock.
    const std::shared_ptr<new_addresses_t> m_newAddresses = std::make_shared<new_addresses_t>();
};

} // namespace Varnu::PluginNS
