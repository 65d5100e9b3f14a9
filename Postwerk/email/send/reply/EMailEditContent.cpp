#include "Postwerk/email/send/reply/EMailEditContent.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/reply/AwaitedText.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/helper/EMailTplManager.h"
#include "Postwerk/helper/HtmlRenderHelper.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <boost/regex.hpp>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <charconv>
#include <cmath>
#include <set>

namespace Varnu::PluginNS {
namespace {

template <const std::string& (CEMailTplManager::*Template)()>
const CHtmlRenderHelper& Renderer() {
    static const CHtmlRenderHelper renderer((CEMailTplManager::GetInstance()->*Template)());
    return renderer;
}

// An individual mail has each recipient's name where this sign stands. In a quoted link or picture it would
// tell a stranger whom the person writes to, so an invisible letter parts it there.
std::string WithoutGreetingTag(const std::string& quoted) {
    return boost::replace_all_copy(quoted, IBatchEMailSendOpViewAction::GetTplTagList(),
                                   "%To.\xE2\x81\xA0Name%");
}

std::string Render(const CHtmlRenderHelper& renderer, const boost::shared_ptr<CHtmlRenderSection>& values) {
    std::string page;
    renderer.GetResult(page, values);
    return page;
}

// In pixels, how far a table stands out to the left, as text processors let it reach into the margin of their
// page. What is further out isn't meant to be seen.
int FindMargin(std::string_view mail) {
    constexpr std::string_view property = "margin-left:-";
    constexpr std::pair<std::string_view, double> units[] = {
        {"px", 1}, {"pt", 96 / 72.0}, {"in", 96}, {"cm", 96 / 2.54}, {"mm", 96 / 25.4}};
    constexpr double widest = 100;
    double margin = 0;
    for (std::size_t at = 0; (at = mail.find("<table", at)) != mail.npos; ++at) {
        const std::string_view tag = mail.substr(at, mail.find('>', at) - at);
        const std::size_t found = tag.find(property);
        if (found == tag.npos)
            continue;
        const std::string_view value = tag.substr(found + property.size());
        double length = 0;
        const char* const unit = std::from_chars(value.data(), value.data() + value.size(), length).ptr;
        for (const auto& [name, pixels] : units)
            if (value.substr(unit - value.data()).starts_with(name) && length * pixels <= widest)
                margin = std::max(margin, length * pixels);
    }
    return static_cast<int>(std::ceil(margin));
}

// As in the reading pane (see common/frame.js), or boxes of a fixed height would cut off what they show
// there.
const char* LineHeightOf(const std::string& mail) {
    static const boost::regex kOwnColors(
        R"([\s;"{](?:(?:-webkit-text-fill-)?color|bgcolor|background(?:-color|-image)?)\s*[:=])",
        boost::regex::icase);
    return boost::regex_search(mail, kOwnColors) ? "normal" : "1.57";
}

// A mail may draw over what stands around it. Whoever reads the answer must see the person's words, whatever
// they answer, so a quoted mail is cut off at its edges. One that is too wide can be scrolled, if it reads
// from the right only where its place does so, too.
std::string OwnPlaceFor(const std::string& mail) {
    const std::string wrapper = AsciiText::Lower(mail.substr(0, mail.find('>')));
    const bool readsFromRight =
        wrapper.find(R"( dir="rtl")") != wrapper.npos || wrapper.find("direction:rtl") != wrapper.npos;
    const int margin = FindMargin(mail);
    return std::string("<div") + (readsFromRight ? R"( dir="rtl")" : "") +
           R"( style="overflow-x:auto;overflow-y:hidden;line-height:)" + LineHeightOf(mail) +
           (margin > 0 ? ";padding-left:" + std::to_string(margin) + "px" : "") + "\">";
}

// The editor would stand still over more, or its page die. What lies in a tag, such as a picture, costs
// little.
constexpr std::size_t kMostQuoted = 500'000;
constexpr std::size_t kWeightOfTag = 20;

// Where to cut, in a text between two tags, and in no character.
std::size_t FindQuotedEnd(const std::string& html) {
    std::size_t room = kMostQuoted;
    for (std::size_t text = 0; text < html.size();) {
        const std::size_t tag = std::min(html.find('<', text), html.size());
        if (tag - text + kWeightOfTag > room) {
            std::size_t end = std::min(text + room, tag);
            if (const std::size_t entity = html.rfind('&', end); entity != html.npos && end - entity < 10)
                end = std::max(entity, text);
            return std::max(text, StringFormatUtils::FindCharacter(html, end));
        }
        room -= tag - text + kWeightOfTag;
        text = std::min(html.find('>', tag), html.size() - 1) + 1;
    }
    return html.size();
}

