#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

#include <set>

namespace Varnu::PluginNS {

// How the send loop sends a stored draft individually: one copy to each recipient in To who has not got one
// yet. UI thread.
class IBatchEMailSendOpViewAction {
public:
    static boost::shared_ptr<IBatchEMailSendOpViewAction>
    CreateNew(const boost::shared_ptr<CEMailContext>& context);
    // Stands in the text for the name of each recipient.
    static std::string GetTplTagList() { return "%To.Name%"; }
    // The same in the editor.
    static std::string GetGreetingPicture();
    // The same in the copy that the Sent folder gets, and a text made of that copy with the picture again.
    static std::string GetTextForAll();
    static std::string GreetAgain(const std::string& text);
    // Who has got their copy of the draft, in small letters.
    static std::set<std::string> ListServed(const draft_ptr& draft);

    virtual ~IBatchEMailSendOpViewAction() = default;
    virtual void Attach(const draft_ptr& draft) = 0;
    // False when To names nobody: the draft stays in the outbox, and the person has been told.
    virtual bool DoWhenGotHtml() = 0;
};

} // namespace Varnu::PluginNS
