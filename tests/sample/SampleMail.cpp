/*
 * Fills a user's mailbox with invented mail. Conversations and SingleMails return lists of
 * Letters, whose times are offsets from one common moment, and PutSampleMail creates the extra
 * folders and then puts each letter in place. PutFillerMail computes its plain letters from a
 * running number instead, so any amount can be made. Whatever a letter leaves out, such as its
 * recipient or id, is filled in by Letter::PutInto.
 */
#include "tests/sample/SampleMail.h"

#include "tests/mailwire/servers/Dovecot.h"
#include "tests/sample/Letter.h"

#include <iterator>

namespace {

// In seconds, to be added to or taken from a time_t.
constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;

const std::string kAda = "Ada Sample <ada@example.org>", kBen = "Ben Example <ben@example.org>",
                  kCleo = "Cleo Demo <cleo@example.org>", kDan = "Dan Specimen <dan@example.org>",
                  kEva = "Eva Demo <eva@example.org>", kFinn = "Finn Placeholder <finn@example.org>",
                  kGia = "Gia Example <gia@example.org>", kBank = "Sample Bank <service@bank.example>",
                  kTravel = "Example Travel <tickets@travel.example>";

// Only the first and last line of a PDF with 900 spaces between them, 915 bytes in all. That gives
// the attachment a type and a size, but there are no pages to show.
Letter::File Pdf(const std::string& name) {
    return {name, "application/pdf", "%PDF-1.4\n" + std::string(900, ' ') + "\n%%EOF"};
}

// A calendar request for one hour from the start, with the user as the attendee who has yet to
// answer. The user must be a bare address, as it follows "mailto:". The method in the content type
// and the METHOD line in the calendar text have to agree.
Letter::File Invitation(const std::string& user, std::time_t start) {
    // Minutes and seconds are literal zeros, which cuts a time down to its full hour: 14:37:52 UTC
    // becomes T140000Z. The 16 characters and the final null fit into the 20 bytes.
    const auto stamp = [](std::time_t time) {
        char text[20];
        std::tm utc{};
        std::strftime(text, sizeof text, "%Y%m%dT%H0000Z", gmtime_r(&time, &utc));
        return std::string(text);
    };
    return {"invite.ics", "text/calendar; method=REQUEST; charset=utf-8",
            "BEGIN:VCALENDAR\nVERSION:2.0\nPRODID:-//Sample//EN\nMETHOD:REQUEST\nBEGIN:VEVENT\n"
            "UID:planning@example.org\nSEQUENCE:0\nSUMMARY:Quarterly planning\nLOCATION:Room 2\nDTSTAMP:" +
                stamp(std::time(nullptr)) + "\nDTSTART:" + stamp(start) + "\nDTEND:" + stamp(start + kHour) +
                "\nORGANIZER;CN=Dan Specimen:mailto:dan@example.org\n"
                "ATTENDEE;PARTSTAT=NEEDS-ACTION;RSVP=TRUE:mailto:" +
                user + "\nEND:VEVENT\nEND:VCALENDAR"};
}

// Two conversations, one of four mails and one of two. Only the first mail of each has an id; the
// later ones name it in answers, so a changed id must be changed in all of them. The user's own
// mails lie in Sent and state their recipient, because an empty one would mean the user. Here me
// is a full address with a name, unlike the user of SingleMails.
std::vector<Letter> Conversations(const std::string& me, std::time_t now) {
    const std::string workshop = "Spring workshop: rooms and agenda";
    return {
        {.from = kBen,
         .cc = kCleo,
         .subject = workshop,
         .text = "Here is a first plan for the two days. What is missing?",
         .files = {Pdf("First plan.pdf")},
         .id = "workshop@example.org",
         .time = now - 2 * kDay,
         .read = true},
        {.from = kCleo,
         .cc = kBen,
         .subject = "Re: " + workshop,
         .text = "Looks good. Could we start later on the second day?",
         .answers = "workshop@example.org",
         .time = now - kDay - 2 * kHour,
         .read = true},
        {.from = me,
         .to = kBen,
         .cc = kCleo,
         .subject = "Re: " + workshop,
         .text = "Fine with me. Ben, can you ask about the large room?",
         .answers = "workshop@example.org",
         .time = now - kDay,
         .folder = "Sent",
         .read = true},
        {.from = kBen,
         .to = me + ", " + kCleo,
         .cc = kDan,
         .subject = "Re: " + workshop,
         .text =
             "<p>Hello both,</p><p>The large room is ours on both days. I moved the hands-on part to the "
             "afternoon, so the second day can start at ten.</p><ul><li>Day one: talks until noon, then work "
             "in small groups</li><li>Day two: results, open questions, next steps</li></ul><p>The agenda "
             "and "
             "the floor plan are attached. Changes are welcome until Friday, on the <a "
             "href=\"https://example.org/workshop\">workshop page</a> or by mail.</p><p>Ben</p>",
         .isHtml = true,
         .files = {Pdf("Agenda.pdf"), Pdf("Floor plan.pdf")},
         .answers = "workshop@example.org",
         .time = now - 55 * kMinute,
         .read = true,
         .starred = true},
        {.from = me,
         .to = kCleo,
         .subject = "Photos from the studio visit",
         .text = "Did any of them come out well?",
         .id = "photos@example.org",
         .time = now - 3 * kDay,
         .folder = "Sent",
         .read = true},
        {.from = kCleo,
         .subject = "Re: Photos from the studio visit",
         .text = "These came out well. The third one could be the cover.\n\n> Did any of them come out well?",
         .files = {Pdf("Contact sheet.pdf")},
         .answers = "photos@example.org",
         .time = now - kDay - kHour,
         .read = true},
    };
}

// None of these has an id or answers another, so each stands alone. The user's address is needed
// only for the invitation, which starts three days from now while its mail is 100 minutes old. Any
// folder named here must be one that PutSampleMail creates or that the server's settings provide.
std::vector<Letter> SingleMails(const std::string& user, std::time_t now) {
    return {
        {.from = kAda,
         .subject = "Contract draft for your review",
         .text = "I marked the two clauses that we still need to talk about.\n\nAda",
         .files = {Pdf("Contract.pdf")},
         .time = now - 12 * kMinute},
        {.from = kDan,
         .subject = "Invitation: quarterly planning",
         .text = "Tuesday at ten, room 2. Please bring your three most urgent points.",
         .files = {Invitation(user, now + 3 * kDay)},
         .time = now - 100 * kMinute},
        {.from = kTravel,
         .subject = "Your tickets for 24 March",
         .text = "Coach 7, seat 42. The train leaves from platform 3.",
         .files = {Pdf("Tickets.pdf")},
         .time = now - 3 * kHour,
         .read = true},
        {.from = kBank,
         .subject = "Your statement for February",
         .text =
             "<table width=\"100%\" bgcolor=\"#eef3f8\"><tr><td style=\"padding:24px;color:#123\"><h2>The "
             "statement is ready.</h2> There is nothing that you need to do.</td></tr></table>",
         .isHtml = true,
         .time = now - kDay},
        {.from = kEva,
         .subject = "Lunch on Friday?",
         .text = "The new place by the river has opened. Half past twelve?",
         .time = now - 3 * kDay,
         .read = true,
         .starred = true},
        {.from = kFinn,
         .subject = "Notes from the print shop",
         .text = "They can do the heavier paper at the same price.",
         .time = now - 3 * kDay - kHour,
         .read = true},
        {.from = "李明 <liming@example.org>",
         .subject = "示例主题 🎉 会议记录",
         .text = "附上今天的会议记录，请查收。",
         .time = now - 4 * kDay,
         .read = true},
        {.from = "مثال تجريبي <mithal@example.org>",
         .subject = "موعد الاجتماع القادم",
         .text = "זוהי הודעה לדוגמה.",
         .time = now - 8 * kDay,
         .read = true},
        {.from = kGia,
         .subject = "Keys for the storeroom",
         .text = "They lie with the porter.",
         .time = now - 9 * kDay,
         .read = true},
        {.from = kBank,
         .subject = "Invoice 2041",
         .text = "The invoice is attached.",
         .files = {Pdf("Invoice 2041.pdf")},
         .time = now - 6 * kDay,
         .folder = "Invoices",
         .read = true},
        {.from = kBen,
         .subject = "Budget for the new catalogue",
         .text = "We are a little under the plan.",
         .time = now - 2 * kDay,
         .folder = "Projects"},
        {.from = kGia,
         .subject = "Catalogue: second proof",
         .text = "Page 14 still has the old address.",
         .time = now - 5 * kHour,
         .folder = "Projects"},
        {.from = kFinn,
         .subject = "Last year's programme",
         .text = "For the record.",
         .time = now - 400 * kDay,
         .folder = "Archive",
         .read = true},
        {.from = "Prize Office <win@lottery.example>",
         .subject = "You have won!!!",
         .text = "Send us your bank details.",
         .time = now - 7 * kHour,
         .folder = "Junk"},
        {.from = kEva,
         .subject = "Out of office",
         .text = "I am back on Monday.",
         .time = now - 12 * kDay,
         .folder = "Trash",
         .read = true},
    };
}

} // namespace

