#include "platform/quote/QuoteFinder.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "platform/quote/Cleaner.h"
#include "platform/quote/EMailHtmlLib.h"

#include <set>
#include <span>

namespace Quote {

namespace {

using Varnu::AsciiText::Lower;

constexpr std::size_t kLongestIntroduction = 400;

// The position of the first colon, Western or Chinese.
std::size_t FindColon(std::string_view text) {
    return std::min(text.find(':'), text.find("："));
}

// In Hebrew and Arabic, a sign that nobody sees may end it.
bool EndsInColon(std::string_view text) {
    while (IsOneOf(text.substr(text.size() - std::min<std::size_t>(text.size(), 3)),
                   {"\u200E", "\u200F", "\u202C", "\u2069"}))
        text.remove_suffix(3);
    return text.size() <= kLongestIntroduction && (text.ends_with(':') || text.ends_with("："));
}

// A date is two numbers at least: a year alone may stand in any sentence. With its time it is four.
bool NamesDate(std::string_view text, int fewestNumbers) {
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    int numbers = 0, digits = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        digits += isDigit(text[i]);
        numbers += isDigit(text[i]) && (i == 0 || !isDigit(text[i - 1]));
    }
    return numbers >= fewestNumbers && digits >= 5;
}

bool NamesDateOrAddress(std::string_view text, int fewestNumbers = 2) {
    return text.find('@') != text.npos || NamesDate(text, fewestNumbers);
}

// As some webmail says who is quoted: "---- On Tue, 5 Mar 2024 10:12 Ann wrote ----".
bool TellsTimeBetweenDashes(std::string_view text) {
    return text.size() <= kLongestIntroduction && text.starts_with("---") && text.ends_with("---") &&
           NamesDate(text, 4);
}

bool IsRuleWith(std::string_view text, std::initializer_list<std::string_view> words) {
    return text.starts_with("--") && IsOneOf(Lower(Trim(text, "- ")), words);
}

// What follows is passed on, and is what the mail is about.
bool IsForward(std::string_view text) {
    return IsRuleWith(text, {"forwarded message", "转发邮件", "转发的邮件", "weitergeleitete nachricht",
                             "message transféré", "mail transféré", "mensaje reenviado",
                             "mensagem encaminhada", "messaggio inoltrato", "doorgestuurd bericht",
                             "videresendt besked", "videresendt melding", "vidarebefordrat meddelande"});
}

// As French webmail does: "> Message du 05/03/24 10:12".
bool TellsTimeBehindSign(std::string_view text) {
    return text.starts_with("> Message du ") && NamesDate(text, 4);
}

// As Russian webmail does within the quote: "Tuesday, 5 March 2024, 10:12 +03:00 from Ann
// <ann@example.org>:".
bool TellsTimeAndAddress(std::string_view text) {
    return EndsInColon(text) && text.find('@') != text.npos && NamesDate(text, 4);
}

bool IsSeparator(std::string_view text) {
    return IsForward(text) || TellsTimeBehindSign(text) ||
           IsRuleWith(text, {"original message", "原始邮件", "邮件原件", "ursprüngliche nachricht",
                             "original-nachricht"});
}

enum class Field { None, From, Sent, Date, To, Cc, Subject };

// As office programs write them. Only the letters of English are compared without regard to their case.
Field FieldOf(std::string_view line) {
    static const std::pair<Field, std::vector<std::string_view>> kLabels[] = {
        {Field::From, {"from",   "von",       "de",     "da",     "van",    "fra",    "från",    "od",
                       "kimden", "lähettäjä", "feladó", "dela",   "Από",    "От",     "Від",     "מאת",
                       "من",     "จาก",       "từ",     "发件人", "寄件者", "差出人", "보낸사람"}},
        {Field::Sent,
         {"sent",       "gesendet",   "envoyé",    "enviado", "enviadoel", "enviada",  "enviadaem",
          "inviato",    "verzonden",  "sendt",     "skickat", "wysłano",   "odesláno", "odoslané",
          "poslano",    "gönderildi", "lähetetty", "küldve",  "elküldve",  "trimis",   "Στάλθηκε",
          "Отправлено", "Надіслано",  "Изпратено", "נשלח",    "تمالإرسال", "ส่ง",       "Đãgửi",
          "发送时间",   "寄件日期",   "送信日時",  "보낸날짜"}},
        {Field::Date, {"date", "datum", "data", "dato", "fecha", "Дата", "时间", "日期", "日時"}},
        {Field::To,
         {"to",    "an", "À",    "para",          "a",       "aan",    "til",  "till",    "do", "komu",
          "prima", "za", "kime", "vastaanottaja", "címzett", "către",  "Προς", "Кому",    "До", "אל",
          "إلى",   "ถึง", "Đến",  "tới",           "收件人",  "收件者", "宛先", "받는사람"}},
        {Field::Cc, {"cc", "kopie", "kopi", "kopia", "dw", "Копия", "Копія", "抄送"}},
        {Field::Subject, {"subject", "betreff", "objet",   "asunto",  "assunto", "oggetto", "onderwerp",
                          "emne",    "Ämne",    "temat",   "předmět", "predmet", "zadeva",  "konu",
                          "aihe",    "tárgy",   "subiect", "Θέμα",    "Тема",    "Относно", "נושא",
                          "الموضوع", "เรื่อง",    "chủđề",   "主题",    "主旨",    "件名",    "제목"}},
    };
    const std::size_t colon = FindColon(line.substr(0, 24));
    if (colon == line.npos)
        return Field::None;
    std::string label = Lower(line.substr(0, colon));
    std::erase(label, ' ');
    for (const auto& [field, labels] : kLabels) {
        if (std::ranges::count(labels, label) > 0)
            return field;
    }
    return Field::None;
}

// A ticket has "From", "To" and "Date" as well, and an invoice, a lesson or days off have a subject, too. But
// only a mail has an address, or the time at which it was sent.
bool BeginsWithHeader(std::span<const Line> lines) {
    std::set<Field> fields;
    bool isOfMail = false;
    for (const Line& line : lines) {
        const Field field = FieldOf(line.text);
        const bool isFirst = field == Field::From || field == Field::Sent;
        if (field == Field::None || (fields.empty() && !isFirst) || !fields.insert(field).second)
            break;
        const bool isDate = field == Field::Sent || field == Field::Date;
        isOfMail |= isDate ? NamesDateOrAddress(line.text, 4) : line.text.find('@') != line.text.npos;
    }
    return isOfMail && fields.size() >= 3 && fields.contains(Field::From) &&
           (fields.contains(Field::Sent) || fields.contains(Field::Subject));
}

// Below it stands a signature, or what a mailing list adds.
bool IsClosingRule(std::string_view text) {
    return text == "--" || (text.size() >= 20 && text.find_first_not_of('_') == text.npos);
}

// By its writer, as editors do it: a quote has a line at its side.
bool IsIndented(const Node& blockquote) {
    const std::string_view style = blockquote.Get("style");
    return style.find("border:none") != style.npos && style.find("border-left:") == style.npos;
}

class QuoteFinder {
public:
    QuoteFinder(const Document& document, const std::vector<Line>& lines)
        : m_document(document)
        , m_lines(lines)
        , m_around(document.size()) {
        std::vector<int> blockquotesBefore{0};
        for (const Node& node : document)
            blockquotesBefore.push_back(blockquotesBefore.back() + (node.tag == "blockquote"));
        for (int index = 1; index < std::ssize(document); ++index)
            Classify(index, blockquotesBefore[document[index].end] > blockquotesBefore[index + 1]);
    }

