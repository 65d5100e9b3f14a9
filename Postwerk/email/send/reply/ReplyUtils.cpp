/*
 * Puts together what answers and compose windows share: sender and signature, the reference list,
 * the names of recipients, and pieces of HTML. The reference list ties several functions together.
 * ListReferences filters what the answered mail carried, MarkAsIndividual puts a mark before such
 * a list, AnswersIndividual looks for that mark, and GreetAll needs both of the outer steps to
 * decide whether a greeting has to change. No state is kept here: the functions work on the mail,
 * draft or text they are given and reach account, settings and store through its context.
 */
#include "Postwerk/email/send/reply/ReplyUtils.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/IndividualMark.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "platform/mailwire/Sender.h"

#include <boost/algorithm/string.hpp>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <set>

namespace Varnu::PluginNS::ReplyUtils {
std::string GetSender(CEMailContext& context) {
    const auto account = context.EMailAccountManager();
    if (!account)
        return {};
    const std::string name = account->GetNickName();
    return name.empty() ? account->GetAccount() : name + " <" + account->GetAccount() + ">";
}

std::string GetSignature(CEMailContext& context) {
    const auto settings = context.EMailSettingManager();
    return settings->IsEnabledSignature() ? settings->GetEMailSignature() : "";
}

// A stranger's mail may name a friend's, whose conversation would take the answer for its own.
static bool LeadsElsewhere(const std::string& id, CEMailInfo& answered) {
    // Only an id that the store knows, and whose mail is in another group, leads elsewhere. An
    // unknown id, or a mail without context or store, gives false, and the reference stays in the
    // list.
    const auto services = answered.GetContext() ? answered.GetContext()->AppRes() : nullptr;
    const auto store = services ? services->EMailDatabaseManager() : nullptr;
    const auto known = store ? store->GetEMailByRefId(id) : EMailNS::BeanPointerT<EMailNS::CEMailRefIdBean>();
    return known.IsValid() && known->groupid != answered.GetGroupId();
}

// A stranger's may hold the sign between them, and a friend's before it, whose conversation would get the
// answer. Nor is it a mark, without which the answer would pass for a mail that the person has begun.
static std::string GetAnsweredReference(CEMailInfo& answered) {
    // The list is split at ";", so an id such as "a;b" would come back as two; it goes in as
    // "a,b".
    const std::string id = boost::replace_all_copy(answered.GetHeader()->GetMessageId(), ";", ",");
    // A mark counts only at the start of an id, so one character before it is enough to disarm it.
    return id.starts_with(kIndividualMark) ? "_" + id : id;
}

std::string ListReferences(CEMailInfo& answered) {
    const auto header = answered.GetHeader();
    const std::string answeredId = GetAnsweredReference(answered);
    // An earlier mail's mark says nothing of this one, and a stranger's would part those who shall read the
    // answer together. Nobody in Cc may be left out because of a false one.
    const bool canBeMarked = answered.IsFromPerson() && header->GetCcList().empty();
    // A mark is believed only when it names the answered mail itself, as MarkAsIndividual writes
    // it: the mark and then that mail's own id.
    const auto isFalseMark = [&](const std::string& id) {
        return id.starts_with(kIndividualMark) &&
               (!canBeMarked || id != kIndividualMark + header->GetMessageId());
    };
    std::vector<std::string> ids;
    boost::split(ids, header->GetRefList(), boost::is_any_of(";"));
    // Both count as listed from the start. So empty pieces drop out, such as the one that
    // splitting an empty list gives, and the answered id loses any earlier place. "a;b;a" in a
    // mail with the id b becomes "a;b", provided that a doesn't lead elsewhere.
    std::set<std::string> listed{"", answeredId};
    // The test has a side effect: insert notes an id when it is first met, so that later ones are
    // duplicates. The store is asked last, only for ids that passed the cheaper tests.
    std::erase_if(ids, [&](const std::string& id) {
        return !listed.insert(id).second || isFalseMark(id) || LeadsElsewhere(id, answered);
    });
    if (!answeredId.empty())
        ids.push_back(answeredId);
    return boost::join(ids, ";");
}

std::string MarkAsIndividual(const std::string& references, const std::string& draftId) {
    // An id with "@" is complete and taken as it is. Draft 7 without references gives the mark,
    // "7@", the host, and then ";7".
    const bool isWhole = draftId.find('@') != draftId.npos;
    return kIndividualMark + draftId + (isWhole ? ";" : std::string("@") + kMailIdHost + ";") +
           (references.empty() ? draftId : references);
}

// The ";" in front lets a mark in first place be found like one further on, while a mark inside an
// id, as after the "_" of GetAnsweredReference, isn't matched.
bool AnswersIndividual(const std::string& references) {
    return (";" + references).find(";" + kIndividualMark) != references.npos;
}

// Where the first line greets somebody by this name: "Ben, ...", "Hello Ben, ..." or "Good morning Ben".
static std::size_t FindGreeting(std::string_view line, std::string_view name) {
    constexpr int kMostSpaces = 2; // before the name; more would tell of that person
    const std::size_t start = line.find(name);
    if (name.empty() || start == line.npos)
        return line.npos;
    const std::string_view rest = line.substr(start + name.size());
    const auto isLetter = [](unsigned char c) { return std::isalnum(c) != 0; };
    const auto ends = {",", ":", "!", "，", "：", "！"};
    const bool isGreeting =
        start == 0
            ? rest.empty() || !isLetter(rest.front())
            : !isLetter(line[start - 1]) && std::ranges::count(line.substr(0, start), ' ') <= kMostSpaces &&
                  (rest.empty() ||
                   std::ranges::any_of(ends, [&](const char* end) { return rest.starts_with(end); }));
    return isGreeting ? start : line.npos;
}

std::string GreetAll(CEMailInfo& mail, std::string html) {
    const auto header = mail.GetHeader();
    // This asks the list that an answer would carry, because false marks have been taken out of
    // it; the mail's raw references could claim anything.
    if (!header || !AnswersIndividual(ListReferences(mail)))
        return html;
    std::size_t start = 0;
    // Skips the tags in front: for "<div><b>Ben" it stops at 8. A tag that is never closed moves
    // the start to the end of the text, which leaves an empty line.
    while (start < html.size() && html[start] == '<')
        start = std::min(html.find('>', start), html.size() - 1) + 1;
    const std::string line = html.substr(start, html.find('<', start) - start);
    if (IBatchEMailSendOpViewAction::GreetAgain(line) != line) // it greets all already
        return html;
    std::size_t place = 0, length = 0;
    for (const auto& recipient : header->GetToAddressList()) {
        const std::string& title = recipient->GetDisplayName();
        // The line is HTML, so the name must be escaped to match it. Where an address stands for
        // the name, only the part before "@" is looked for.
        const std::string name = HtmlTextHelper::Escape(title.substr(0, title.find('@')));
        // The longest name wins. With recipients "Ann" and "Ann Lee", both fit "Ann Lee, ...", and
        // replacing the shorter would leave "Lee" behind.
        if (const std::size_t found = FindGreeting(line, name); found != line.npos && name.size() > length) {
            place = start + found;
            length = name.size();
        }
    }
    return length == 0 ? html : html.replace(place, length, IBatchEMailSendOpViewAction::GetTextForAll());
}

// Few words, each with a capital letter where its alphabet has them, say hardly more than what somebody is
// called.
static bool IsPlainName(const std::string& name) {
    constexpr std::size_t kMostWords = 3, kMostLetters = 30, kMostEastAsian = 5; // which are words themselves
    static constexpr std::wstring_view kSigns = L" .,-'\u2019";
    const std::wstring letters = Wide(name);
    const auto isInName = [](wchar_t c) {
        // Digits and other signs disqualify a name: "Anna Smith" passes, "Pay Now 5" and "Pay now"
        // don't. Marks are allowed because an accent can be a character of its own.
        return (U_MASK(u_charType(c)) & (U_GC_L_MASK | U_GC_M_MASK)) || kSigns.find(c) != kSigns.npos;
    };
    const bool isEastAsian = std::ranges::any_of(letters, [](wchar_t c) { return c >= 0x2E80; });
    const auto words = WordsOf(name);
    return !words.empty() && words.size() <= kMostWords &&
           letters.size() <= (isEastAsian ? kMostEastAsian : kMostLetters) &&
           std::ranges::all_of(letters, isInName) &&
           std::ranges::none_of(words, [](const auto& word) { return u_islower(Wide(word).front()); });
}

void DropNamesOutOfSight(const boost::shared_ptr<CEMailContext>& context, CDraftAddressMetaInfoList& list) {
    constexpr std::size_t kInSight = 200, kAround = 4; // letters, and what a recipient takes beside them
    std::size_t taken = 0;
    for (const auto& entry : list.GetList()) {
        // An entry counts before it is judged. With names of 46 letters, the fourth ends at
        // exactly 200 and keeps its name, while the fifth reaches 250 and must be plain or the
        // person's own name for that address.
        taken += Wide(entry->GetDisplayName()).size() + kAround;
        if (taken > kInSight && !IsPlainName(entry->GetTitle()) &&
            !IsOwnName(context, entry->GetTitle(), entry->GetEMail()))
            entry->ShowAddress();
    }
}

void NameFriends(CEMailDraftItemInfo& answer) {
    const auto to = answer.GetTo(), cc = answer.GetCc(), bcc = answer.GetBcc();
    for (const auto& list : {to, cc, bcc})
        for (const auto& entry : list->GetList())
            if (IsPlainName(entry->GetTitle()) &&
                IsOwnName(answer.GetContext(), entry->GetTitle(), entry->GetEMail()))
                entry->ShowAddress(false);
    answer.SetTo(to);
    answer.SetCc(cc);
    answer.SetBcc(bcc);
}

std::string TakePictures(const std::string& signature, draft_attachment_list_t& pictures) {
    static constexpr std::string_view kStart = "src=\"file://";
    std::string text;
    std::size_t end = 0;
    for (auto start = signature.find(kStart); start != signature.npos; start = signature.find(kStart, end)) {
        const auto begin = start + kStart.size();
        const auto quote = std::min(signature.find('"', begin), signature.size());
        EMailNS::DraftAttachmentBean picture;
        // The HTML escape is the outer layer and comes off before the percent signs are decoded.
        picture.fullPath = CWebURLEncoder::Decode(
            boost::replace_all_copy(signature.substr(begin, quote - begin), "&amp;", "&"));
        picture.filename = picture.fullPath.substr(picture.fullPath.rfind('/') + 1);
        picture.cid = UUIDHelper::RandomOne();
        picture.bAttachment = 0;
        const std::wstring path = CCodecConvertHelper::Utf8ToUnicode(picture.fullPath);
        // Words that were copied from a stranger's mail can read like a picture of any file.
        const bool exists = CKeptFiles::IsKept(path) && FileActionUtils::IsExists(path);
        // A picture that isn't taken leaves an empty src, so the path itself doesn't go out with
        // the mail. The closing quote comes with the next piece of text, since copying resumes at
        // it.
        text += signature.substr(end, start - end) + "src=\"" + (exists ? "cid:" + picture.cid : "");
        end = quote;
        if (exists)
            pictures.push_back(CDraftAttachmentInfo::CreateNew(picture));
    }
    return text + signature.substr(end);
}

// It stands first, as text with nothing but line ends in it.
bool ReadsFromRight(std::string_view html) {
    for (std::size_t at = 0; at < html.size();) {
        UChar32 letter = 0;
        // Moves past one whole character; broken UTF-8 gives a negative value, which is no letter.
        // Digits and punctuation are passed over too, so "12. " before a Hebrew word doesn't
        // decide.
        U8_NEXT(html.data(), at, html.size(), letter);
        if (letter == '&' || letter == '<') // such as "&nbsp;"
            at = std::min(html.find(letter == '&' ? ';' : '>', at), html.size());
        else if (u_isalpha(letter))
            return u_charDirection(letter) == U_RIGHT_TO_LEFT ||
                   u_charDirection(letter) == U_RIGHT_TO_LEFT_ARABIC;
    }
    return false;
}

std::string_view TypedInto(std::string_view page) {
    constexpr std::string_view kStart = "<body><div>", kEnd = "<br></div>";
    const auto start = page.find(kStart);
    // When the start is missing, this search begins at npos and fails as well, so one test covers
    // both. "<body><div>Hi<br></div>" gives "Hi". The result points into the page, which must
    // outlive it.
    const auto end = page.find(kEnd, start);
    return end == page.npos ? page.substr(0, 0)
                            : page.substr(start + kStart.size(), end - start - kStart.size());
}

} // namespace Varnu::PluginNS::ReplyUtils
