/*
 * Turns the source of a received mail into the body, plain text, summary, content ids and cloud
 * files that the caller asked for. HandleQuote creates one utility component for the length of the
 * call and reaches it through a small wrapper. The source has to be set and processed before the
 * getters are read. If the component cannot be created, the escaped source becomes the body.
 */
#include "Postwerk/email/protocol/EMailQuoteHelper.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "kernel/Extcore.h"
#include "platform/quote/EMailHtmlLib.h"

namespace Varnu::PluginNS {
namespace {

class EMailQuoteWrapper {
public:
    // The other methods use m_utility unchecked, so this test has to come first.
    explicit operator bool() const { return bool(m_utility); }

    void SetSource(int mailId, const std::string& source) {
        m_utility->SetFirstOption(1);
        m_utility->SetSecondOption(1);
        m_utility->SetMailId(std::to_string(mailId).c_str());
        m_utility->SetSource(source.data(), static_cast<int>(source.size()));
        m_utility->Process();
    }

    std::string GetBody() const { return m_utility->GetBody(); }
    std::string GetPlainText() const { return m_utility->GetPlainText(); }
    std::string GetSummary() const { return m_utility->GetSummary(); }

    void GetCIDList(std::set<std::string>& out) const {
        CMiniComPointerT<IDllList> ids;
        m_utility->GetContentIds(ids.Receive());
        DllUtils::DllListToStringSet(ids.Get(), out);
    }

    // Without a list, out keeps its former value and the result is false.
    bool GetCloudFileList(std::string& out) const {
        CMiniComPointerT<IDllStringA> files;
        m_utility->GetCloudFiles(1, files.Receive());
        if (files)
            out = files->GetCString();
        return bool(files);
    }

private:
    const CMiniComPointerT<IEMailHtmlLib> m_utility =
        ExtcoreNS::CreateComponent<IEMailHtmlLib>("com.tulvardo.email.quote");
};

} // namespace

bool EMailQuoteHelper::HandleQuote(int mailId, const std::string& source, const results_t& results) {
    // The tuple is const but its elements are references, so assigning to these names writes to
    // the caller's variables.
    const auto& [body, plain, summary, contentIds, cloudFiles] = results;
    EMailQuoteWrapper utility;
    if (!utility) {
        body = HtmlTextHelper::Escape(source); // bodies are stored for good and trusted from then on
        return true;
    }
    utility.SetSource(mailId, source);
    plain = utility.GetPlainText();
    summary = utility.GetSummary();
    utility.GetCIDList(contentIds);
    utility.GetCloudFileList(cloudFiles);
    body = utility.GetBody();
    return true;
}

} // namespace Varnu::PluginNS
