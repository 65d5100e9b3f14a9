#pragma once

#include "Postwerk/email/sync/writer/WriteTask.h"

namespace Varnu::PluginNS {

class IEMailContent;

// One command for the mails of one folder, which it names by their UIDs.
struct server_command_t {
    enum Kind { None, Read, Star, Move, Delete, Label };

    Kind kind = None;
    bool isOn = false; // the mark
    int folderId = 0;
    int targetId = 0;
    std::string folder;
    std::string target;
    std::vector<int> actionIds;
    std::vector<unsigned> uids;
    bool hasWaited = false; // longer than it takes to restore a server from a backup
    int sureMails = 0;      // which come to the target also when the folder is deleted

    bool IsLike(const server_command_t& other) const; // but for the mails
};

// Changes stored mails as a person asks, and notes with them what the server has to be told. A note stays
// until the server has answered. Within a transaction of the write loop.
class CActionJournal {
public:
    static constexpr const char* kMovedId = "moved."; // begins the id of a mail that has no place yet

    using mail_ptr = EMailNS::BeanPointerT<EMailNS::CEMailContentBean>;
    using link_ptr = EMailNS::BeanPointerT<EMailNS::CEMailFolderLinkBean>;
    using new_uids_t = std::map<unsigned, unsigned>; // by the old ones
    using mail_records = std::vector<boost::shared_ptr<IEMailContent>>;

    explicit CActionJournal(write_task_t& task) : m_task(task), m_database(task.Database()) {}

    // These do nothing for a mail that is as wanted. A mark is set on all copies.
    void Mark(int mailId, EMailNS::mail_flag_t mark, bool isOn);
    void Move(int linkId, int toFolderId);
    void Delete(int linkId);
    bool IsOnServer(int linkId) const; // in that folder

    // What the server is to be asked next, for so many mails at most, behind that note and then from the
    // beginning. It stays in the journal. Of more mails than that, each sample takes others.
    server_command_t GetNext(int mostMails, int afterId, int sample = 0);
    // Whether one of these that the server has under the command's UIDs isn't the mail that was meant.
    bool HasOther(const server_command_t& command, const mail_records& mails) const;
    // One of its folders has been deleted, and all its mails go from or to another.
    bool GoesOnElsewhere(const server_command_t& command);
    // Before a mark is done with: these mails had left the folder, and get it where they lie now.
    void FollowMarked(const server_command_t& command, const std::vector<unsigned>& goneUids);
    // Where the server tells no new UIDs, a synchronisation brings them.
    void OnDone(const server_command_t& command, const new_uids_t& newUids);
    // Undoes it, as far as it is known here. Mails that aren't come back with the folder's synchronisation.
    void OnRefused(const server_command_t& command);

    // The mails have got new UIDs. What waits is done with those that are surely the same, once they have
    // come anew.
    void OnRenumbered(int folderId);
    // All mails have come anew. Gives the number of those for which something still waits.
    int ForgetUnfound(int folderId);
    // All folders are another server's from now on. Nothing can be done with their mails until each was
    // compared; what waits is done with those that are found to be the same.
    void OnOtherServer();
    // The folder has been compared with the server's, and nothing new is in it.
    void ForgetLost(int folderId);
    // Mails that were on their way to the folder come back; those in it are gone. It still exists.
    void OnFolderGone(int folderId);

private:
    using Action = EMailNS::CPendingActionBean;
    using link_list = EMailNS::BeanListT<EMailNS::CEMailFolderLinkBean>;

    static constexpr int kPatience = 60;                  // seconds, for a mail that the server has moved
    static constexpr int kPatienceForSent = 24 * 60 * 60; // its copy is still to come
    static constexpr int kPatienceForMarked = 7 * kPatienceForSent;

    bool IsBin(int folderId);
    int KindOf(int folderId);
    bool HoldsAll(int folderId);
    bool IsPersonsOwn(int folderId); // neither made by the server's rules nor for mail of one kind

    // What is noted for this copy of the mail, or an empty note.
    Action NoteFor(EMailNS::CEMailContentBean& mail, const EMailNS::CEMailFolderLinkBean& link);
    void PlaceIn(mail_ptr& mail, link_ptr link, int folderId, unsigned uid);
    void OnMoved(Action& action, unsigned newUid);
    unsigned FindUid(const Action& action);
    void BringBack(mail_ptr& mail, const Action& action);
    void CountUnread(const mail_ptr& mail, int folderId); // in the folder, and of the sender
    void LookAgain(const Action& action);

    // In LabelNotes.cpp.
    link_list GetMeantLinks(int linkId, int toFolderId);
    bool IsLeavingFrom(int folderId, const EMailNS::CEMailContentBean& mail); // with its other labels
    void KeepOtherLabels(mail_ptr& mail);
    void LeadTheOthers(Action& first);
    void PutOtherLabelsBack(mail_ptr& mail, int folderId);
    void LeaveForGood(Action& action, bool hasLabels);
    bool GoesFromElsewhere(Action& action);
    void AddLabel(mail_ptr& mail, int labelId, int placeId, unsigned uid = 0); // there, once it has come
    void LabelWhereItLies(const Action& mail);
    void OnLabelled(Action& label, unsigned newUid);
    void EndLabel(const Action& label, unsigned uid = 0);
    void EndLabelsFrom(int folderId, bool isGone);

    // In ChangedFolders.cpp, as what is told of a folder above.
    void Forget(const Action& action);
    void ForgetAllIn(int folderId);
    void AwaitAnew(Action& action);

    // In MarksElsewhere.cpp, as FollowMarked.
    bool IsMarkedElsewhere(const Action& marked, int Action::*mark);
    void MarkElsewhere(const Action& marked, int Action::*mark);

    write_task_t& m_task;
    EMailNS::CEMailDatabaseManager& m_database;
};

} // namespace Varnu::PluginNS