// A browser closes the tags that are left open. Without the sheet, which stands behind the words, others
// would read what it hides here.
std::string Shortened(const std::string& html) {
    const std::size_t sheet = std::min(html.rfind("<style>"), html.size());
    const std::size_t end = FindQuotedEnd(html.substr(0, sheet));
    if (end == sheet)
        return html;
    const std::string note = CCodecConvertHelper::UnicodeToUtf8(
        LangUtils::GetMText("Only the beginning of this long mail follows."));
    return "<div><i>" + HtmlTextHelper::Escape(note) + "</i></div>" + html.substr(0, end) +
           html.substr(sheet);
}

// The editor finds the signature by this class.
std::string WrapSignature(const std::string& html) {
    return R"(<div class="zorvan-sig" style="padding:0;margin:0;">)" + html + "</div>";
}

// How one address is written within another, twice over where that is again in a third.
std::size_t SkipEscape(std::string_view text, std::size_t at) {
    while (text.substr(at).starts_with("25"))
        at += 2;
    const auto isDigit = [&](std::size_t place) { return place < text.size() && u_isxdigit(text[place]); };
    return isDigit(at) && isDigit(at + 1) ? at + 2 : at;
}

// With those of the addresses behind its links, which may lead there by way of another site.
std::vector<std::string_view> ListWords(std::string_view html) {
    std::vector<std::string_view> words;
    for (std::size_t at = 0, start = 0; at <= html.size();) {
        const std::size_t end = at;
        UChar32 letter = 0;
        if (at < html.size())
            U8_NEXT(html.data(), at, html.size(), letter);
        else
            ++at;
        if (u_isalnum(letter))
            continue;
        if (end > start)
            words.push_back(html.substr(start, end - start));
        if (letter == '<' && html.compare(at, 2, "a ") != 0)
            at = std::min(html.find('>', at), html.size());
        else if (letter == '%')
            at = SkipEscape(html, at);
        start = at;
    }
    return words;
}

// Most programs say in the mail what they say in the meeting, in other lines and between other words.
bool Repeats(std::string_view mail, std::string_view notes) {
    const auto said = ListWords(mail), words = ListWords(notes);
    const std::set<std::string_view> known(said.begin(), said.end());
    return std::ranges::count_if(words, [&](auto word) { return known.contains(word); }) >=
           words.size() * 0.8;
}

// Whoever gets the forward may live by another clock than the person, who may be on a journey.
std::string ZoneAt(int time) {
    const std::int64_t shown =
        LocalDays::Of(time) * std::int64_t(LocalDays::kSeconds) + TimeHelper::FetchTime(time);
    const int ahead = int(shown - time);
    const std::string clock = TimeHelper::GetUtcString(std::abs(ahead)).substr(9, 4);
    return std::string("UTC") + (ahead < 0 ? "-" : "+") + clock.substr(0, 2) + ":" + clock.substr(2);
}

// An invitation's text alone seldom tells when to come, and what the meeting is about.
void AddMeeting(CHtmlRenderSection& values, CEMailInfo& mail, const std::string& text) {
    const auto part = mail.GetCalendarPart();
    const auto manager = CMeetingManager::Of(mail.GetContext());
    const auto meeting = part && manager ? manager->GetMeeting(part->GetMeetingId()) : nullptr;
    if (!meeting)
        return;
    std::string time = meeting->GetDisplayRuleStr(), place = meeting->GetAddress(), notes;
    int first = meeting->GetStartTime();
    if (meeting->GetEMailRecordId() == mail.GetRecordId())
        notes = meeting->GetDescription();
    // The mail may change one of a series.
    if (const auto date = meeting->FindOccurrenceToldBy(mail.GetRecordId(), mail.GetDate())) {
        const auto [original, now] = *date;
        const int start = first = now == 0 ? original : now;
        const MeetingTexts::span_t span{start, meeting->GetEndOf(start), meeting->IsAllDay()};
        time = CCodecConvertHelper::UnicodeToUtf8(MeetingTexts::StartWithWeekday(span) + L" - " +
                                                  MeetingTexts::EndWithWeekday(span));
        place = meeting->GetAddressOf(start);
        notes = meeting->GetNotesOf(start);
    } else if (time.empty()) {
        time = meeting->GetDisplayStr(false);
    }
    if (time.find(':') != time.npos) // not only days
        time += " (" + ZoneAt(first) + ")";
    values.AddSection("MEETING")->SetValue("TIME", time);
    if (!place.empty())
        values.AddSection("MEETING_PLACE")->SetValue("PLACE", WithoutGreetingTag(place));
    TextToHtml(notes = MeetingTexts::Notes(notes));
    notes = Shortened(notes);
    if (!notes.empty() && !Repeats(text, notes))
        values.AddSection("MEETING_NOTES")->SetValue("NOTES", WithoutGreetingTag(notes));
}

} // namespace

