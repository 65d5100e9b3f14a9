#pragma once

#include "Postwerk/email/store/EMailDatabaseManager.h"

#include <functional>

namespace Varnu::PluginNS {

// By which a mail is known again in another folder, where no server's or own id tells. Message-IDs are
// lacking, repeated and copied, and whoever wrote a mail chose its.
std::string LooksOfMail(const std::string& messageId, const std::string& subject, unsigned serverDate);

// The server's flags, with the marks that the person wants in their place.
int KeepMarks(const EMailNS::CPendingActionBean& wanted, int flags);

// The folder that stands for all to which another program may have moved a mail from this one. A colleague
// has got the same mail perhaps, and their copy is none of these.
int AnywhereFrom(EMailNS::CEMailDatabaseManager& database, int folderId);

// What a person has done to the mails of one folder and the server doesn't know yet. It wins over what the
// server still says: whatever brings UIDs or flags of the server into the store asks here first. As of now;
// for one task of the write loop.
class CPendingChanges {
public:
    CPendingChanges(EMailNS::CEMailDatabaseManager& database, int folderId);

    struct arrival_t {
        int mailId = 0;       // which of those that look like it was awaited
        bool hasWish = false; // what the person wants of it can be carried out now
    };

    // The mail was moved away or deleted, so it isn't listed here again.
    bool IsLeaving(unsigned uid) const;
    // The server's flags, with the person's marks in their place.
    int Keep(unsigned uid, int flags) const;

    // Whether mails have been moved to this folder whose UIDs aren't known.
    bool AwaitsMail() const { return m_awaitsMail; }
    // Tells that a mail of that date has come under this UID. Where only its looks tell which it is,
    // strangers may have chosen them.
    arrival_t OnArrived(const std::string& uniqueId, const std::string& looks, unsigned date, unsigned uid,
                        const std::function<bool(int mailId)>& isCopyOf);

private:
    using action_ptr = EMailNS::BeanPointerT<EMailNS::CPendingActionBean>;

    void TakeAwaitedMarks(EMailNS::CPendingActionBean& moved);

    const int m_folderId;
    std::map<unsigned, action_ptr> m_byUid;
    std::multimap<std::string, action_ptr> m_arriving; // by their mails' keys
    bool m_awaitsMail = false;
};

} // namespace Varnu::PluginNS
