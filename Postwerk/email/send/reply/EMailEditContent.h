#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>

// The pages that the editor starts with. Signatures and contents are HTML in UTF-8. UI thread.
namespace Varnu::PluginNS {

class CEMailInfo;

enum draftAction_t : int {
    draft_action_none,
    draft_action_reply,
    draft_action_reply_all,
    draft_action_forward
};

// A reply or a forward: the content, the signature, and the quoted mail.
class CEMailEditContent : public CBaseContextObject {
public:
    CEMailEditContent(const boost::shared_ptr<CEMailContext>& context,
                      const boost::shared_ptr<CEMailInfo>& mail);

    // The mail's text as it may stand in a page, or an AwaitedText.
    static std::string GetQuotableText(CEMailInfo& mail);

    void SetSignature(const std::string& html) { m_signature = html; }
    void SetContent(const std::string& html) { m_content = html; }
    void SetReplyAction(int action) { m_action = action; }
    // In place of the mail's text, if it isn't empty.
    void SetQuote(const std::string& html) { m_quote = html; }
    std::string GetResult() const;

private:
    const boost::shared_ptr<CEMailInfo> m_mail;
    std::string m_signature;
    std::string m_content;
    std::string m_quote;
    int m_action = draft_action_reply;
};

// A new mail. The signature shows only when the account uses one.
class CEMailEmptyEditContent : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    void SetSignature(const std::string& html) { m_signature = html; }
    std::string GetResult() const;

protected:
    std::string m_content;

private:
    std::string m_signature;
};

// A new mail that starts with a text.
class CEMailPlanTxtEditContent : public CEMailEmptyEditContent {
public:
    using CEMailEmptyEditContent::CEMailEmptyEditContent;

    void SetContent(const std::string& html) { m_content = html; }
};

// A stored draft.
class CEMailDraftTplContent : public CBaseContextObject {
public:
    CEMailDraftTplContent(const boost::shared_ptr<CEMailContext>& context,
                          const boost::shared_ptr<std::string>& body)
        : CBaseContextObject(context)
        , m_body(body) {}

    void GetResult(std::string& out) const;

private:
    const boost::shared_ptr<std::string> m_body;
};

} // namespace Varnu::PluginNS