    EarlierMail Run() const {
        const std::size_t header = FindHeader();
        return {FindQuote(header), BelowHeader(header < m_lines.size() ? header : FindHeader(true))};
    }

private:
    // What a node lies in.
    struct Around {
        int block = 0;             // the outermost blockquote or element marked as a quote
        bool isMarked = false;     // that block says itself that it is a quote
        bool introduction = false; // where mail programs write who is quoted
        bool header = false;
        bool ownLetter = false; // and no quote in it
    };

    QuotedNodes FindQuote(std::size_t header) const {
        const int size = static_cast<int>(m_document.size());
        const std::size_t end = header == m_lines.size() ? FindClosingRule() : m_lines.size();
        std::size_t first = std::min(header, end);
        for (std::size_t earlier; (earlier = StartOfBlockBefore(first)) < first;)
            first = earlier;
        // Within preformatted text a line may begin in the middle of a node.
        if (first == 0 || first == end || IsForward(m_lines[first].text) ||
            m_lines[first - 1].lastNode == m_lines[first].firstNode)
            return {size, size};
        const int begin = FirstNodeBetween(m_lines[first - 1].lastNode, m_lines[first].firstNode);
        if (end == m_lines.size())
            return {begin, header == end ? size : EndOfPage(header)};
        // The answer to a line that was only picked out may stand below the rule, too, and the writer's own
        // indented lines above it.
        if (!Announces(first) || !AroundLine(end - 1).isMarked)
            return {size, size};
        return {begin, FirstNodeBetween(EndOfBlockBefore(end) - 1, m_lines[end].firstNode)};
    }

