#pragma once

#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/model/RecordIds.h"

namespace Varnu {
class CApplicationResource;
class CEMailContext;
} // namespace Varnu

namespace Varnu::PluginNS {

// The conversation's mails that lie in the folder; all of them for folder 0.
email_list_t MailsInFolder(CEMailGroup& group, int folderId);
// One query for the mails of all these conversations, where each would ask for its own.
void LoadMails(CApplicationResource& services, const email_group_list_t& groups);

// The mails that a menu or a button acts on, and the folder in which the person sees them. Before they leave
// that folder, the conversation list is told. Without a mail, or once the account has stopped, nothing
// happens. UI thread.
class CChosenMails {
public:
    // What is seen from no folder, as what a search finds, counts as seen from the one where all of it lies.
    CChosenMails(const boost::shared_ptr<CEMailContext>& context, int folderId, std::vector<int> mailIds);
    CChosenMails(const boost::shared_ptr<CEMailContext>& context, int folderId, const id_set_t& mailIds)
        : CChosenMails(context, folderId, std::vector<int>(mailIds.begin(), mailIds.end())) {}

    int GetFolderId() const { return m_folderId; }
    int GetFolderType() const;
    bool CanBeArchived() const;

    // Leaves the list's selection where it is.
    CChosenMails& Quietly();

    // Of what is seen from no folder, a stranger's mail takes none along that a friend has written and that
    // lies elsewhere, unless it was thrown away.
    void MarkRead(bool read) const;
    void Star(bool starred) const;
    // Of what is seen from no folder, a stranger's mail takes none along that others have written and that
    // lies elsewhere. The same goes for DeleteForGood.
    void MoveToTrash() const;
    // To the junk go only the mails of one writer in each conversation: the last one, or else a stranger who
    // has come in uninvited.
    void MoveToType(int folderType) const;
    void MoveTo(int folderId) const;
    // Asks first, in a later turn of the UI loop.
    void DeleteForGood() const;

private:
    template <class Action>
    void __Do(const Action& action) const;
    void __TellLeaving() const;
    void __TellMoving() const;
    CChosenMails __WithoutFiled(bool forGood) const;
    CChosenMails __ToFile() const;

    boost::shared_ptr<CEMailContext> m_context;
    int m_folderId;
    std::vector<int> m_mailIds;
    bool m_tellsList = true;
};

} // namespace Varnu::PluginNS