CEMailEditContent::CEMailEditContent(const boost::shared_ptr<CEMailContext>& context,
                                     const boost::shared_ptr<CEMailInfo>& mail)
    : CBaseContextObject(mail ? mail->GetContext() : context)
    , m_mail(mail) {}

std::string CEMailEditContent::GetQuotableText(CEMailInfo& mail) {
    const auto part = mail.GetTextPart();
    if (!part)
        return {};
    if (part->IsEmpty())
        return AwaitedText::MarkFor(mail.GetRecordId());
    // Only what the quote utility has written is known to be harmless.
    const std::string text = WithoutGreetingTag(ReplyUtils::GreetAll(mail, TextAsRead::Get(mail)));
    if (text.starts_with(R"(<div class="zorvan-mail)"))
        return OwnPlaceFor(text) + Shortened(text) + "</div>";
    // Plain text is stored escaped, with no other tag than that of a line's end.
    const bool isEscaped = boost::erase_all_copy(text, "<br>").find('<') == std::string::npos;
    std::string style = "white-space:pre-wrap";
    if (HasColumns(text))
        style += ";font-family:monospace;font-size:80%";
    // Here each line runs as its first letter does. Not all programs do that, but all know "dir".
    const bool isFromRight = ReplyUtils::ReadsFromRight(text);
    if (isFromRight)
        style += ";unicode-bidi:plaintext";
    return (isFromRight ? "<div dir=\"rtl\" style=\"" : "<div style=\"") + style + "\">" +
           Shortened(isEscaped ? text : HtmlTextHelper::Escape(text)) + "</div>";
}

std::string CEMailEditContent::GetResult() const {
    const auto& renderer = m_action == draft_action_forward
                               ? Renderer<&CEMailTplManager::GetEMailFwdEditTpl>()
                               : Renderer<&CEMailTplManager::GetEMailEditTpl>();
    const auto values = renderer.CreateSection();
    values->SetValue("CUSTOMIZED_CONTENT", m_content);
    values->SetValue("EMAIL_SIGNATURE", WrapSignature(m_signature));
    if (!m_signature.empty())
        values->ShowSection("SIGLINE_FLAG");
    if (!m_mail)
        return Render(renderer, values);
    values->SetValue("TIME_WROTE", m_mail->GetDateString(false));
    const std::string text = m_quote.empty() ? GetQuotableText(*m_mail) : WithoutGreetingTag(m_quote);
    if (m_action == draft_action_forward)
        AddMeeting(*values, *m_mail, text);
    if (const auto part = m_mail->GetTextPart()) {
        values->SetValue("EMAIL_ID", std::to_string(part->GetEMailRecordId()));
        values->SetValue("EMAIL_CONTENT", text);
    }
    if (const auto header = m_mail->GetHeader()) {
        // The quick reply sends it to all without showing it.
        CDraftAddressMetaInfo sender;
        sender.SetAddrInfo(header->GetFrom()->GetEMail(), header->GetFrom()->GetTitle());
        values->SetValue("FROM_EMAIL_NAME", WithoutGreetingTag(sender.GetDisplayName()));
        values->SetValue("FROM_EMAIL_ADDRESS", header->GetFrom()->GetEMail());
    }
    return Render(renderer, values);
}

std::string CEMailEmptyEditContent::GetResult() const {
    const auto& renderer = Renderer<&CEMailTplManager::GetEMailEmptyEditTpl>();
    const auto values = renderer.CreateSection();
    values->SetValue("EMAIL_CONTENT", m_content);
    if (const auto settings = GetContext()->EMailSettingManager();
        settings && settings->IsEnabledSignature()) {
        values->SetValue("EMAIL_SIGNATURE", WrapSignature(m_signature));
        values->ShowSection("SIGLINE_FLAG");
    }
    return Render(renderer, values);
}

void CEMailDraftTplContent::GetResult(std::string& out) const {
    const auto& renderer = Renderer<&CEMailTplManager::GetDraftEditTpl>();
    const auto values = renderer.CreateSection();
    values->SetValue("DRAFT_BODY", m_body ? *m_body : "");
    if (const auto settings = GetContext()->EMailSettingManager()) {
        values->SetValue("DEFAULT_FONT", settings->GetDefaultFontName());
        values->SetValue("DEFAULT_SIZE", settings->GetDefaultFontSize() + "pt");
    }
    out = Render(renderer, values);
}

} // namespace Varnu::PluginNS