    // The header ends with the subject, or the mail below it could go on with lines that look like more.
    QuotedNodes BelowHeader(std::size_t header) const {
        const int size = static_cast<int>(m_document.size());
        if (header == m_lines.size())
            return {size, size};
        std::size_t last = header;
        while (last + 1 < m_lines.size() && FieldOf(m_lines[last].text) != Field::Subject &&
               (AroundLine(last + 1).header || FieldOf(m_lines[last + 1].text) != Field::None))
            ++last;
        const int block = AroundLine(header).block;
        return {EndOfLine(last), block > 0 ? m_document[block].end : EndOfPage(header)};
    }

    // Behind its break, which would be an empty line at the top of what follows.
    int EndOfLine(std::size_t line) const {
        const int end = m_lines[line].lastNode + 1;
        int next = end;
        while (next < std::ssize(m_document) && m_document[next].IsText() &&
               Trim(m_document[next].text).empty())
            ++next;
        return next < std::ssize(m_document) && m_document[next].tag == "br" ? next + 1 : end;
    }

    void Classify(int index, bool holdsBlockquote) {
        const Node& node = m_document[index];
        Around& around = m_around[index] = m_around[node.parent];
        around.ownLetter |= node.HasClass(kOwnLetter) && around.block == 0;
        if (node.tag != "blockquote" && node.tag != "div")
            return;
        const bool hasClass = HasClassOfQuote(node);
        // Answers between the lines stand in such a div, beside its blockquotes.
        const bool isMarked = hasClass || Lower(node.Get("type")) == "cite";
        const bool mayBeIndented = around.ownLetter || IsIndented(node);
        const bool isBlock = (node.tag == "blockquote" && (isMarked || !mayBeIndented)) ||
                             (hasClass && !holdsBlockquote) || node.HasClass("yahoo_quoted");
        if (isBlock && around.block == 0) {
            around.block = index;
            around.isMarked = isMarked;
            around.ownLetter = false;
        }
        around.introduction |= hasClass || node.HasClass("moz-cite-prefix");
        around.header |= node.Get("id") == "divRplyFwdMsg";
    }

    const Around& AroundLine(std::size_t line) const { return m_around[m_lines[line].firstNode]; }

