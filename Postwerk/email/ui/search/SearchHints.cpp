/*
 * Turns typed text into the rows of the search pop-up. In the address book that is the text as a
 * person or a label; elsewhere it is the text as each of five mail tokens, with addresses under
 * From and Recipients. Such an address must both be found for the text by the address manager and
 * occur in recent mail.
 */
#include "Postwerk/email/ui/search/SearchHints.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/ui/search/TokenEditView.h"
#include "Postwerk/main/MainUISwitchMonitor.h"

#include <boost/algorithm/string/case_conv.hpp>

#include <algorithm>

namespace Varnu::UI {
namespace {

constexpr int kMostCandidates = 10;
constexpr int kRecentMails = 20;
// One more is picked than shown, so with four picked the alphabet decides which one drops out.
constexpr std::size_t kMostPicked = 4, kMostShown = 3;

} // namespace

std::vector<std::string> PickSuggestions(const std::vector<std::string>& recent,
                                         std::vector<std::string> candidates) {
    std::vector<std::string> picked;
    // Erasing an address from the candidates both tests it and keeps it from being picked twice.
    // If all are candidates, d, b, d, a, c, e picks d, b, a, c, which is sorted and cut to a, b,
    // c; e is not reached.
    for (const std::string& address : recent)
        if (picked.size() < kMostPicked && std::erase(candidates, address))
            picked.push_back(address);
    std::ranges::sort(picked, {}, [](const std::string& address) { return boost::to_lower_copy(address); });
    picked.resize(std::min(picked.size(), kMostShown));
    return picked;
}

std::vector<hintForm> BuildSearchHints(const boost::shared_ptr<CEMailContext>& context,
                                       const std::wstring& text) {
    std::vector<hintForm> hints;
    const auto offer = [&](const char* label, int type, const std::vector<std::string>& addresses = {}) {
        // The category row carries the typed text as its token, and the rows below it an address
        // each.
        hints.push_back({hintForm::category, LangUtils::GetMText(label), type, text});
        for (const std::string& address : addresses)
            hints.push_back({hintForm::address, LangUtils::GetMText(label), type,
                             CCodecConvertHelper::Utf8ToUnicode(address)});
    };
    if (CMainUISwitchMonitor::GetShowingType() == view_addrbook) {
        offer("Contact Person", token_person);
        offer("Contact Label", token_label);
        return hints;
    }

    // From here on the context must not be null; the address book's hints need none.
    const auto services = context->AppRes();
    std::vector<PluginNS::CEMailSmartRenderInfo> found;
    services->EMailAddressManager()->FilterEmailName(CCodecConvertHelper::UnicodeToUtf8(text), found,
                                                     kMostCandidates);
    std::vector<std::string> candidates, senders, recipients;
    for (const auto& person : found)
        candidates.push_back(person.address);
    for (const auto& mail : services->EMailInfoManager()->GetEMailLatestNInboxList(kRecentMails))
        senders.push_back(mail->GetFromEMail());
    for (const auto& mail : services->EMailInfoManager()->GetEMailLatestNSentList(kRecentMails))
        mail->GetHeader()->GetToEmailList(recipients);

    offer("Subject", token_subject);
    offer("Keyword", token_keyword);
    // The candidates go in as a copy, so an address taken for From can be offered for Recipients
    // too.
    offer("From", token_from, PickSuggestions(senders, candidates));
    offer("Recipients", token_to, PickSuggestions(recipients, candidates));
    offer("Attach", token_attachment);
    return hints;
}

} // namespace Varnu::UI
