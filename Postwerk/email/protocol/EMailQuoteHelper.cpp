#include "Postwerk/email/protocol/EMailQuoteHelper.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "kernel/Extcore.h"
#include "platform/quote/EMailHtmlLib.h"

namespace Varnu::PluginNS {

bool EMailQuoteHelper::HandleQuote(int mailId, const std::string& source, const results_t& results) {
    const auto& [body, plain, summary, contentIds, cloudFiles] = results;
    const auto utility = ExtcoreNS::CreateComponent<IEMailHtmlLib>("com.tulvardo.email.quote");
    if (!utility) {
        body = HtmlTextHelper::Escape(source); // bodies are stored for good and trusted from then on
        return true;
    }
    utility->SetFirstOption(1);
    utility->SetSecondOption(1);
    utility->SetMailId(std::to_string(mailId).c_str());
    utility->SetSource(source.data(), static_cast<int>(source.size()));
    utility->Process();

    plain = utility->GetPlainText();
    summary = utility->GetSummary();
    CMiniComPointerT<IDllList> ids;
    utility->GetContentIds(ids.Receive());
    DllUtils::DllListToStringSet(ids.Get(), contentIds);
    CMiniComPointerT<IDllStringA> files;
    utility->GetCloudFiles(1, files.Receive());
    if (files)
        cloudFiles = files->GetCString();
    body = utility->GetBody();
    return true;
}

} // namespace Varnu::PluginNS
