#include "Postwerk/email/page/data/Quotes.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/page/data/QuoteRemarks.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"

#include <ctime>

namespace Varnu::UI {
namespace {

using namespace PluginNS;

// So many letters may stand above a quote, but office programs write many lines.
constexpr std::size_t kShortHead = 100, kLongHead = 400;

// That this thread has worked.
double Seconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

std::string TextOf(CEMailInfo& mail) {
    const auto part = mail.GetTextPart();
    return part ? part->GetText() : "";
}

// Not always the last one is answered: a dozen may write into the list that the first one asks to fill in.
std::vector<int> EarlierMails(CEMailInfo& mail, int answered) {
    constexpr std::size_t kMost = 10;
    const auto conversation = mail.GetGroup();
    const email_list_t mails = conversation ? conversation->GetEMailList() : email_list_t();
    std::vector<int> ids;
    for (const auto& other : mails)
        if (other->GetDisplayPriority() < mail.GetDisplayPriority() &&
            (ids.size() < kMost || other == mails.back() || other->GetRecordId() == answered))
            ids.push_back(other->GetRecordId());
    return ids;
}

// Whose mail a quote begins with, by the address that most programs write above it.
std::string QuotedAddress(CEMailInfo& mail) {
    constexpr std::size_t kLongestHead = 500, kLongestLine = 200; // which announces a plain quote
    constexpr std::string_view kLetters = "abcdefghijklmnopqrstuvwxyz0123456789.+-_";
    const std::string text = TextOf(mail);
    const std::size_t quote = text.find(" data-quoted>"),
                      plain = std::min(text.find("<br>&gt;"), text.size()),
                      line = std::min(plain, kLongestLine);
    const bool isPlain = quote == text.npos;
    const std::string head =
        AsciiText::Lower(isPlain ? text.substr(plain - line, line) : text.substr(quote, kLongestHead));
    const std::size_t sign = isPlain ? head.rfind('@') : head.find('@');
    if (sign == head.npos || sign == 0)
        return "";
    const std::size_t begin = head.find_last_not_of(kLetters, sign - 1) + 1;
    return head.substr(begin, head.find_first_not_of(kLetters, sign + 1) - begin);
}

bool QuotesPerson(CEMailInfo& mail) {
    return QuotedAddress(mail) == AsciiText::Lower(GetOwnAddress(*mail.GetContext()));
}

// The last of those that it names, or null if that isn't here. A stranger may have given a later mail the
// same id. The copy of the person's own can be later than a quick answer.
boost::shared_ptr<CEMailInfo> FindAnswered(CEMailInfo& mail) {
    const auto conversation = mail.GetGroup();
    const std::string references = mail.GetHeader()->GetRefList();
    const std::string answered = references.substr(references.rfind(';') + 1);
    boost::shared_ptr<CEMailInfo> oldest;
    for (const auto& other : conversation ? conversation->GetEMailList() : email_list_t())
        if (const auto header = other->GetHeader();
            header && header->GetMessageId() == answered &&
            (other->GetDisplayPriority() < mail.GetDisplayPriority() || other->IsFromPerson()) &&
            (!oldest || other->GetDate() < oldest->GetDate()))
            oldest = other;
    return oldest;
}

// Of what the person has answered, nothing is new to them, and who has got a mail alone answers a copy with
// an id of its own.
bool AnswersMissingMail(CEMailInfo& mail) {
    const auto conversation = mail.GetGroup();
    const email_list_t mails = conversation ? conversation->GetEMailList() : email_list_t();
    return !mail.IsFromPerson() && std::ranges::none_of(mails, [](const auto& other) {
        return other->IsFromPerson() && other->GetHeader() &&
               ReplyUtils::AnswersIndividual(other->GetHeader()->GetRefList());
    });
}

bool IsStrangers(CEMailInfo& mail) {
    return !mail.IsFromPerson() && IsStranger(mail.GetContext(), mail.GetFromEMail());
}

// He may have sent his mail with the id of one that the person never got.
bool QuotesAnotherThanStranger(CEMailInfo& mail, CEMailInfo& answered) {
    const std::string quoted = IsStrangers(answered) ? QuotedAddress(mail) : "";
    return !quoted.empty() && quoted != AsciiText::Lower(answered.GetFromEMail());
}

} // namespace

CQuotes::CQuotes(IEMailInfoManager& store, const email_list_t& mails) {
    id_set_t missing;
    for (const auto& mail : mails) {
        if (AnsweredMail::BringsItsQuote(*mail) || !QuoteRemarks::MayQuote(TextOf(*mail)))
            continue;
        // The person's own mail is mostly here, but a server may have given it another id.
        const auto found = FindAnswered(*mail);
        const int answered = found ? found->GetRecordId() : 0;
        const auto& earlier = m_earlier[mail->GetRecordId()] = EarlierMails(*mail, answered);
        if (std::ranges::count(earlier, answered) > 0) // a stranger's mail may name itself
            m_answered[mail->GetRecordId()] = answered;
        const bool isAnothers = found && QuotesAnotherThanStranger(*mail, *found);
        if ((!found || isAnothers) && AnswersMissingMail(*mail))
            m_answerMissing[mail->GetRecordId()] = isAnothers || QuotesPerson(*mail) ? kLongHead : kShortHead;
        missing.insert(mail->GetRecordId());
        missing.insert(earlier.begin(), earlier.end());
    }
    const auto take = [&](const email_list_t& found) {
        for (const auto& mail : found)
            if (missing.erase(mail->GetRecordId())) {
                m_texts[mail->GetRecordId()] = TextOf(*mail);
                if (IsStrangers(*mail))
                    m_strangers.insert(mail->GetRecordId());
            }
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
    for (const auto& [id, text] : m_texts) {
        letters[id] = QuoteRemarks::Read(text);
        letters[id].isStrangers = m_strangers.contains(id);
    }
    constexpr double kPatience = 1; // in which hundreds are compared, unless they are made to take long
    const double start = Seconds();
    std::set<int> withRemarks;
    for (const auto& [id, earlier] : m_earlier) {
        if (Seconds() - start > kPatience) { // what isn't known to be a repetition is shown
            withRemarks.insert(id);
            continue;
        }
        std::vector<const QuoteRemarks::letters_t*> others;
        for (const int other : earlier)
            others.push_back(&letters[other]);
        // Others may begin alike, as one that was answered only between its lines begins with whom it quotes.
        const auto found = m_answered.find(id);
        const auto* const answered = found == m_answered.end() ? nullptr : &letters[found->second];
        if (answered && QuoteRemarks::BeginsWithOneOf(letters[id], {answered}, kShortHead))
            others = {answered};
        const auto missing = m_answerMissing.find(id);
        if (QuoteRemarks::AreIn(letters[id], others, answered) ||
            (missing != m_answerMissing.end() &&
             !QuoteRemarks::BeginsWithOneOf(letters[id], others, missing->second)))
            withRemarks.insert(id);
    }
    return withRemarks;
}

} // namespace Varnu::UI