    // The line from which all the rest is an earlier mail, or the number of lines. Many programs put what
    // they pass on into a quote, with its header.
    std::size_t FindHeader(bool inQuote = false) const {
        for (std::size_t line = 0; line < m_lines.size(); ++line) {
            if ((AroundLine(line).block > 0) == inQuote && IsHeaderAt(line))
                return line;
        }
        return m_lines.size();
    }

    bool IsHeaderAt(std::size_t line) const {
        if (AroundLine(line).ownLetter)
            return IsForward(m_lines[line].text);
        return AroundLine(line).header || IsSeparator(m_lines[line].text) ||
               BeginsWithHeader(std::span(m_lines).subspan(line));
    }

    // What others have written below it, such as a company's warning, is no part of the earlier mail.
    int EndOfPage(std::size_t line) const {
        int node = m_lines[line].firstNode;
        while (m_document[node].parent > 0)
            node = m_document[node].parent;
        return m_document[m_document[node].HasClass(kPageClass) ? node : 0].end;
    }

    // The line that ends the last quoted block, or the number of lines.
    std::size_t FindClosingRule() const {
        std::size_t end = m_lines.size();
        while (end > 0 && AroundLine(end - 1).block == 0)
            --end;
        const bool isRuledOff =
            end > 0 && end < m_lines.size() && (IsClosingRule(m_lines[end].text) || HasRuleAbove(end));
        return isRuledOff ? end : m_lines.size();
    }

    // Some virus scanners draw it as a table's border.
    bool HasRuleAbove(std::size_t line) const {
        const auto isRule = [](const Node& node) {
            return node.tag == "hr" || node.Get("style").find("border-top") != std::string_view::npos;
        };
        return std::any_of(m_document.begin() + EndOfBlockBefore(line),
                           m_document.begin() + m_lines[line].firstNode, isRule);
    }

    int EndOfBlockBefore(std::size_t line) const { return m_document[AroundLine(line - 1).block].end; }

    bool Announces(std::size_t line) const {
        const std::string& text = m_lines[line].text;
        return (EndsInColon(text) && (AroundLine(line).introduction || NamesDateOrAddress(text))) ||
               TellsTimeBetweenDashes(text);
    }

    bool IsIntroduction(std::size_t line) const { return AroundLine(line).block == 0 && Announces(line); }

    // The first line of the quoted block that ends just before this line; without such a block the line
    // itself.
    std::size_t StartOfBlockBefore(std::size_t end) const {
        if (end == 0 || AroundLine(end - 1).block == 0)
            return end;
        const std::size_t first = StartOfBlockAt(end - 1);
        if (first > 0 && IsIntroduction(first - 1))
            return first - 1;
        if (AroundLine(first).isMarked || IsHeaderAt(first) || TellsTimeAndAddress(m_lines[first].text))
            return first;
        // The header may have a block of its own.
        const std::size_t above =
            first > 0 && AroundLine(first - 1).block != 0 ? StartOfBlockAt(first - 1) : first;
        return above < first && IsHeaderAt(above) ? above : end;
    }

    std::size_t StartOfBlockAt(std::size_t line) const {
        while (line > 0 && AroundLine(line - 1).block == AroundLine(line).block)
            --line;
        return line;
    }

    // A rule above the quote goes with it, and so do the elements that hold nothing else.
    int FirstNodeBetween(int lastOwn, int firstQuoted) const {
        int first = lastOwn + 1;
        while (first < firstQuoted && m_document[first].tag != "hr")
            ++first;
        while (m_document[first].parent > lastOwn)
            first = m_document[first].parent;
        return first;
    }

    const Document& m_document;
    const std::vector<Line>& m_lines;
    std::vector<Around> m_around; // by node
};

} // namespace

bool HasClassOfQuote(const Node& node) {
    return node.HasClass("gmail_quote") || node.HasClass("yahoo_quoted");
}

EarlierMail FindEarlierMail(const Document& document, const std::vector<Line>& lines) {
    return QuoteFinder(document, lines).Run();
}

} // namespace Quote
