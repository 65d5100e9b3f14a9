#include "Postwerk/email/page/data/Quotes.h"

#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/page/data/QuoteRemarks.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"

namespace Varnu::UI {
namespace {

using namespace PluginNS;

std::string TextOf(CEMailInfo& mail) {
    const auto part = mail.GetTextPart();
    return part ? part->GetText() : "";
}

// Not always the last one is answered: a dozen may write into the list that the first one asks to fill in.
std::vector<int> EarlierMails(CEMailInfo& mail) {
    constexpr std::size_t kMost = 10;
    const auto conversation = mail.GetGroup();
    const email_list_t mails = conversation ? conversation->GetEMailList() : email_list_t();
    std::vector<int> ids;
    for (const auto& other : mails)
        if (other->GetDisplayPriority() < mail.GetDisplayPriority() &&
            (ids.size() < kMost || other == mails.back()))
            ids.push_back(other->GetRecordId());
    return ids;
}

// The last of those that it names. Of what the person has answered, nothing is new to them, and who has got a
// mail alone answers a copy with an id of its own.
bool AnswersMissingMail(CEMailInfo& mail) {
    const auto conversation = mail.GetGroup();
    const std::string references = mail.GetHeader()->GetRefList();
    const std::string answered = references.substr(references.rfind(';') + 1);
    const email_list_t mails = conversation ? conversation->GetEMailList() : email_list_t();
    return !mail.IsFromPerson() && std::ranges::none_of(mails, [&](const auto& other) {
        const auto header = other->GetHeader();
        return header &&
               (header->GetMessageId() == answered || ReplyUtils::AnswersIndividual(header->GetRefList()));
    });
}

} // namespace

CQuotes::CQuotes(IEMailInfoManager& store, const email_list_t& mails) {
    id_set_t missing;
    for (const auto& mail : mails) {
        if (AnsweredMail::BringsItsQuote(*mail) || !QuoteRemarks::MayQuote(TextOf(*mail)))
            continue;
        const auto& earlier = m_earlier[mail->GetRecordId()] = EarlierMails(*mail);
        if (AnswersMissingMail(*mail))
            m_answerMissing.insert(mail->GetRecordId());
        missing.insert(mail->GetRecordId());
        missing.insert(earlier.begin(), earlier.end());
    }
    const auto take = [&](const email_list_t& found) {
        for (const auto& mail : found)
            if (missing.erase(mail->GetRecordId()))
                m_texts[mail->GetRecordId()] = TextOf(*mail);
    };
    take(mails); // most of a conversation's are among them
    if (!missing.empty())
        take(store.GetEMailListByIdList(missing, true));
}

std::size_t CQuotes::GetSize() const {
    std::size_t size = 0;
    for (const auto& [id, text] : m_texts)
        size += text.size();
    return size;
}

std::set<int> CQuotes::FindRemarks() const {
    std::map<int, QuoteRemarks::letters_t> letters;
    for (const auto& [id, text] : m_texts)
        letters[id] = QuoteRemarks::Read(text);
    std::set<int> found;
    for (const auto& [id, earlier] : m_earlier) {
        std::vector<const QuoteRemarks::letters_t*> others;
        for (const int other : earlier)
            others.push_back(&letters[other]);
        if (QuoteRemarks::AreIn(letters[id], others) ||
            (m_answerMissing.contains(id) && !QuoteRemarks::BeginsWithOneOf(letters[id], others)))
            found.insert(id);
    }
    return found;
}

} // namespace Varnu::UI
