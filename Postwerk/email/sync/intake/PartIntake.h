#pragma once

#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/sync/intake/EMailBodyParser.h"

namespace Varnu::PluginNS {

class IEMailSyncToDbLoopAction;
class CEMailFullTextSearchDatabase;

// What must not happen unless a new mail's rows are committed: its id may go to another mail otherwise.
using follow_up_t = std::function<void(IEMailSyncToDbLoopAction&, CEMailFullTextSearchDatabase&)>;

// The text row and the attachment rows of one mail, from the structure in its record. Write loop.
class CPartIntake {
public:
    CPartIntake(EMailNS::CEMailDatabaseManager& database, const boost::shared_ptr<IEMailContentPart>& root);

    // Whether the stored mail has a text of this length and files of these names and types. What has been
    // downloaded has another length than the server told.
    bool IsLike(EMailNS::BeanPointerT<EMailNS::CEMailContentBean>& mail) const;
    // Before the mail's row is inserted: whether it has a text, and how many attachments.
    void Describe(EMailNS::CEMailContentBean& mail) const;
    // Afterwards. Contents that came with the record are handed on by the follow-ups. Gives the files' names.
    std::vector<std::string> __HandleBodyStructure(EMailNS::BeanPointerT<EMailNS::CEMailContentBean>& mail,
                                                   std::vector<follow_up_t>& followUps);
    // For the server's copy of a mail that was stored when it was sent: downloads need the server's
    // description.
    void __UpdateLocalBodyStructure(int mailId);

private:
    void StoreText(EMailNS::BeanPointerT<EMailNS::CEMailContentBean>& mail,
                   std::vector<follow_up_t>& followUps);

    EMailNS::CEMailDatabaseManager& m_database;
    CEMailBodyParser m_parser;
};

// What names a part's content in the attachment store.
std::string MakeLocalPath(int mailId, const std::string& contentId);

} // namespace Varnu::PluginNS
