#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

namespace Varnu::PluginNS {

// The parts of stored mails that go with a draft to another account: the pictures of a quoted text, and
// forwarded files. There they get keys that no mail's part has, or they would take the place of one.
//
// The text goes on naming the pictures as it did where the window was opened, and the page gets them from
// there. So undoing brings back the right ones, too. UI thread.
class CCarriedParts {
public:
    CCarriedParts(const boost::shared_ptr<CEMailContext>& home, const CEMailDraftItemInfo& draft);

    const boost::shared_ptr<CEMailContext>& GetHome() const { return m_home; }
    // What the home's keys begin with, in front of those in the text.
    const std::string& GetPrefix() const { return m_prefix; }

    // Sees to it that the account has them. The files lie in the one that the draft is leaving, if any.
    void Bring(const draft_attachment_list_t& parts, const boost::shared_ptr<CEMailContext>& former,
               const boost::shared_ptr<CEMailContext>& account) const;

private:
    const boost::shared_ptr<CEMailContext> m_home;
    const std::string m_prefix, m_newPrefix;
};

} // namespace Varnu::PluginNS