void PutSampleMail(const Dovecot& server, const std::string& user) {
    // Must come before the letters, since PutInto expects its folder to exist. Invoices and
    // Projects receive mail below; no letter goes to Reading list, so it shows an empty folder.
    server.Admin({"mailbox", "create", "-u", user, "Invoices", "Projects", "Reading list"});
    const std::time_t now = std::time(nullptr);
    // Both lists get the same now, so the order of mails across them follows from their offsets
    // alone. The conversations need the address with a name for their From lines, the single mails
    // the bare one.
    for (const auto& letters : {Conversations("Sam Sample <" + user + ">", now), SingleMails(user, now)})
        for (const Letter& letter : letters)
            letter.PutInto(server, user);
}

void PutFillerMail(const Dovecot& server, const std::string& user, int count, int unreadEvery) {
    // The bank and the travel agency are left out, since the notes read like mail from colleagues
    // and customers.
    const std::string people[] = {kAda, kBen, kCleo, kDan, kEva, kFinn, kGia};
    const char* const topics[] = {"on the schedule", "about the order", "for next week", "from the meeting",
                                  "on prices"};
    // The samples in the inbox go back nine days at most, so even the newest filler mail is older
    // than those.
    const std::time_t newest = std::time(nullptr) - 20 * kDay;
    // Numbers and times rise together, 20 minutes apart: of 80 mails, the last has the newest time
    // and the first is 26 hours and 20 minutes older. A count of zero puts nothing. The remainder
    // below needs an unreadEvery other than zero.
    for (int i = 1; i <= count; ++i) {
        const std::string number = std::to_string(i), stranger = std::to_string(i % 1000);
        Letter{.from = i % 3 ? people[i % std::size(people)]
                             : "Customer " + stranger + " <c" + stranger + "@example.net>",
               .subject = "Note " + number + " " + topics[i % std::size(topics)],
               .text = "This is what we agreed on in point " + number + ". Tell me if I got it wrong.",
               .time = newest - (count - i) * 20 * kMinute,
               .read = i % unreadEvery != 0}
            .PutInto(server, user);
    }
}
