/*
 * Runs the mail reading page in a real browser pane against a stored account and checks what a
 * person would see and what the page asks of the program. A test usually puts mails, parts or
 * meetings into the store, opens a Pane, shows a conversation, and then looks at the page through
 * small scripts. What the page sends out is read from its recorded calls, of which some are JSON
 * requests and others plain "cmd=" strings. Much arrives late, so conditions are polled with
 * Becomes or WaitFor, while Eval with EXPECT_EQ is for what has to hold at once. Some tests wire
 * shared actions, the time zone or the look and set them back at their end.
 */
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/page/PageAddress.h"
#include "Postwerk/email/page/data/EMailJSDataProvider.h"
#include "Postwerk/email/page/data/Quotes.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailAddressBeans.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/menu/MailInSight.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/viewkit/Dialogs.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/ViewkitBrowser/Renderers.h"
#include "tests/support/ProcessorTime.h"
#include "tests/support/Repeat.h"

#include <boost/algorithm/string/replace.hpp>

#include <ranges>
#include <signal.h>

using json11::Json;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using ConversationPage = StoredMailTest;

// "o" for each open card and "-" for each folded one.
constexpr char kFolds[] = "$$('.mail').map(card => card.matches('.open') ? 'o' : '-').join('')";
// The texts of the mails that are open, from the oldest to the newest, joined by a bar. A folded
// card adds nothing to it, so with mails 2 and 21 open the result is "mail 2|mail 21".
constexpr char kTexts[] = "frames().map(frame => frame.body.innerText.trim()).join('|')";

// Goes through the recorded calls from the newest back and returns the first that parses as JSON
// and has the wanted type. Plain "cmd=" strings parse to null, whose "type" is null too, so they
// are passed over without a special case.
Json LastRequest(const PageProbe& page, const std::string& type) {
    for (const std::string& call : page.Calls() | std::views::reverse)
        if (const Json request = json11::ParseOrNull(call); request["type"] == Json(type))
            return request;
    // A null value rather than an error: indexing it gives null again. A caller can thus compare
    // LastRequest(...)["emailIds"] in a polling loop before any such request has been made, and
    // merely gets false until then.
    return {};
}

// Gives a stored mail one address for answers, with the name that goes with it. The pair is put
// through the list type because the row holds it in that type's serialised form, not as plain
// text.
void SetReplyTo(const StoreAccount& account, int mailId, const std::string& address,
                const std::string& name) {
    account.Write([&](StoreAccount::Store& store) {
        Varnu::PluginNS::EMailNS::EMailAddressMetaInfoList list;
        list.Add(address, name);
        auto row = store.GetEMailContent(mailId);
        list.GetBuffer(row->m_replyTo);
        row.Update();
    });
}

// The text with which its compose window opens.
std::string Forward(const StoreAccount& account, int mailId) {
    // Builds the content of a compose window straight from the mail's record, without opening a
    // window. The reply action has to be set before GetResult, since the result depends on whether
    // the mail is forwarded.
    Varnu::PluginNS::CEMailEditContent content(account.Context(),
                                               account.Services().EMailInfoManager()->GetEMail(mailId));
    content.SetReplyAction(Varnu::PluginNS::draft_action_forward);
    return content.GetResult();
}

// As another program does.
void Delete(const StoreAccount& account, int folderId, int mailId) {
    // The folder's links are searched for those of this mail, and go before the mail's own row, so
    // that no link is left in that folder pointing to a row that is gone. Both steps happen within
    // one Write.
    account.Write([&](StoreAccount::Store& store) {
        for (auto& link : store.QueryEMailFolderLinkList(folderId, 0, 0))
            if (link->emailRecordId == mailId)
                link.Delete();
        store.GetEMailContent(mailId).Delete();
    });
}

} // namespace

// Five mails, of which the second is unread and the fifth the newest, so the folds have to read
// "-o--o". The other three are read and not the newest, and stay folded.
TEST_F(ConversationPage, OpensTheNewestAndTheUnreadAndFoldsTheRest) {
    const std::string me = account.Context()->EMailAccountManager()->GetAccount();
    const int first =
        Add("Here is a first plan for the two days. What is missing, in your view?", "Spring workshop");
    AddPart(first, "Plan.odt", "plan");
    // The last argument holds the flags: 0 stores the mail as unread, whereas the answers added
    // without it count as read. The checks of the folds and of markAsRead both hang on this.
    const int unread = AddAnswer(first, "Looks good.", "cleo@example.org", 0);
    AddAnswer(first, "Fine with me.", me);
    AddAnswer(first, "And with me.", "dan@example.org");
    const int last =
        AddAnswer(first, Html("<p>Hello both,</p><p>The large room is ours on both days, see the "
                              "<a href='https://example.org'>workshop page</a>.</p><ul><li>Talks</li></ul>"));
    SetRecipients(last, {me, "Cleo Demo"}, {"Dan Specimen"});
    AddPart(last, "Agenda.pdf", std::string(188'600, 'a'));
    AddPart(last, "Floor plan.png", Picture());
    const Pane pane(account.Context());
    pane.ShowMail(first, inbox);
    EXPECT_EQ(pane.page.Eval(kFolds), "-o--o");
    // A folded card names its sender in this element and an open one does not, so three names are
    // found for five mails: those of the first, third and fourth.
    EXPECT_EQ(pane.page.Eval("$$('.sender').map(name => name.textContent)"), "ann,me,dan");
    EXPECT_EQ(pane.page.Eval("$('.heading').innerText.replace(/\\s+/g, ' ')"), "Subject Inbox 5 mails");
    // The newest mail is open as well but was stored as read, so the request may name the second
    // one alone. It comes after a delay, hence the wait.
    EXPECT_TRUE(WaitFor(
        [&] { return LastRequest(pane.page, "markAsRead")["emailIds"] == Json(Json::array{unread}); }));
    pane.page.SavePictures("conversation");

    // The first summary on the page belongs to the oldest card, as open cards have none before it.
    // Opening it leaves the others as they were.
    pane.page.Click("$('.mail .summary')");
    EXPECT_EQ(pane.page.Eval(kFolds), "oo--o");
    EXPECT_THAT(pane.page.Eval(kTexts), testing::StartsWith("Here is a first plan"));
    // The first, second and fifth card are open now, so index 1 among the open ones is the unread
    // mail. A click on its time folds it and turns "oo--o" into "o---o".
    pane.page.Click("$$('.mail.open time')[1]");
    EXPECT_EQ(pane.page.Eval(kFolds), "o---o");
}

// With 45 mails the page starts with the newest 20, goes on to 40 when scrolled to its top, and
// gets the last 5 by the button, which then hides.
TEST_F(ConversationPage, FetchesEarlierMailsTwentyAtATimeAndKeepsThePlace) {
    const auto ids = AddConversation(45);
    const Pane pane(account.Context());
    pane.ShowMail(ids[0]);
    EXPECT_EQ(pane.page.Eval(kFolds), std::string(19, '-') + "o");
    // The open mail has to end above the reply field. Otherwise the newest mail would be partly
    // covered in a long conversation that has just been opened.
    EXPECT_EQ(pane.page.Eval(
                  "$('iframe').getBoundingClientRect().bottom < $('.reply').getBoundingClientRect().top"),
              "true");

    // Keeps the oldest card itself and its position, measured after the jump to the top. Twenty
    // cards are then inserted above it, and a difference of 0 shows that the page has made up for
    // their height.
    pane.page.Eval(
        "window.oldest = $('.mail'), scrollTo(0, 0), window.place = oldest.getBoundingClientRect().top");
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length", "40"));
    EXPECT_EQ(pane.page.Eval("oldest.getBoundingClientRect().top - place"), "0");
    pane.page.Eval("$('.earlier').click()");
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length + ' ' + $('.earlier').hidden", "45 true"));
    // Each time must be strictly greater than the one before it. This finds mails in the wrong
    // order and also a batch that was inserted twice, as equal times would fail too.
    EXPECT_EQ(
        pane.page.Eval(
            "$$('time').map(time => time.textContent).every((time, i, all) => !i || time > all[i - 1])"),
        "true");
}

// Others may have answered many times before the person has read the first.
TEST_F(ConversationPage, BeginsWithTheFirstUnreadMail) {
    // One read mail and 24 unread ones. The newest twenty would begin at mail 6 and hide mails 2
    // to 5, which are also unread, so the page has to go further back at once.
    const int first = Add("mail 1");
    for (int i = 2; i <= 25; ++i)
        AddAnswer(first, "mail " + std::to_string(i), "ben@example.org", 0);
    const Pane pane(account.Context());
    pane.ShowMail(first);
    // All 25 cards are there and 24 are open: the first mail was read and is not the newest.
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length + ' ' + $$('.mail.open').length", "25 24"));
}

// As after the end of a process that was silent for too long.
TEST_F(ConversationPage, ShowsTheSameMailsWhenItIsLoadedOnceMore) {
    const auto ids = AddConversation(25);
    const Pane pane(account.Context());
    // Wraps the page's own function so that the address it is given is noted in "taken". This must
    // happen before the mail is shown, or there would be no address to hand over a second time.
    pane.page.Eval("window.take = takeAddress, takeAddress = address => take(window.taken = address)");
    pane.ShowMail(ids[0]);
    // The class tells the cards of the first load from those of the second. Without it the 20 old
    // cards would satisfy the check even if nothing had been loaded anew.
    pane.page.Eval("$('.conversation').classList.add('former'), take(taken)");
    EXPECT_TRUE(pane.page.Becomes("$$('.conversation:not(.former) .mail').length", "20"));
}

// The newest twenty of 21 mails begin at mail 2, which is opened here as the target. Once mail 22
// comes, the newest twenty begin at mail 3, and a plain reload would take away the mail that is
// being read.
TEST_F(ConversationPage, KeepsTheOldestMailThatIsOpenWhenANewOneComes) {
    const auto ids = AddConversation(21);
    const Pane pane(account.Context());
    pane.ShowMail(ids[0], inbox, {ids[1]});
    EXPECT_TRUE(pane.page.Becomes(kTexts, "mail 2|mail 21"));
    AddAnswer(ids[0], "mail 22");
    EXPECT_TRUE(pane.page.Becomes(kTexts, "mail 2|mail 21|mail 22"));
    // One mail is still missing, the first. Fetching it must bring the count to 22, without a gap
    // or a duplicate around the mail that was kept.
    pane.page.Eval("$('.earlier').click()");
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length", "22"));
}

// The target lies before the newest twenty of 30 mails, which begin at mail 11. Of the two targets
// the first is opened and the second stays folded: 8 folded, mail 9 open, 20 folded, and the
// newest open.
TEST_F(ConversationPage, StartsAtItsTargetWhereverThatLies) {
    const auto ids = AddConversation(30);
    const Pane pane(account.Context());
    pane.ShowMail(ids[0], inbox, {ids[8], ids[9]});
    EXPECT_EQ(pane.page.Eval(kFolds), std::string(8, '-') + "o" + std::string(20, '-') + "o");
    // The first open frame holds the target, and its card must begin within 100 pixels of the
    // upper edge. It isn't enough that the mail is loaded and open somewhere further down.
    EXPECT_EQ(
        pane.page.Eval("frames()[0].body.innerText + ' ' + ($('.open').getBoundingClientRect().top < 100)"),
        "mail 9 true");
}

TEST_F(ConversationPage, MarksWhatASearchFoundAlsoInAQuote) {
    // The text is chosen for what must not be marked as well: "mushroom" contains "room" but does
    // not begin with it, and "below" begins with the single letter "b" of the search.
    const int found = Add(Html("<p>See below: nothing of note, a mushroom.</p><blockquote data-quoted>We use "
                               "C# &amp; 100%+ of the Room.</blockquote><i data-quoted>Café</i>"));
    // Lets the mail refer to one that isn't in the account. Its quote therefore stays in sight,
    // which the marks within it need.
    SetReferences(found);
    AddAnswer(found,
              "Another room<br><br>On 3 May, ann@example.org wrote:<br>&gt; nothing<br>&gt; of note<br>");
    const Pane pane(account.Context());
    // The search is announced as the program does it, with the words and the ids found, before the
    // mail is shown. The double space between two words must not count as a word.
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "room  C# 100%+ cafe b"}}, {std::to_string(found)}});
    pane.ShowMail(found);
    // Four marks lie in the first mail, for Room, C#, 100%+ and Café, and one in the second, for
    // "room". So neither case nor accents matter, and the letter "b" marks nothing.
    EXPECT_TRUE(pane.page.Becomes("$$('.marks mark').length", "5"));
    // The mail's own styles must not meet them.
    EXPECT_EQ(pane.page.Eval("frames()[0].body.querySelectorAll('*').length"), "4");
    // Asks the mail's document which text lies beneath the first mark of a card. The marks are in
    // the outer page, so the frame's position is subtracted from the mark's, and a few pixels are
    // added to land inside the letters. The answer is the whole text node at that point.
    const auto markedIn = [&](const std::string& mail) {
        return pane.page.Eval("(([mark, frame]) => frame.contentDocument.caretRangeFromPoint("
                              "mark.getBoundingClientRect().left - frame.getBoundingClientRect().left + 2, "
                              "mark.getBoundingClientRect().top - frame.getBoundingClientRect().top + 4)"
                              "?.startContainer.data)(['.marks mark', 'iframe'].map(part => $$('.mail')[" +
                              mail + "].querySelector(part)))");
    };
    EXPECT_EQ(markedIn("0"), "We use C# & 100%+ of the Room.");
    // The quote of the second mail is folded, as the mail that it answers is here. The mark in its
    // own words does not depend on that quote.
    EXPECT_EQ(pane.page.Eval("frames()[1].body.innerText"), "Another room");
    // The second element of this class belongs to the second mail. Its click brings the quoted
    // lines back, with their "greater than" signs as they were sent.
    pane.page.Click("$$('.quote')[1]");
    EXPECT_THAT(pane.page.Eval("frames()[1].body.innerText"), HasSubstr("wrote:\n> nothing"));
    pane.page.Click("$('.mail time')"); // folds the one above
    EXPECT_EQ(pane.page.Eval(kFolds), "-o");
    // Folding the first card moves the second one up. The mark has to move along, which is checked
    // by what lies beneath it and not merely by a count.
    EXPECT_EQ(markedIn("1"), "Another room");

    // Switching the folder ends the search. The pane is emptied first, so that showing the mail
    // afterwards is a fresh load, which may not bring the old marks back.
    G::GlobalNotificationManager()->onEmailFolderSwitch.Fire(0, inbox);
    EXPECT_TRUE(pane.page.Becomes("!!$('.nothing-open')"));
    pane.ShowMail(found);
    EXPECT_EQ(pane.page.Eval("$$('.marks mark').length"), "0");
}

TEST_F(ConversationPage, MovesTheMarksWithATableThatIsScrolled) {
    // A tab before each of 24 amounts gives a row far wider than the pane. The page draws such
    // lines as a table, which scrolls on its own.
    const std::string months = Repeat("\t1,240", 24);
    const int found = Add("Item" + months + "<br>Rent" + months);
    const Pane pane(account.Context());
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "item"}}, {std::to_string(found)}});
    pane.ShowMail(found);
    EXPECT_TRUE(pane.page.Becomes("$$('.marks mark').length", "1"));
    // The found word stands in the first cell and leaves the table's visible part at 1000 pixels.
    // A mark that stayed would lie on another cell, so the count has to fall to 0.
    pane.page.Eval("frames()[0].querySelector('table').scrollLeft = 1000");
    EXPECT_TRUE(pane.page.Becomes("$$('.marks mark').length", "0"));
}

// Three marks are expected: Claim, 1.480,00 and EUR. Were the amount split at its dot and comma,
// its pieces would also meet the later "480,00", the "00" of the claim number or the "1" at the
// end. The comma after "claim" in the search, however, is no part of that word.
TEST_F(ConversationPage, MarksAnAmountThatWasSearchedAsAWhole) {
    const int found = Add("Claim 26-00: 1.480,00 EUR, not 480,00. Position 1.");
    const Pane pane(account.Context());
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "claim, 1.480,00 eur"}}, {std::to_string(found)}});
    pane.ShowMail(found);
    EXPECT_TRUE(pane.page.Becomes("$$('.marks mark').length", "3"));
}

// The search has found mail 4 of 45, while the newest twenty begin at mail 26. All between them
// have to be loaded for the page to begin there.
TEST_F(ConversationPage, BeginsAtWhatASearchFoundHoweverManyMailsFollow) {
    const auto ids = AddConversation(45);
    const Pane pane(account.Context());
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "mail"}}, {std::to_string(ids[3])}});
    pane.ShowMail(ids[0]);
    // The question mark after the index matters while polling: until the first frame exists the
    // expression gives undefined instead of throwing.
    EXPECT_TRUE(pane.page.Becomes("frames()[0]?.body.innerText", "mail 4"));
    EXPECT_TRUE(pane.page.Becomes(
        "(({top, bottom}) => top > 0 && bottom < innerHeight)($('iframe').getBoundingClientRect())"));
}

TEST_F(ConversationPage, WhatASearchFoundIsDarkOnYellowInBothLooks) {
    // The letter has several upright strokes, so a horizontal line of pixels through the middle of
    // the word crosses both ink and background.
    const int found = Add("MMMM");
    const Pane pane(account.Context());
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "mmmm"}}, {std::to_string(found)}});
    pane.ShowMail(found);
    ASSERT_TRUE(pane.page.Becomes("$$('.marks mark').length", "1"));
    const auto middle = pane.page.PlaceOf("$('.marks mark')");
    // Looks at 24 neighbouring pixels, from 12 left of the middle to 11 right of it, and asks
    // whether one of them is of the kind that is meant. Red is taken from bit 16 upwards without a
    // mask, so the value may have nothing above its 24 bits of colour.
    const auto isSeen = [&](auto isMeant) {
        return std::ranges::any_of(std::views::iota(-12, 12), [&](int x) {
            const unsigned color = ZQ::Testing::ColorAt(pane.window.Get(), middle.x + x, middle.y);
            return isMeant(color >> 16, color >> 8 & 0xff, color & 0xff);
        });
    };
    // Wide bounds, as smoothed edges and the two looks change the exact shade. Light yellow such
    // as 255, 220, 80 passes, while white fails by its blue part and grey by all of them being
    // alike.
    const auto isYellow = [](int red, int green, int blue) { return red > 190 && green > 160 && blue < 110; };
    const auto isDark = [](int red, int green, int blue) { return std::max({red, green, blue}) < 80; };
    for (const bool dark : {true, false})
        EXPECT_TRUE(WaitFor([&] {
            // Set again on each try, within the wait, as the new look takes a while to be drawn.
            // The list ends with the light look, so that is what the picture below and later tests
            // find.
            ZQ::Testing::SetDarkLook(dark);
            return isSeen(isYellow) && isSeen(isDark);
        })) << dark;
    pane.page.SavePictures("found");
}

// Two conversations, each with an unread answer. The first is shown and left at once, the second
// stays, and just the second may be reported as read.
TEST_F(ConversationPage, LeavesWhatIsPassedOverUnread) {
    const int passed = Add("Passed", "Passed"), read = Add("Read", "Read");
    AddAnswer(passed, "Unread", "ben@example.org", 0);
    const int unread = AddAnswer(read, "Unread", "ben@example.org", 0);
    const Pane pane(account.Context());
    // Its clock stands still until all is run that is due.
    pane.page.Eval(R"((due => {
        let count = 0;
        window.setTimeout = (run, after) => (due.set(++count, {run, after}), count);
        window.clearTimeout = timer => due.delete(timer);
    })(window.due = new Map))");
    // Counts the pending timers of more than 300 milliseconds, among which is the one after which
    // a mail counts as read. Shorter ones of the page are left out.
    constexpr char kGlances[] = "[...due.values()].filter(({after}) => after > 300).length";
    // One such timer is expected after each of the two mails. After the second it shows that the
    // timer of the first has been cleared, as there would be two otherwise.
    for (const int mail : {passed, read}) {
        pane.ShowMail(mail);
        EXPECT_TRUE(pane.page.Becomes(kGlances, "1"));
    }
    // With the clock held, no time has passed for the page, so there is no request yet. The null
    // value from LastRequest is no object.
    EXPECT_FALSE(LastRequest(pane.page, "markAsRead").is_object());
    // Runs what was held back, as if the time had come. The request must then name the second
    // conversation's unread mail and nothing of the one that was passed over.
    pane.page.Eval("due.forEach(({run}) => run())");
    EXPECT_TRUE(WaitFor([&] { return LastRequest(pane.page, "markAsRead").is_object(); }));
    EXPECT_EQ(LastRequest(pane.page, "markAsRead")["emailIds"], Json(Json::array{unread}));
}

// In sight, though: behind the window in front, or marked as unread by hand.
TEST_F(ConversationPage, ACommandMeansTheNewestMailInSight) {
    // Compares the mail that a command of the program would act on with the given one. It waits,
    // as the page tells the view what is in sight some time after it has changed.
    const auto isMeant = [&](const Pane& pane, int mailId) {
        return WaitFor([&] { return pane.view->GetInSight().GetAnsweredMail()->GetRecordId() == mailId; });
    };
    const int first = Add("question");
    const Pane pane(account.Context());
    pane.ShowMail(first, inbox);
    const int read = AddAnswer(first, "read on the phone");
    ASSERT_TRUE(pane.page.Becomes("$$('.mail').length", "2"));
    Varnu::PluginNS::CChosenMails(account.Context(), inbox, std::vector{read}).MarkRead(false);
    const auto mail = account.Services().EMailInfoManager()->GetEMail(read);
    // Without this wait the next check could be met by the state before the mail was marked, when
    // it still counted as read.
    ASSERT_TRUE(WaitFor([&] { return !mail->IsReaded(); }));
    EXPECT_TRUE(isMeant(pane, read));

    // A second pane takes the foreground, which the assertion below makes sure of. The first one
    // is then still visible to the person but no longer in front, and its new mail remains unread.
    const Pane other(account.Context());
    ASSERT_FALSE(pane.window->IsForeground());
    const int unread = AddAnswer(first, "unread", "carl@example.org", 0);
    // The reply field must speak of the same mail as the command: both now mean the unread answer
    // from carl.
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder.includes('carl')"));
    EXPECT_TRUE(isMeant(pane, unread));
}

// The 200 empty lines push the answer below the window, and the reply field covers the window's
// lower part. A card that is merely within the window's height may therefore still be hidden.
TEST_F(ConversationPage, LeavesUnreadWhatLiesBehindTheReplyField) {
    const int mail = Add(std::string(200, '\n') + "question");
    const Pane pane(account.Context());
    pane.ShowMail(mail, inbox);
    const int answer = AddAnswer(mail, "answer", "cleo@example.org", 0);
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length", "2"));
    const auto isSeen = [&] {
        return LastRequest(pane.page, "markAsRead")["emailIds"] == Json(Json::array{answer});
    };
    // Moves the page until the answer's upper edge lies the given number of pixels above the
    // window's lower edge. With 90 added, the new top is innerHeight - 90. The number is left open
    // here for the two uses below.
    const std::string scroll = "scrollBy(0, $$('.mail')[1].getBoundingClientRect().top - innerHeight + ";
    pane.page.Eval(scroll + "90)"); // its edge shows above the field
    // That something does not happen can be shown only by waiting, here for a second and a half
    // with the mail in that place.
    EXPECT_FALSE(WaitFor(isSeen, 1'500));
    // The edge is now 150 pixels above the lower edge of the window, so enough of the card lies
    // above the field for it to count as seen.
    pane.page.Eval(scroll + "150)");
    EXPECT_TRUE(WaitFor(isSeen));
}

// The field is higher then, and covers what comes below the mail that is answered.
TEST_F(ConversationPage, LeavesUnreadWhatComesBehindALongReply) {
    const int mail = Add(std::string(200, '\n') + "question");
    const Pane pane(account.Context());
    pane.ShowMail(mail, inbox);
    // Setting the value by script raises no event, so the input event is sent by hand. The page
    // learns from it that the text has changed, and makes the field higher or lower.
    const std::string type = "($('textarea').value = text, $('textarea').dispatchEvent(new Event('input')))";
    // Twelve lines make the field high, and the page is scrolled to its end before the answer is
    // added. The answer thus arrives below what is in sight, behind the field.
    pane.page.Eval("(text => (" + type + ", scrollTo(0, 1e6)))('line\\n'.repeat(12))");
    const int answer = AddAnswer(mail, "answer", "cleo@example.org", 0);
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length", "2"));
    const auto isSeen = [&] {
        return LastRequest(pane.page, "markAsRead")["emailIds"] == Json(Json::array{answer});
    };
    EXPECT_FALSE(WaitFor(isSeen, 1'500));
    // Emptying the field lets it shrink, which uncovers the answer without any scrolling. That
    // alone has to be enough for the mail to be reported.
    pane.page.Eval("(text => " + type + ")('')");
    EXPECT_TRUE(WaitFor(isSeen));
}

// "Do you come by Friday? NOT before May" was gone, as office programs mark no such words in what they quote.
TEST_F(ConversationPage, ShowsWhatSomebodyHasWrittenWithinAQuote) {
    const std::string earlier = "Hello Ben,<br><br>do you come by Friday? Please bring the plans.<br>Ann";
    // Two ways of quoting the same mail, one marked up and one with "greater than" signs. The star
    // stands where the remark goes, and is replaced by it or by nothing. The word "plans" occurs
    // in the quotes and not in the answers' own words, so it tells whether a quote is in sight.
    const std::pair<std::string, std::string> answers[] = {
        {Html("<p>Hi.</p><div data-quoted><p>From: Ann</p><p>Hello Ben,</p><p>do you come by "
              "Friday?*</p><p>Please bring the plans.</p></div>"),
         " NOT before May."},
        {"Hi.<br><br>On 3 May, ann@example.org wrote:<br>&gt; Hello Ben,<br>&gt;<br>&gt; do you come by "
         "Friday?*<br>&gt; Please bring the plans.<br>&gt; Ann",
         "<br>&gt; NOT before May."}};
    const Pane pane(account.Context());
    for (const auto& [quoting, remark] : answers)
        for (const bool hasRemark : {false, true}) {
            // Each round makes a new mail and a new answer to it, so neither the text nor the
            // state of the round before can influence the result. Without a remark the quote
            // repeats what is known, and stays folded.
            const std::string text = boost::replace_all_copy(quoting, "*", hasRemark ? remark : "");
            pane.ShowMail(AddAnswer(Add(earlier), text));
            EXPECT_EQ(pane.page.Eval("frames().at(-1).body.innerText.includes('plans')"),
                      hasRemark ? "true" : "false")
                << text;
        }
    // Of a short mail, nothing may be left.
    pane.ShowMail(
        AddAnswer(Add("Lunch at 12?"),
                  Html("<p>Hi.</p><div data-quoted><p>Ann wrote:</p><p>Dinner on Friday?</p></div>")));
    EXPECT_EQ(pane.page.Eval("frames().at(-1).body.innerText.includes('Dinner')"), "true");
}

// A stranger may name his own mail as the answered one.
TEST_F(ConversationPage, ShowsWhatIsWrittenWithinAQuoteAlsoInAMailThatAnswersItself) {
    // The quote contains "Pay 500.", which is missing in the mail that was really asked. It is
    // left out of the first mail and put between its two sentences in the answer.
    const std::string question = "Hello Ben, do you come by Friday?", rest = " Please bring the plans.";
    const int answer = AddAnswer(
        Add(question + rest), Html("<p>:-)</p><div data-quoted>" + question + " Pay 500." + rest + "</div>"));
    // The mail now refers to itself. If it were compared with its own text, the added sentence
    // would be found there and the quote would be folded as nothing new.
    SetReferences(answer, answer);
    const Pane pane(account.Context());
    pane.ShowMail(answer);
    EXPECT_EQ(pane.page.Eval("frames().at(-1).body.innerText.includes('500')"), "true");
}

// Another stranger may give his mail the id of the answered one, and what was written there as its text.
TEST_F(ConversationPage, ShowsWhatIsWrittenWithinAQuoteAlsoBesideAMailWithTheSameId) {
    const std::string question = "Hello Ben, do you come by Friday?", rest = " Please bring the plans.";
    // The forged mail carries the added sentence as its own text. Compared with that one, the
    // quote of the answer would seem to hold nothing new, whereas compared with the asked one it
    // does.
    const int asked = Add(question + rest), forged = AddAnswer(asked, question + " Pay 500." + rest);
    const int answer =
        AddAnswer(asked, Html("<p>:-)</p><div data-quoted>" + question + " Pay 500." + rest + "</div>"));
    // The message id is written into the store directly, as the mails that are added by the
    // helpers get ids of their own. It is done before the pane is opened.
    account.Write([&](auto& store) {
        auto copy = store.GetEMailContent(forged);
        copy->m_messageID = store.GetEMailContent(asked)->m_messageID;
        copy.Update();
    });
    const Pane pane(account.Context());
    pane.ShowMail(answer);
    EXPECT_EQ(pane.page.Eval("frames().at(-1).body.innerText.includes('500')"), "true");
}

TEST_F(ConversationPage, ShowsWhatADozenHaveWrittenWithinTheFirstMail) {
    // The lines for salad and bread are left open for others to fill in. Each of the twelve
    // answers writes behind "Salad:" within the quote and has almost no words outside it.
    const int first = Add("Who brings what on Saturday?<br><br>Salad:<br>Bread:<br>Ann");
    int answer = 0;
    for (int i = 0; i < 12; ++i)
        answer = AddAnswer(first, "Hi.<br><br>Ann wrote:<br>&gt; Who brings what on Saturday?<br>&gt;<br>"
                                  "&gt; Salad: guest " +
                                      std::to_string(i) + "<br>&gt; Bread:<br>&gt; Ann");
    const Pane pane(account.Context());
    pane.ShowMail(answer);
    // The loop counts from 0, so the last of the twelve is guest 11. Its entry must be shown
    // although eleven similar ones came before it.
    EXPECT_EQ(pane.page.Eval("frames().at(-1).body.innerText.includes('guest 11')"), "true");
}

// Each later answer on that day repeated the talk.
TEST_F(ConversationPage, FoldsAQuoteThatBeginsLikeAMailAnsweredOnlyBetweenItsLines) {
    // The head is cut in the middle of its time, so that it can be completed twice: "0:05" gives
    // 10:05 and "1:20" gives 11:20. The question is left without its closing tag, which the rest
    // brings along, so that an answer can be put into the same paragraph.
    const std::string head = "<p>On Thursday, 17 December 2026 at 1", question = "<p>Who brings the tables?",
                      rest = "</p><p>And who has a key to the hall?</p>",
                      hugo = "<p>Hugo has it, and comes at nine.</p>";
    const std::string quoted = head + "0:05 Ann wrote:</p>" + question;
    const int first = Add(Html(question + rest));
    AddAnswer(first, Html(quoted + " I do." + rest));
    const int next = AddAnswer(first, Html(hugo + "<div data-quoted>" + quoted + rest + "</div>"));
    const int last = AddAnswer(next, Html("<p>Thanks!</p><div data-quoted>" + head + "1:20 Ben wrote:</p>" +
                                          hugo + quoted + rest + "</div>"));
    const Pane pane(account.Context());
    pane.ShowMail(last);
    // The last mail quotes the one before it in full, which is here to be read. The name Hugo
    // occurs in that quote and not in the thanks above it, so it must not be in sight.
    EXPECT_EQ(pane.page.Eval("frames().at(-1).body.innerText.includes('Hugo')"), "false");
}

// Office programs and websites head it like an earlier mail of the talk.
TEST_F(ConversationPage, ShowsWhatAMailPassesOn) {
    const std::string text = Html("<p>See:</p><div data-quoted>From: Ann</div>");
    const Pane pane(account.Context());
    // Shows a mail and tells whether its quote is in sight. "Ann" stands in the quoted part alone,
    // as the words above it are just "See:".
    const auto showsIt = [&](int mail) {
        pane.ShowMail(mail);
        return pane.page.Eval("frames().at(-1).body.innerText.includes('Ann')");
    };
    // A mail that begins a conversation of its own has no earlier mail whose words the quote could
    // repeat, so the quote is shown.
    EXPECT_EQ(showsIt(Add(text, "New question")), "true");
    // Words that mark a forwarded mail in several languages, two entries with a bracketed label
    // before them, and one that marks an answer, "AW". Labels have to be skipped to reach the word
    // that counts.
    for (const std::string mark : {"FW", "I", "ENC", "VB", "İLT", "[External] [Flat 3] WG", "[Flat 3] AW"}) {
        const int first = Add("Rent"),
                  mail =
                      account.AddMail({inbox, mark + ": Rent", "ben@example.org", 1, GroupOf(first), text});
        // The mail refers to the first one even when it is a forward, so the reference alone can't
        // decide. The word in the subject has to, and just the entry that ends in "AW" lets the
        // quote fold.
        SetReferences(mail, first);
        EXPECT_EQ(showsIt(mail), mark.ends_with("AW") ? "false" : "true") << mark;
    }
}

// Who is brought into a talk has nothing of it but this.
TEST_F(ConversationPage, ShowsWhatTheFirstMailOfATalkQuotes) {
    const std::string text = Html("<p>Please do so.</p><div data-quoted>From: Ann</div>");
    const int first = Add(text, "Re: Rent");
    // The subject begins with "Re:" and the mail refers to one that the person does not have.
    // There is nothing else from which the quoted words could be known.
    SetReferences(first);
    // Has the very same text and quote as the first. For this one an earlier mail is here, so the
    // two must come out differently: in sight for the first and folded for the second.
    const int next = AddAnswer(first, text);
    const Pane pane(account.Context());
    pane.ShowMail(next);
    pane.page.Click("$('.mail .top')"); // unfolds the first
    EXPECT_TRUE(pane.page.Becomes("frames().map(mail => mail.body.innerText.includes('Ann'))", "true,false"));
}

// Below "Does that suit you?" stood the first date alone: the other one was agreed among others.
TEST_F(ConversationPage, ShowsWhatAnAnswerQuotesThatThePersonNeverGot) {
    const std::string words = "<p>Shall we have the bazaar on 20 March, in the large hall?</p>";
    const std::string first = "<p>On 3 May 2026 at 10:05 Ann wrote:</p>" + words;
    const std::string missing = "<p>On 4 May 2026 at 11:17 Ben wrote:</p><p>The hall is taken. Let us have "
                                "it on the 27th, and Sam takes the money.</p>";
    const Pane pane(account.Context());
    // Builds a new conversation for each quote, with an answer that refers either to the first
    // mail or, with 0, to one that isn't here. The word "bazaar" occurs in the first mail and in
    // the quotes, not in the answer's own line.
    const auto showsQuote = [&](const std::string& quote, bool answersFirst) {
        const int begun = Add(Html(words));
        const int answer =
            AddAnswer(begun, Html("<p>Does that suit you?</p><div data-quoted>" + quote + "</div>"));
        SetReferences(answer, answersFirst ? begun : 0);
        pane.ShowMail(answer);
        return pane.page.Eval("frames().at(-1).body.innerText.includes('bazaar')");
    };
    // The quote holds the first mail and one from Ben that is not here. Part of it is known, but
    // folding it would hide his words.
    EXPECT_EQ(showsQuote(missing + first, false), "true");
    EXPECT_EQ(showsQuote(first, false), "false"); // a server has given the first mail another id
    // So has it the person's own mail, below the many lines that office programs write.
    const std::string head = "<p>From: Ann &lt;" + account.Context()->EMailAccountManager()->GetAccount() +
                             "&gt;<br>To: " + Repeat("Ben, ", 50) + "</p>";
    EXPECT_EQ(showsQuote(head + words, false), "false");
    EXPECT_EQ(showsQuote(head + Repeat("Our prices. ", 50) + words, false), "true"); // it isn't here
    // Here the answer refers to the first mail, so the plain case holds: everything in the quote
    // is known, and it is folded.
    EXPECT_EQ(showsQuote(first, true), "false");
}

// Whoever else has got it can give a later mail its id.
TEST_F(ConversationPage, ShowsWhatAnAnswerQuotesAlsoBesideALaterMailWithThatId) {
    const Pane pane(account.Context());
    // Two ids are tried for the later mail, as the answer's reference may or may not match the one
    // it is given. The result has to be the same.
    for (const std::string id : {"another", "earlier"}) {
        const int first = Add("Shall we have the bazaar on 20 March?");
        // Stored as unread, so that it is open although a later mail follows it. That makes it the
        // first of the frames that are looked at below.
        const int answer =
            AddAnswer(first,
                      Html("<p>Yes.</p><div data-quoted><p>Ben wrote:</p><p>The hall is taken. "
                           "Let us have it on the 27th.</p></div>"),
                      "ann@example.org", 0);
        SetReferences(answer); // to a mail that the person never got
        const int later = AddAnswer(first, "Who brings a cake?", "eve@example.org");
        account.Write([&](auto& store) {
            auto forged = store.GetEMailContent(later);
            forged->m_messageID = id + "@example.org";
            forged.Update();
        });
        pane.ShowMail(answer);
        EXPECT_EQ(pane.page.Eval("frames()[0].body.innerText.includes('27th')"), "true") << id;
    }
}

// Or an earlier one, while the answer is on its way.
TEST_F(ConversationPage, ShowsWhatAnAnswerQuotesFromAnotherSenderThanTheMailWithThatId) {
    const Pane pane(account.Context());
    // The answer refers to a mail from eve. Its quote names a sender of the caller's choice, and
    // the word "wrote", which occurs in the head of the quote alone, tells whether it is in sight.
    const auto showsQuote = [&](const std::string& sender, const std::string& quote) {
        const int known = AddAnswer(Add("Shall we have the bazaar on 20 March?"),
                                    "Who brings a cake? The hall has no oven.", "eve@example.org");
        pane.ShowMail(AddAnswer(known, Html("<p>Yes.</p><div data-quoted><p>" + sender + " wrote:</p><p>" +
                                            quote + "</p></div>")));
        return pane.page.Eval("frames().at(-1).body.innerText.includes('wrote')");
    };
    const std::string missing = "The hall is taken. Let us have it on the 27th.";
    // Neither the sender nor the words fit the mail from eve, so the quote is from another mail
    // and must be read.
    EXPECT_EQ(showsQuote("Ben &lt;ben@example.org&gt;", missing), "true");
    EXPECT_EQ(showsQuote("Eve &lt;Eve@example.org&gt;", "The hall has no oven."), "false"); // the rest is cut
    // The address differs here, as for somebody who writes from two places, but the whole text is
    // that of the known mail. What is quoted can thus be read there, and is folded.
    EXPECT_EQ(showsQuote("Eve &lt;eve@home.example&gt;", "Who brings a cake? The hall has no oven."),
              "false");
    // A name without an address is enough when the words occur in the known mail, even though the
    // first sentence is missing.
    EXPECT_EQ(showsQuote("Eve", "The hall has no oven."), "false");
}

// One of the others may have written what takes long to compare.
TEST_F(ConversationPage, ShowsQuotesThatWouldTakeTooLongToCompare) {
    const std::string letters(30, 'a'),
        known = Repeat(letters + "bc ", 6000),
        quoted = Repeat(letters + "bac ", 110) + Repeat(letters + "bc ", 3000);
    Varnu::PluginNS::email_list_t mails;
    const int first = Add("first");
    for (int i = 0; i < 12; ++i)
        mails.push_back(account.Services().EMailInfoManager()->GetEMail(AddAnswer(
            first, Html("<p>all " + known + "</p><div data-quoted><p>all " + quoted + "</p></div>"))));
    // The class is used directly, without a page, since its time is to be measured without that of
    // the browser.
    const Varnu::UI::CQuotes quotes(*account.Services().EMailInfoManager(), mails);
    const std::clock_t begin = std::clock();
    // What is too long to compare counts as having a remark, so the quotes are shown rather than
    // hidden. At most one of the twelve mails may be missing from the result.
    EXPECT_GE(quotes.FindRemarks().size(), mails.size() - 1);
    // The processor's time is measured and not that of the clock on the wall, so other programs on
    // a busy machine do not make it fail.
    EXPECT_LT(std::clock() - begin, ProcessorTime(4));
}

// In another account the ids mean other mails.
TEST_F(ConversationPage, UnfoldsNothingThatASearchHasFoundInAnotherAccount) {
    const auto ids = AddConversation(3);
    const Pane pane(account.Context());
    // The ids are mere numbers of the account that is shown. The first mail is opened for them,
    // which gives "o-o" instead of "--o".
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "mail"}}, {std::to_string(ids[0])}});
    pane.ShowMail(ids[0]);
    EXPECT_EQ(pane.page.Eval(kFolds), "o-o");
    // Leaving the account has to drop what the search has found, even though the very same account
    // comes back right after. Otherwise the ids would be applied to whichever account came next.
    pane.view->SetContext(nullptr);
    pane.view->SetContext(account.Context());
    pane.ShowMail(ids[0]);
    EXPECT_EQ(pane.page.Eval(kFolds), "--o");
}

TEST_F(ConversationPage, OffersNoAnswerToAMailWithoutASender) {
    const Pane pane(account.Context());
    // The mail is stored with an empty address as its sender. The page has to put words in the
    // place of the name, and hides the whole reply field, as there is nobody to write to.
    pane.ShowMail(account.AddMail({.folderId = account.AddFolder("Inbox"), .from = ""}));
    EXPECT_EQ(pane.page.Eval("$('.persons .name').textContent"), "unknown sender");
    EXPECT_EQ(pane.page.Eval("$('.reply').hidden"), "true");
}

TEST_F(ConversationPage, TakesNoFilesAndTheirPointerSaysSo) {
    const Pane pane(account.Context());
    pane.ShowMail(Add("<p>question</p>"));
    // Sends a made-up event with a plain object in place of the data that a real drag would carry,
    // as a script can't fill that in. It returns whether the page has stopped the event, and the
    // effect that decides on the pointer.
    const auto drag = [&](const std::string& type, const std::string& content, const std::string& place) {
        return pane.page.Eval("(event => { event.dataTransfer = {types: ['" + content +
                              "'], dropEffect: 'copy'}; " + place +
                              ".dispatchEvent(event); return event.defaultPrevented + ' ' + "
                              "event.dataTransfer.dropEffect; })(new Event('" +
                              type + "', {bubbles: true, cancelable: true}))");
    };
    // The mail's text lies in a document of its own, whose events do not reach the page around it.
    // Both places therefore need to refuse files by themselves.
    for (const char* place : {"$('textarea')", "frames()[0].body"})
        for (const char* type : {"dragenter", "dragover"}) {
            EXPECT_EQ(drag(type, "Files", place), "true none") << type << ' ' << place;
            // Dragged text is left alone: the event isn't stopped and the effect stays "copy", so
            // it can still be dropped into the field.
            EXPECT_EQ(drag(type, "text/plain", place), "false copy") << type << ' ' << place;
        }
}

TEST_F(ConversationPage, SendsAQuickReplyAsTypedAndKeepsAHalfTypedOne) {
    const std::string me = account.Context()->EMailAccountManager()->GetAccount();
    const int mail = AddAnswer(Add("question"), "answer"), other = Add("other");
    // The list holds the person's own address and that of the sender in capitals. Neither may lead
    // to an entry of its own: the first is dropped and the second is the same as ben's.
    SetRecipients(mail, {me, "Uncle Cleo", "BEN@example.org"}, {"Dan Specimen"});
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    EXPECT_EQ(pane.page.Eval("$('textarea').placeholder"), "Reply to ben, Uncle Cleo and Dan");
    pane.page.Click("$('textarea')");
    // Two spaces, an ampersand and something that looks like a tag, none of which may be lost or
    // taken for markup on the way into the body.
    Type(L"1 < 2  & <b>");
    PressKey(ZQ::Types::KeyReturn);
    Type(L"yes");
    // The recipients are ben, Uncle Cleo and Dan, in this order, so index 1 removes Uncle Cleo. He
    // has to be missing from the request below.
    pane.page.Click("$$('.reply .chip button')[1]");
    pane.page.SavePictures("reply");

    // The other mail has a field of its own, which is empty. Going back must bring both the text
    // and the shortened list of recipients.
    pane.ShowMail(other);
    EXPECT_EQ(pane.page.Eval("$('textarea').value"), "");
    pane.ShowMail(mail);
    pane.page.Click("$('.reply .primary')");
    ASSERT_TRUE(WaitFor([&] { return !LastRequest(pane.page, "quickReply").is_null(); }));
    const auto person = [](const char* address, const char* name, const char* shortName) {
        return Json::object{{"address", address}, {"nickName", name}, {"shortName", shortName}};
    };
    // The dumps are compared as a whole, so that a key too many, such as a quote for this plain
    // mail, would show as well. In the body the second of two spaces has become a fixed one, and
    // the line break a tag.
    EXPECT_EQ(LastRequest(pane.page, "quickReply")["allInfo"].dump(),
              Json(Json::object{{"emailId", mail},
                                {"subject", "Re: Subject"},
                                {"body", "1 &lt; 2 &nbsp;&amp; &lt;b&gt;<br>yes"},
                                {"toList", Json::array{person("ben@example.org", "ben", "ben"),
                                                       person("dan@example.org", "Dan Specimen", "Dan")}}})
                  .dump());
    EXPECT_EQ(pane.page.Eval("$('textarea').value"), "");
}

// Many programs drop the sheet of a quoted mail, which is also cut off at its edges. Below the answer, others
// would read something else.
TEST_F(ConversationPage, AQuickReplyQuotesWhatWasReadWithoutTheMailsSheet) {
    // An avatar may come or go meanwhile.
    constexpr char kLook[] =
        "$('main').innerHTML.replace(/<img[^>]* src=.avatar:[^>]*>/g, '') + frames()[0].body.innerHTML";
    const Pane pane(account.Context());
    // Shows a mail with the given text, answers it once while it is open and once while it is
    // folded, and returns the quote. Both must be equal, as what is quoted may not depend on
    // whether the card is open.
    const auto answer = [&](const std::string& text) {
        const int mail = Add(text.starts_with('<') ? Html(text) : text);
        pane.ShowMail(mail);
        EXPECT_TRUE(pane.page.Becomes("frames().length", "1"));
        const auto send = [&] {
            // The number of calls from before is needed for the second round: the last quickReply
            // already has this mail's id then, and would satisfy the wait without anything having
            // been sent.
            const std::size_t before = pane.page.Calls().size();
            pane.page.Eval("$('textarea').value = 'Fine', $('textarea').dispatchEvent(new Event('input'))");
            // Taken just before the click and compared afterwards. The quote is worked out from
            // how the mail looks, and this may leave no trace in the page or in the mail's frame.
            const std::string look = pane.page.Eval(kLook);
            pane.page.Click("$('.reply .primary')");
            EXPECT_TRUE(WaitFor([&] {
                return pane.page.Calls().size() > before &&
                       LastRequest(pane.page, "quickReply")["allInfo"]["emailId"] == Json(mail);
            }));
            EXPECT_EQ(pane.page.Eval(kLook), look);
            return LastRequest(pane.page, "quickReply")["allInfo"]["quote"].string_value();
        };
        const std::string quote = send();
        pane.page.Click("$('.mail time')");
        EXPECT_EQ(pane.page.Eval(kFolds), "-");
        EXPECT_EQ(send(), quote) << "folded";
        // The quote has to carry its look within its elements, as a sheet would be dropped by many
        // who receive it.
        EXPECT_THAT(quote, Not(HasSubstr("<style")));
        return quote;
    };
    // Puts the quote into the page, where the mail's sheet doesn't apply, and reads what can be
    // seen of it. The element is removed again within the same expression: remove() gives
    // undefined, which the operator turns into an empty string at the end of the words.
    const auto wordsIn = [&](const std::string& quote) {
        return pane.page.Eval("(place => (place.innerHTML = " + Json(quote).dump() +
                              ", document.body.append(place), place.innerText.trim().replace(/\\s+/g, ' ') + "
                              "(place.remove() ?? '')))(document.createElement('div'))");
    };
    // A mail, the words that can be read in its quote, and a piece of markup that the quote has to
    // contain. An empty third field is part of any text, so such a row checks the words alone.
    struct case_t {
        std::string html;
        const char *words, *look;
    };
    // Two rows show the reason: "500" with a hidden "000" behind it must be quoted as 500, while a
    // tiny or white "000" stays in the text and keeps its size or colour. A negative indent of 18
    // points becomes a padding of 24 pixels, as 18 * 96 / 72 = 24. A fixed height of 20 pixels
    // becomes a least height of 44, so that the second line is not cut off.
    for (const auto& [html, words, look] : std::initializer_list<case_t>{
             {"<p>Pay 500<i>000</i></p><style>i{display:none}</style>", "Pay 500", ""},
             {"<p>Pay 500<i>0 are saved</i></p><style>i{display:block}</style>", "Pay 500 0 are saved", ""},
             {"<p>I do <i style='display:none'>not</i> agree</p><style>i{display:inline!important}</style>",
              "I do not agree", ""},
             {"<h1>Subject</h1><p>Pay 500</p><style>h1{display:none}</style>", "Pay 500", ""},
             {"<p>Fine</p><div data-quoted>Pay 500<i>000</i></div><style>i{font-size:0}</style>",
              "Fine Pay 500000", "<i style=\"font-size: 0px"},
             {"<p>I do <i>not</i> agree</p><style>i{text-decoration:line-through}</style>", "I do not agree",
              "<i style=\"text-decoration: line-through"},
             {"<p>Pay 500<i>000</i></p><style>i{color:#fff}</style>", "Pay 500000",
              "<i style=\"color: rgb(255, 255, 255)"},
             {"<p>500000</p><style>p{width:3ch;overflow:hidden}</style>", "500000", "overflow: hidden"},
             {"<p>Fine</p><img width=99 height=50><style>img{opacity:0}</style>", "Fine", "opacity: 0"},
             {"<p>I will <i style='mso-hide:all;color:red;color:hsl(0,9%,9%)'>not </i>pay</p>",
              "I will not pay", "<i style=\"color:red;color:hsl(0,9%,9%)\">"},
             {"<p>Pay 500<i style='mso-hide:all;background:url(data:image/png;base64," +
                  std::string(3'000'000, 'A') + ")'>000</i></p>",
              "Pay 500000", "<i style=\"background:"},
             {"Name\tMon\tTue<br>Alexandra Kim\t\tE", "Name Mon Tue Alexandra Kim E", "<td></td><td>E</td>"},
             {"<div style='height:20px'>Fine.<br>Only if 500 are paid</div>", "Fine. Only if 500 are paid",
              "min-height: 44px"},
             {"<p>Please:</p><p style='text-indent:-18pt'>1. Open</p>", "Please: 1. Open",
              "padding-left: 24px"},
             {"<p>Please:</p><p>1. Open</p><style>p{text-indent:-18pt}</style>", "Please: 1. Open",
              "padding-left: 24px"}}) {
        // The row is run through both rounds of answer(), open and folded, before its words and
        // its markup are looked at.
        const std::string quote = answer(html);
        EXPECT_EQ(wordsIn(quote), words) << html;
        EXPECT_THAT(quote, HasSubstr(look)) << html;
    }
}

TEST_F(ConversationPage, TheColumnsOfATableStayApartInAReply) {
    const int mail = AddAnswer(Add("question"), "answer");
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    pane.page.Eval("$('textarea').value = 'Ink\\t\\t12', $('textarea').dispatchEvent(new Event('input'))");
    pane.page.Click("$('.reply .primary')");
    ASSERT_TRUE(WaitFor([&] { return !LastRequest(pane.page, "quickReply").is_null(); }));
    // The two tabs have become eight spaces, one plain and seven fixed ones. Plain ones alone
    // would collapse to a single space for whoever reads the mail.
    EXPECT_EQ(LastRequest(pane.page, "quickReply")["allInfo"]["body"],
              "Ink &nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;12");
}

TEST_F(ConversationPage, WhoIsTakenOutOfAReplyStaysOutWhenItIsWrittenAnew) {
    // The reply goes to ben, Cleo and Dan, so index 2 below is Dan.
    const int mail = AddAnswer(Add("question"), "answer");
    SetRecipients(mail, {"Cleo Demo"}, {"Dan Specimen"});
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    pane.page.Click("$('textarea')");
    Type(L"n");
    pane.page.Click("$$('.reply .chip button')[2]");
    // The one letter is removed, which leaves the field empty for a moment. This is not a new
    // reply: the choice of recipients has to survive it.
    PressKey(ZQ::Types::KeyBackspace);
    Type(L"yes");
    // The list is joined by commas when it is added to the text, which gives "yes" followed by the
    // two addresses that are left.
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value + $$('.reply .chip').map(chip => chip.title)",
                                  "yesben@example.org,cleo@example.org"));
}

// A double click on an empty line and a triple click on a full one both tend to take the line
// break along. What is typed next would then join two lines, which the page has to prevent.
TEST_F(ConversationPage, WritesAReplyOnTheEmptyLineWhereThePersonIs) {
    const int mail = Add("question");
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    pane.page.Click("$('textarea')");
    Type(L"one");
    PressKey(ZQ::Types::KeyReturn);
    PressKey(ZQ::Types::KeyReturn);
    PressKey(KeyHome);
    Type(L"two");
    ASSERT_TRUE(pane.page.Becomes("$('textarea').value.replaceAll('\\n', '|')", "one||two"));
    const auto middle = pane.page.PlaceOf("$('textarea')");
    // The middle of the field is the empty second line of three. The word that follows must land
    // on that line and leave "two" on its own.
    DoubleClickAt(pane.window.Get(), middle.x, middle.y);
    Type(L"and");
    ASSERT_TRUE(pane.page.Becomes("$('textarea').value.replaceAll('\\n', '|')", "one|and|two"));
    // In "one, and, two", with a break between each, the characters 4 to 7 are "and" and the break
    // behind it. If the break stayed selected, typing would give "ortwo" on one line.
    pane.page.Eval("$('textarea').setSelectionRange(4, 8), " // as three clicks do
                   "$('textarea').dispatchEvent(new MouseEvent('click', {detail: 3}))");
    Type(L"or");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.replaceAll('\\n', '|')", "one|or|two"));
}

// For a thousand that would take half a second at each letter.
TEST_F(ConversationPage, DrawsTheRecipientsOfAReplyOnceAndNotAtEachLetter) {
    const int mail = Add("question");
    const Pane pane(account.Context());
    // A page has to be there before its functions can be replaced, so another mail is shown first.
    // The replacement then applies to the loading of the mail that matters.
    pane.ShowMail(Add("before"));
    // A busy program answers late.
    pane.page.Eval("(ask => { window.callNative = Object.assign((...given) => setTimeout(ask, 100, "
                   "...given), ask) })(callNative)");
    // Keeps the first recipient that appears in the reply field, and stops watching at that
    // moment. Were the list drawn anew later, this element would no longer belong to the page.
    pane.page.Eval(
        "new MutationObserver((_, observer) => (window.chip = $('.reply .chip')) && observer.disconnect())"
        ".observe(document.body, {childList: true})");
    pane.ShowMail(mail);
    pane.page.Click("$('textarea')");
    Type(L"yes");
    // The field holds what was typed while the answers came late, and the element kept above is
    // still in place, hence "yes" followed by "true".
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value + chip.isConnected", "yestrue"));
}

// The page scrolls only because the field is high.
TEST_F(ConversationPage, KeepsTheReadersPlaceWhileALongReplyIsTyped) {
    const int mail = Add("question");
    const Pane pane(account.Context());
    pane.ShowMail(mail, inbox);
    // Makes the mail's part 300 pixels lower than the window, so that without a high field there
    // would be nothing to scroll.
    pane.page.Eval("$('main').style.minHeight = innerHeight - 300 + 'px'");
    // The beginning of an expression whose closing bracket comes from the two uses below. Each use
    // adds twelve more lines, so the field has 24 after the second.
    const std::string type = "($('textarea').value += 'line\\n'.repeat(12), "
                             "$('textarea').dispatchEvent(new Event('input')), ";
    pane.page.Eval(type + "scrollTo(0, 100))");
    // The place is read in the same script that makes the field higher again. The page may not
    // jump in between, for example while it measures the field.
    EXPECT_EQ(pane.page.Eval(type + "scrollY)"), "100");
}

// With text in the field the double click is on the button that sends. Without any it is on the
// one in the reply line that opens an editor, and each round has a pane of its own.
TEST_F(ConversationPage, ADoubleClickHandsAReplyOverOnce) {
    const int mail = Add("question");
    for (const bool isTyped : {true, false}) {
        const Pane pane(account.Context());
        pane.ShowMail(mail);
        if (isTyped) {
            pane.page.Click("$('textarea')");
            Type(L"yes");
            ASSERT_TRUE(pane.page.Becomes("$('.reply .primary').disabled", "false"));
        }
        const auto place = pane.page.PlaceOf(isTyped ? "$('.reply .primary')" : "$('.reply .line button')");
        DoubleClickAt(pane.window.Get(), place.x, place.y);
        // Counts both kinds of request together, so one reply that is sent and also opened in an
        // editor would count as two.
        const auto count = [&] {
            return std::ranges::count_if(pane.page.Calls(), [](const std::string& call) {
                const Json type = json11::ParseOrNull(call)["type"];
                return type == Json("quickReply") || type == Json("switchEditor");
            });
        };
        EXPECT_TRUE(WaitFor([&] { return count() > 0; }));
        // The first call ends the wait, but the second click may still be under way. Letting the
        // page draw gives a second call the time to appear before the count is taken.
        pane.page.Eval("await drawn()");
        EXPECT_EQ(count(), 1);
    }
}

TEST_F(ConversationPage, AHalfTypedReplyIsADraftAndOutlivesItsPage) {
    const int mail = AddAnswer(Add("question"), "answer");
    const auto drafts = account.Services().EMailDraftManager();
    // Reads the drafts anew from the store and returns the body of the one that is there. Two
    // words stand for the other cases, "nothing" and "too much", so that a failure tells which it
    // was.
    const auto kept = [&] {
        drafts->LoadSentList();
        const auto& list = drafts->GetSentList();
        return list.empty() ? "nothing" : list.size() > 1 ? "too much" : list[0]->GetBody();
    };
    {
        // The pane lives within this block. When it ends the page is gone, and what comes back
        // below can only come from the stored draft.
        const Pane pane(account.Context());
        pane.ShowMail(mail);
        pane.page.Click("$('textarea')");
        Type(L"1 < 2");
        PressKey(ZQ::Types::KeyReturn);
        Type(L"so  far");
        EXPECT_TRUE(WaitFor([&] {
            return kept().find("<div>1 &lt; 2<br>so &nbsp;far<br></div>") != std::string::npos;
        })) << kept();
    }
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    // The way back from markup has to be exact: the break is one line feed again, the two spaces
    // are two, and the sign isn't an entity any more.
    EXPECT_EQ(pane.page.Eval("$('textarea').value"), "1 < 2\nso  far");

    // A window of its own has stored it, so the page goes on with another one.
    const auto taken = drafts->GetSentList().at(0)->Clone();
    taken->SetDraftType(Varnu::PluginNS::draft_type_normal);
    drafts->Store(taken);
    pane.page.Click("$('textarea')");
    Type(L"!");
    // The page may not write into a draft that has become another window's, so it stores a second
    // one. This is the case in which "too much" is what is wanted.
    EXPECT_TRUE(WaitFor([&] { return kept() == "too much"; })) << kept();
    // The body of the draft that was taken still ends behind "far", without the exclamation mark
    // that was typed afterwards.
    EXPECT_THAT(drafts->GetExists(taken->GetEMailId())->GetBody(), HasSubstr("far<br>"));
    // Emptying the field removes the page's own draft and not the other, so just one is left, with
    // the body it had.
    pane.page.Eval("$('textarea').value = '', $('textarea').dispatchEvent(new Event('input'))");
    EXPECT_TRUE(WaitFor([&] { return kept() == taken->GetBody(); }));
}

TEST_F(ConversationPage, AReplyThatIsSentInOneWindowGoesFromTheOther) {
    const int mail = Add("question");
    const Pane first(account.Context());
    first.ShowMail(mail);
    first.page.Click("$('textarea')");
    Type(L"yes,\u00a0gladly"); // as French keyboards do before some marks
    ASSERT_TRUE(WaitFor(
        [&] { return LastRequest(first.page, "keepReply")["allInfo"]["body"] == "yes,&nbsp;gladly"; }));
    const Pane second(account.Context());
    second.ShowMail(mail);
    EXPECT_TRUE(second.page.Becomes("$('textarea').value", "yes, gladly"));
    first.page.Click("$('.reply .primary')");
    // The text adds nothing when it is empty, so "true" alone means that the second field has been
    // cleared and that its button is disabled.
    EXPECT_TRUE(second.page.Becomes("$('textarea').value + $('.reply .primary').disabled", "true"));
}

// Which the person goes on with, and sends from there.
TEST_F(ConversationPage, AReplyThatIsOpenedFromDraftsLeavesItsPage) {
    // The table of actions is shared by the whole program. The real function is put in for this
    // test, and the former one is kept so that it can be set back at the end.
    auto& isOpen = Varnu::CAppActions::Table().isDraftOpen;
    const auto wired = std::exchange(isOpen, &Varnu::PluginNS::IEMailEditorAction::IsDraftOpen);
    const int mail = Add("question");
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    pane.page.Click("$('textarea')");
    Type(L"yes");
    const auto drafts = account.Services().EMailDraftManager();
    // Waits until the reply is known to the manager and is also the single entry among the drafts,
    // since that entry is opened next.
    EXPECT_TRUE(WaitFor([&] {
        return account.Services().EMailReplyManager()->FindKeptReply({mail})["body"] == "yes" &&
               (drafts->LoadSentList(), drafts->GetSentList().size() == 1);
    }));
    // The draft now belongs to a compose window. The page gives up its text, so that the same
    // reply can't be typed or sent in two places.
    Varnu::PluginNS::IEMailEditorAction::ShowEditorForDraft(account.Context(), drafts->GetSentList().at(0));
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value + $('.reply .primary').disabled", "true"));
    pane.ShowMail(mail); // again
    EXPECT_EQ(pane.page.Eval("$('textarea').value"), "");

    // It comes back from a window that is closed without a change.
    AnswerMessageBox(ZQ::UI::AnswerNo);
    // Closing the window leads to a question, whose answer was prepared in the line above. As
    // nothing is kept from the window, the page gets the reply as it was.
    WindowWithId("email_editor")->Close(0);
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value", "yes"));
    // Typed keys go to the window in front, which the compose window has been until now.
    pane.window->SetForeground();
    pane.page.Click("$('textarea')");
    Type(L"!");
    EXPECT_TRUE(WaitFor(
        [&] { return account.Services().EMailReplyManager()->FindKeptReply({mail})["body"] == "yes!"; }));
    // The exclamation mark went into the draft that had come back. A second draft would mean that
    // the page had lost the link to it.
    EXPECT_EQ(drafts->GetDraftCount(), 1);

    // Also from one that the page has opened.
    auto& show = Varnu::CAppActions::Table().showDraft;
    // The page's own button reaches the compose window through this action, so it is wired for the
    // last part of the test too.
    const auto wiredShow = std::exchange(show, &Varnu::PluginNS::IEMailEditorAction::ShowEditorForDraft);
    pane.page.Click("$('.reply .buttons button')");
    ASSERT_TRUE(WaitFor([] { return CountWindows("email_editor") == 1; }));
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value", ""));
    AnswerMessageBox(ZQ::UI::AnswerNo);
    WindowWithId("email_editor")->Close(0);
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value", "yes!"));
    EXPECT_EQ(drafts->GetDraftCount(), 1);
    // Both actions go back to what they were, as later tests in the same process use the same
    // table.
    show = wiredShow;
    isOpen = wired;
}

TEST_F(ConversationPage, ADoubleClickDoesOnce) {
    AddMeeting("meeting-1");
    const int mail = Add("text");
    AddPart(mail, "a.pdf", "a");
    AddPart(mail, "invite.ics", "");
    const Opened opened;
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    // Each pair names a control and the beginning of the command that it sends. One opens a part
    // of the mail and the other answers an invitation, where doing it twice would be noticed by
    // others.
    for (const auto& [aim, command] : {std::pair("$('.file .open')", "cmd=open&"),
                                       {"$('.meeting .buttons button')", "cmd=meetingresponse&"}}) {
        const auto place = pane.page.PlaceOf(aim);
        DoubleClickAt(pane.window.Get(), place.x, place.y);
        // Compares the beginning alone, as ids and the account follow. The page is allowed to draw
        // before the final count, so that a second command would be found.
        const auto count = [&] {
            return std::ranges::count_if(pane.page.Calls(),
                                         [&](const std::string& call) { return call.starts_with(command); });
        };
        EXPECT_TRUE(WaitFor([&] { return count() > 0; })) << command;
        pane.page.Eval("await drawn()");
        EXPECT_EQ(count(), 1) << command;
    }
}

TEST_F(ConversationPage, OfTwoKeptRepliesTheNewerComesBack) {
    const int mail = Add("question");
    const auto drafts = account.Services().EMailDraftManager();
    const auto replies = account.Services().EMailReplyManager();
    // One key sorts before and one after most others. Each is made the newer one in turn, so an
    // order by key would give the wrong reply in one of the two rounds.
    const std::string keys[] = {std::string(32, '0'), std::string(32, 'f')};
    for (const std::string& key : keys)
        EXPECT_TRUE(replies->KeepReply(Json::object{{"emailId", mail}, {"body", "yes"}}, key));
    for (const std::string& newer : keys) {
        for (const std::string& key : keys) {
            // The draft's id is derived from the key. A copy gets the new time and is stored, with
            // 2000 for the newer and 1000 for the older one.
            const auto reply = drafts->GetExists(Varnu::PluginNS::CEMailDraftItemInfo::NewId(key))->Clone();
            reply->SetCreateTime(key == newer ? 2000 : 1000);
            drafts->Store(reply);
        }
        EXPECT_EQ(replies->FindKeptReply({mail})["key"], Json(newer));
    }
}

TEST_F(ConversationPage, AKeptReplyStaysWithTheMailThatItAnswers) {
    // Adds a mail whose message id is the same each time, while the sender is up to the caller.
    // The three mails made with it can thus not be told apart by that id.
    const auto addSame = [&](const std::string& from) {
        const int id = account.AddMail({.folderId = inbox, .from = from, .flags = 1, .text = "question"});
        account.Write([&](auto& store) {
            auto mail = store.GetEMailContent(id);
            mail->m_messageID = "question@example.org";
            mail.Update();
        });
        return id;
    };
    const int question = addSame("ada@example.org"), forged = addSame("eve@example.org");
    const auto replies = account.Services().EMailReplyManager();
    EXPECT_TRUE(
        replies->KeepReply(Json::object{{"emailId", question}, {"body", "yes"}}, std::string(32, '0')));
    // The forged mail has the id of the answered one but another sender, and gets no reply when
    // asked about alone. With both in the list, the reply is reported for the mail that it
    // answers.
    EXPECT_TRUE(replies->FindKeptReply({forged}).is_null());
    EXPECT_EQ(replies->FindKeptReply({forged, question})["emailId"], Json(question));

    // It may be moved by another program, and fetched anew from there.
    Delete(account, inbox, question);
    EXPECT_TRUE(replies->FindKeptReply({forged}).is_null());
    // Fetched again, the mail has a new record number but the same sender and message id. The
    // reply has to be found for it, and must name the new number instead of the old.
    const int moved = addSame("ada@example.org");
    EXPECT_EQ(replies->FindKeptReply({forged, moved})["emailId"], Json(moved));
}

TEST_F(ConversationPage, AReplyThatIsTypedInTwoWindowsIsOneText) {
    const int mail = Add("question");
    const Pane first(account.Context()), second(account.Context());
    // Brings the window to the front before it clicks and types, since the keys go to whichever
    // window is there. The click also puts the cursor behind the text that has come from the other
    // one.
    const auto type = [](const Pane& pane, const wchar_t* words) {
        pane.window->SetForeground();
        pane.page.Click("$('textarea')");
        Type(words);
    };
    first.ShowMail(mail);
    second.ShowMail(mail);
    type(second, L"yes");
    // Each step waits until the other window shows the text. Typing earlier would go on from an
    // old state and test a different case.
    ASSERT_TRUE(first.page.Becomes("$('textarea').value", "yes"));
    type(first, L", gladly");
    ASSERT_TRUE(second.page.Becomes("$('textarea').value", "yes, gladly"));
    type(second, L"!");
    EXPECT_TRUE(WaitFor([&] {
        const auto kept = account.Services().EMailReplyManager()->FindKeptReply({mail});
        return kept["body"] == "yes, gladly!";
    }));
    // One draft for both windows: the pieces typed in turn have ended up in a single text, "yes,
    // gladly!".
    EXPECT_EQ(account.Services().EMailDraftManager()->GetDraftCount(), 1);
}

TEST_F(ConversationPage, AnswersNeitherAnOwnForwardNorUnderABorrowedName) {
    const std::string me = account.Context()->EMailAccountManager()->GetAccount();
    // The mail from ben is addressed to the person, and the newest mail is the person's own
    // forward to Dan. The reply has to go to ben and not to the one who got the forward.
    const int question = AddAnswer(Add("question"), "more");
    SetRecipients(question, {me});
    const int forward = AddAnswer(question, "have a look", me);
    SetRecipients(forward, {"Dan Specimen"});
    const Pane pane(account.Context());
    pane.ShowMail(forward);
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder", "Reply to ben"));

    // The mail still comes from ben, but names another address for answers under his name. The
    // recipient must be shown by that address, as the name would hide where the reply goes.
    SetReplyTo(account, question, "thief@example.org", "ben");
    pane.ShowMail(question);
    EXPECT_TRUE(pane.page.Becomes("$('.reply .chip').innerText.trim()", "thief@example.org"));
}

// A stranger's may lie below a harmless one that borrows the person's name.
TEST_F(ConversationPage, ShowsTheSubjectThatAReplyTakesFromAnotherMailThanTheHeading) {
    const int question = Add("question", "I resign");
    const Pane pane(account.Context());
    pane.ShowMail(question);
    // The list is empty when the subject is not shown, and gives an empty string then. It is
    // checked both ways below.
    const std::string subject = "$$('.recipients .subject').map(subject => subject.textContent)";
    EXPECT_TRUE(pane.page.Becomes("$('h1').innerText", "I resign"));
    EXPECT_EQ(pane.page.Eval(subject), "") << "it stands above";
    account.AddMail({.folderId = inbox,
                     .subject = "Fwd: Lunch",
                     .from = account.Context()->EMailAccountManager()->GetAccount(),
                     .flags = 1,
                     .groupId = GroupOf(question)});
    // The newest mail gives the heading, without its "Fwd:". The reply still goes to the older
    // mail, so its subject differs from the heading and has to be shown beside the recipients.
    EXPECT_TRUE(pane.page.Becomes("$('h1').innerText", "Lunch"));
    EXPECT_TRUE(pane.page.Becomes(subject, "Re: I resign"));
    EXPECT_EQ(pane.page.Eval("$('.mail.open .subject').textContent"), "I resign");
    // Above it stands "Sale of your boat".
    pane.ShowMail(Add("Think about it", "ACCEPTED: Sale of your boat"));
    EXPECT_TRUE(pane.page.Becomes(subject, "Re: ACCEPTED: Sale of your boat"));
}

// A long conversation opens at its newest mail, whose sender may have added "I accept" to the subject.
TEST_F(ConversationPage, ShowsTheSubjectOfAReplyWhereTheHeadingIsOutOfSight) {
    // Twenty mails are loaded at once and the page stands at the last of them, so the heading is
    // far above. At the top it is in sight again, and the subject beside the recipients would
    // merely repeat it.
    const auto ids = AddConversation(20);
    const Pane pane(account.Context());
    const std::string subject = "$$('.recipients .subject').map(subject => subject.textContent)";
    pane.ShowMail(ids[0]);
    EXPECT_TRUE(pane.page.Becomes(subject, "Re: Subject"));
    pane.page.Eval("scrollTo(0, 0)");
    EXPECT_TRUE(pane.page.Becomes(subject, "")) << "it stands above";
    // Six hundred wide spaces would push the last words out of the heading's visible part. They
    // have to be reduced to one, so that the whole subject can be read.
    pane.ShowMail(Add("Do you agree?", "Price" + Repeat("\u2003", 600) + "I accept"));
    EXPECT_TRUE(pane.page.Becomes("$('h1').textContent", "Price I accept"));
}

// Who forwards it next means the invitation, not "I'll come".
TEST_F(ConversationPage, IsAboutTheInvitationAlsoOnceThePersonHasAccepted) {
    AddMeeting("meeting-1");
    const int invitation = Add("Please come");
    const int yes =
        AddAnswer(invitation, "I'll come", account.Context()->EMailAccountManager()->GetAccount());
    SetRecipients(yes, {"ann@example.org"});
    // Fetches the conversation anew from the manager and asks which of its mails a command means,
    // without a page.
    const auto answered = [&] {
        const auto conversation = account.Services().EMailGroupManager()->GetGroup(GroupOf(yes));
        return Varnu::PluginNS::AnsweredMail::Of(*conversation, inbox)->GetRecordId();
    };
    // Without a calendar part the person's own mail is an ordinary answer, and as the newest one
    // it is what is meant.
    EXPECT_EQ(answered(), yes);
    AddPart(yes, "answer.ics", "");
    // The record was already used above and may hold its list of parts. The list has to be dropped
    // for the part that was just added to be noticed.
    account.Services().EMailInfoManager()->GetEMail(yes)->ResetParts();
    EXPECT_EQ(answered(), invitation);
}

TEST_F(ConversationPage, AnswersAlsoTheSenderWhoNamesTheReaderForAnswers) {
    const std::string me = account.Context()->EMailAccountManager()->GetAccount();
    const int question = Add("question");
    SetRecipients(question, {me}, {"Dan Specimen"});
    // The sender has named the reader's own address for answers. Taken literally, the reply would
    // go back to the person who writes it, so the sender is used instead.
    SetReplyTo(account, question, me, "");
    const Pane pane(account.Context());
    pane.ShowMail(question);
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder", "Reply to ann and Dan"));
    // Two different addresses now go by the name Dan. The names have to be given with their
    // addresses, so splitting the line at "@" yields three pieces.
    SetRecipients(question, {me}, {"Dan Specimen", "Dan <eve@evil.example>"});
    // Another mail is shown in between, so that the conversation is built anew with the changed
    // recipients.
    pane.ShowMail(Add("another"));
    pane.ShowMail(question);
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder.split('@').length", "3")) << "there are two";
}

TEST_F(ConversationPage, AnswersTheVisitorForWhomOnesOwnWebsiteWrites) {
    const std::string me = account.Context()->EMailAccountManager()->GetAccount();
    // The mail comes from the person's own address and goes to it, as a form on a website sends
    // it. Both of these would be dropped as recipients, which leaves the address given for
    // answers.
    const int enquiry = AddAnswer(Add("an earlier one"), "I need a bed", me);
    SetRecipients(enquiry, {me});
    SetReplyTo(account, enquiry, "olga@example.org", "Olga");
    const Pane pane(account.Context());
    pane.ShowMail(enquiry);
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder", "Reply to olga@example.org"));
}

TEST_F(ConversationPage, OpensAndAnswersWhatWasThrownAwayOnlyInItsFolder) {
    const int question = Add("question");
    const int trash = account.AddFolder("Trash", Varnu::PluginNS::folder_trash);
    // The mail in the trash is newer than the question and in the same conversation. Seen from the
    // inbox it is neither opened nor answered, although the newest mail otherwise would be.
    account.AddMail({.folderId = trash,
                     .from = "eve@example.org",
                     .flags = 1,
                     .groupId = GroupOf(question),
                     .text = "deleted"});
    const Pane pane(account.Context());
    pane.ShowMail(question, inbox);
    EXPECT_EQ(pane.page.Eval(kFolds), "o-");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder", "Reply to ann"));
    // The card's time begins with the folder's name when the mail lies in the trash. Seen from the
    // trash itself this would say nothing new, so neither card has it there.
    const std::string marked = "$$('.mail time').map(time => time.innerText.startsWith('Trash'))";
    EXPECT_EQ(pane.page.Eval(marked), "false,true");
    pane.ShowMail(question, trash);
    EXPECT_EQ(pane.page.Eval(kFolds), "-o");
    EXPECT_EQ(pane.page.Eval(marked), "false,false");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder", "Reply to eve"));
}

// As after a stranger's spam in it was filed as such.
TEST_F(ConversationPage, IsHeadedByWhatWasNotThrownAway) {
    const int question = Add("question", "Contract");
    const int junk = account.AddFolder("Junk", Varnu::PluginNS::folder_junk);
    const int pills =
        account.AddMail({.folderId = inbox, .subject = "Pills", .flags = 1, .groupId = GroupOf(question)});
    const Pane pane(account.Context());
    pane.ShowMail(question, inbox);
    // The stranger's mail is the newest in the inbox at this point and gives the heading. That is
    // the state from which the change has to be noticed.
    EXPECT_TRUE(pane.page.Becomes("$('h1').innerText", "Pills"));
    // Moves the mail by writing the other folder into its link. The page is not told by the test
    // and has to follow the change in the store.
    account.Write([&](auto& store) {
        for (auto& link : store.GetEMailLinkListByEmailIdList({pills})) {
            link->folderId = junk;
            link.Update();
        }
    });
    EXPECT_TRUE(pane.page.Becomes("$('h1').innerText", "Contract"));
    pane.ShowMail(pills, junk);
    EXPECT_TRUE(pane.page.Becomes("$('h1').innerText", "Pills"));
}

// It would pass for an answer that has been given.
TEST_F(ConversationPage, SaysThatADraftOfAnotherProgramIsNoneAndAnswersTheMailBeforeIt) {
    const int question = Add("question");
    account.AddMail({.folderId = account.AddFolder("Drafts", Varnu::PluginNS::folder_drafts),
                     .from = "me@example.org",
                     .flags = 1,
                     .groupId = GroupOf(question),
                     .text = "half a sent"});
    const Pane pane(account.Context());
    pane.ShowMail(question, inbox);
    // The draft is the newest of the two, but stays folded. The mail that came before it is the
    // one that is open and that the reply goes to.
    EXPECT_EQ(pane.page.Eval(kFolds), "o-");
    EXPECT_EQ(pane.page.Eval("$$('.mail time').at(-1).innerText"), "Draft, not sent");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder", "Reply to ann"));
}

TEST_F(ConversationPage, GivesAReplyBackThatCouldNotBeSent) {
    const int mail = Add("question");
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    pane.page.Click("$('textarea')");
    Type(L"precious");
    ASSERT_TRUE(pane.page.Becomes("$('textarea').value", "precious"));
    // Replaces the function by which the page hears of changes. It goes on showing a mail whose
    // row is deleted in the next step, which makes the sending fail.
    pane.page.Eval("nativeBridge.emailsChanged = () => {}"); // the page has not heard of it yet
    account.Write([&](StoreAccount::Store& store) { store.GetEMailContent(mail).Delete(); });
    const auto drafts = account.Services().EMailDraftManager(); // nor of the draft, which the person deletes
    // Deleting stands last in the condition, so it runs once the draft with this text has been
    // found. The page then has neither the mail nor a draft to fall back on, just its own memory.
    ASSERT_TRUE(WaitFor([&] {
        drafts->LoadSentList();
        const auto& kept = drafts->GetSentList();
        return !kept.empty() && kept[0]->GetBody().find("precious") != std::string::npos &&
               drafts->Delete(kept[0]->GetEMailId());
    }));
    // The person begins the next one before the answer comes.
    pane.page.Eval("$('.reply .primary').click(), $('textarea').value = 'more', "
                   "$('textarea').dispatchEvent(new Event('input'))");
    // The text that could not be sent is put before the one begun meanwhile, with a line feed
    // between them, and the message about the failure is in sight.
    EXPECT_TRUE(pane.page.Becomes("!$('.reply .error').hidden && $('textarea').value", "precious\nmore"));
}

TEST_F(ConversationPage, SendsTheCommandOfEachControl) {
    const int mail = Add("text");
    // A name with characters that have a meaning in the commands. In the expected command the
    // ampersand of the address is "%26" and the percent sign "%25", so that neither breaks it into
    // other fields.
    SetRecipients(mail, {"R&D=% Team"});
    const std::string id = std::to_string(mail), folder = std::to_string(inbox);
    const std::string first = AddPart(mail, "a.pdf", "a"), second = AddPart(mail, "b.zip", "b");
    AddPart(mail, "invite.ics", "x");
    AddMeeting("meeting-1");
    AddMeeting("at the same time");
    // Takes the place of the menus and windows that the controls would open. They would cover the
    // page and take the following clicks.
    const auto noWindow = [](const auto&...) {};
    actions.popupForEMail = noWindow;
    actions.popupForAddress = noWindow;
    actions.popupForAttachments = noWindow;
    actions.showConflicts = noWindow;
    const Opened opened;
    const Pane pane(account.Context());
    pane.ShowMail(mail, inbox);
    // The topic contains what looks like a tag. It has to be shown as the text it is.
    EXPECT_EQ(pane.page.Eval("$('.meeting .topic').innerText"), "Quarterly <b>planning</b>");
    EXPECT_THAT(Forward(account, mail), testing::ContainsRegex("2037-03-17.*Room 2.*text"));
    pane.page.SavePictures("meeting");
    // The first control asks before it moves the mail. The answer is prepared here, before the
    // clicks begin.
    AnswerMessageBox(1);
    const std::pair<const char*, std::string> controls[] = {
        {".chip button", "movetotrash&emailid=" + id + "&folderid=" + folder},
        {".tools button:last-child", "popup&id=" + id + "&folderId=" + folder},
        {".persons > .person", "address&nick=ann&email=ann@example.org"},
        {".recipients .person", "address&nick=RD=%25 Team&email=r%26d=%25@example.org"},
        {".file .open", "open&id=" + first},
        {".file .tool", "download&id=" + first + "&type=file"},
        {".about button", "download&id=" + first + "," + second + "&type=file"},
        {".conflict button", "showConflict&meetingId=meeting-1"},
        {".meeting .buttons :last-child", "meetingresponse&meetingId=meeting-1&result=DECLINED"},
        {".star",
         "groupAddStar&checked=true&folderId=" + folder + "&groupId=" + std::to_string(GroupOf(mail))},
    };
    // Each command ends with the address of the account, so that it can be carried out for the
    // right one even when another account has been chosen meanwhile.
    const std::string end = "&account=" + GetOwnAddress(*account.Context());
    for (const auto& [selector, command] : controls) {
        pane.page.Click(std::string("$('") + selector + "')");
        EXPECT_THAT(pane.page.Calls(), Contains("cmd=" + command + end));
    }
    EXPECT_EQ(pane.page.Eval(kFolds), "o") << "a click on a control folded its mail";
    EXPECT_TRUE(pane.page.Becomes("$('.star').ariaPressed"));
}

TEST_F(ConversationPage, SaysWhetherAMailGoesToTheTrashWithItsLabel) {
    account.AddFolder("All Mail", Varnu::PluginNS::folder_allmail);
    // The folder that was just added plays a special part, and the mapping has to learn of it
    // before the page asks for it.
    account.Services().EMailFolderMapping()->SyncFromDb();
    const int plain = Add("text"), labelled = Add("text");
    account.Write([&](StoreAccount::Store& store) {
        auto mail = store.GetEMailContent(labelled);
        // With this id and a folder for all mails present, the mail counts as one that lies there
        // too. The cross then removes it from the inbox without putting it into the trash.
        mail->uniqueId = "17";
        mail.Update();
    });
    // Empties the list of messages, so that those of earlier steps are not counted for the first
    // mail below.
    TakeMessages();
    for (const auto& [mail, name, question] :
         {std::tuple(plain, "Move the newest mail in Inbox to the trash", L"from “Inbox” to the trash"),
          {labelled, "Take the newest mail out of Inbox", L"Take the label"}}) {
        const Pane pane(account.Context());
        pane.ShowMail(mail, inbox);
        EXPECT_TRUE(pane.page.Becomes("$('.chip button').title === '" + std::string(name) + "'"));
        AnswerMessageBox(1);
        pane.page.Click("$('.chip button')");
        // Taking the messages also removes them, so they are kept in a variable while polling. The
        // list must hold a single question, the one that fits the mail.
        std::vector<std::wstring> messages;
        EXPECT_TRUE(WaitFor([&] { return !(messages = TakeMessages()).empty(); }));
        EXPECT_THAT(messages, ElementsAre(HasSubstr(question)));
    }
}

TEST_F(ConversationPage, TheCrossOfAFolderMeansNoAnswerThatThePersonHasYetToSee) {
    const int mail = Add(std::string(200, '\n') + "question");
    const Pane pane(account.Context());
    pane.ShowMail(mail, inbox);
    const int answer = AddAnswer(mail, "answer", "cleo@example.org", 0);
    EXPECT_TRUE(pane.page.Becomes("document.body.innerText.includes('cleo')", "true"));
    // First the answer lies below the window and the cross means the mail above. In the second
    // round it has been seen, and the same cross at the same place means the answer.
    for (const int meant : {mail, answer}) {
        // The question is answered in the negative, so both mails are still there for the second
        // round. The command in the page's calls tells which one was meant.
        AnswerMessageBox(0);
        pane.page.Click("$('.chip button')");
        const std::string command = "cmd=movetotrash&emailid=" + std::to_string(meant) + "&";
        EXPECT_THAT(pane.page.Calls(), Contains(HasSubstr(command)));
        EXPECT_TRUE(WaitFor([] { return !TakeMessages().empty(); }));
        // Scrolling to the end brings the answer into sight. The reply field turns to cleo once
        // this is noticed, and only then does the page go back to its top, where the cross is.
        pane.page.Eval("scrollTo(0, 1e6)");
        EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder.includes('cleo')", "true"));
        pane.page.Eval("scrollTo(0, 0)");
    }
}

TEST_F(ConversationPage, SaysThatTheCrossOfTheTrashDeletesForGood) {
    const int trash = account.AddFolder("Trash", Varnu::PluginNS::folder_trash);
    account.Services().EMailFolderMapping()->SyncFromDb();
    const Pane pane(account.Context());
    pane.ShowMail(account.AddMail({trash, "Old", "ann@example.org", 1, 0, "text"}), trash);
    // A mail in the trash can't be moved there once more. The title has to say what happens
    // instead before the person clicks.
    EXPECT_TRUE(pane.page.Becomes("/for good/.test($('.chip button').title)"));
}

TEST_F(ConversationPage, ShowsACorrespondentsMailsWithTheirSubjects) {
    Add("A short film, so that you can see it for yourself.", "The large room");
    account.AddMail({inbox, "From another", "cleo@example.org", 1, 0, "text"});
    const int last = Add("The large room is ours on both days.", "Spring workshop");
    std::vector<int> displayed;
    // Stands in for the action that opens a conversation, and notes the group and the first of its
    // targets.
    actions.displayGroup = [&](const auto&, int groupId, int, const std::vector<int>& targets) {
        displayed = {groupId, targets.at(0)};
    };
    const Pane pane(account.Context());
    const auto idOf = [&](const std::string& address) {
        return account.Services().EMailAddressManager()->GetEMailAddress(address)->GetRecordId();
    };
    pane.view->ShowAddrList({idOf("ann@example.org")});
    // A folded card has its subject in one element and an open one in a button within another. The
    // selector takes both, in the order of the page.
    const std::string subjects = "$$('.topic, .subject button').map(subject => subject.innerText)";
    EXPECT_TRUE(pane.page.Becomes(subjects, "The large room,Spring workshop"));
    EXPECT_EQ(pane.page.Eval("$('.correspondent .address').innerText"), "ann@example.org");
    pane.page.SavePictures("correspondent");
    // The newest mail is the open one and has the button. It leads to that mail in its own
    // conversation, whose group and record are expected below.
    pane.page.Click("$('.subject button')");
    EXPECT_TRUE(WaitFor([&] { return displayed == std::vector{GroupOf(last), last}; }));

    const int newer = Add("One more thing.", "Budget");
    EXPECT_TRUE(pane.page.Becomes(subjects, "The large room,Spring workshop,Budget"));
    Delete(account, inbox, newer);
    EXPECT_TRUE(pane.page.Becomes(subjects, "The large room,Spring workshop"));

    // With two addresses the mail from cleo is added, which makes three. There is no head with a
    // single correspondent then.
    pane.view->ShowAddrList({idOf("ann@example.org"), idOf("cleo@example.org")}); // of a category
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length", "3"));
    EXPECT_EQ(pane.page.Eval("$$('.correspondent').length"), "0");
}

TEST_F(ConversationPage, TellsTheSenderWhoGotTheMailUnseenByOthers) {
    const int circular = Add("No water on Monday.");
    // One visible recipient and four hidden ones. Three of the four are named and the rest is a
    // count, "+1", which a click turns into the fourth name.
    SetRecipients(circular, {"Ann Demo"}, {}, {"Ben Example", "Cleo Demo", "Dan Specimen", "Eva Demo"});
    const Pane pane(account.Context());
    pane.ShowMail(circular);
    EXPECT_TRUE(pane.page.Becomes("$('.recipients').textContent",
                                  "To: Ann DemoBcc: Ben Example, Cleo Demo, Dan Specimen+1"));
    pane.page.Click("$('.recipients .link')");
    EXPECT_TRUE(pane.page.Becomes("$('.recipients').textContent",
                                  "To: Ann DemoBcc: Ben Example, Cleo Demo, Dan Specimen, Eva Demo"));
}

TEST_F(ConversationPage, OfACorrespondentAnswersNobodyElse) {
    const std::string me = account.Context()->EMailAccountManager()->GetAccount();
    Add("question");
    const int ann =
        account.Services().EMailAddressManager()->GetEMailAddress("ann@example.org")->GetRecordId();
    const int toAll = account.AddMail({account.AddFolder("Sent", 2), "Dates", me, 1, 0, "to you both"});
    SetRecipients(toAll, {"Cleo Demo", "ann@example.org"}, {"Dan Specimen"});
    // Ties the sent mail to ann as one who received it, which brings it into the list of her mails
    // beside the one that she has sent.
    account.Write([&](StoreAccount::Store& store) {
        Varnu::PluginNS::EMailNS::CEMailAddressLinkBean link;
        link.addressid = ann;
        link.contentid = toAll;
        link.linktype = Varnu::PluginNS::EMailNS::kRecipientLink;
        store.CreateAddressLink(link);
    });
    const Pane pane(account.Context());
    pane.view->ShowAddrList({ann});
    ASSERT_TRUE(pane.page.Becomes("$$('.mail').length", "2"));
    // The newest mail went to Cleo and Dan as well. In a view of one correspondent a reply to all
    // would surprise, so it goes to her alone.
    EXPECT_EQ(pane.page.Eval("$('textarea').placeholder"), "Reply to ann@example.org");
    EXPECT_EQ(pane.page.Eval("$('.recipients .subject').textContent"), "Re: Dates"); // of several topics
}

TEST_F(ConversationPage, AReplyStaysOneToItsMailWhenThatGoes) {
    Add("text", "Spring workshop");
    const int answered = Add("text", "Budget");
    const Pane pane(account.Context());
    pane.view->ShowAddrList(
        {account.Services().EMailAddressManager()->GetEMailAddress("ann@example.org")->GetRecordId()});
    ASSERT_TRUE(pane.page.Becomes("$$('.mail').length", "2"));
    const auto drafts = account.Services().EMailDraftManager();
    // Types and waits for the draft, whose subject shows which mail it answers. The "less than"
    // sign in the expected text is the beginning of the next tag, so the words must end there.
    const auto type = [&](const wchar_t* words, const char* kept) {
        pane.page.Click("$('textarea')");
        Type(words);
        EXPECT_TRUE(WaitFor([&] {
            drafts->LoadSentList();
            return !drafts->GetSentList().empty() &&
                   drafts->GetSentList()[0]->GetBody().find(kept) != std::string::npos;
        }));
        EXPECT_EQ(drafts->GetSentList().at(0)->GetSubject(), L"Re: Budget");
    };
    type(L"Yes", "Yes<");
    Delete(account, inbox, answered);
    ASSERT_TRUE(pane.page.Becomes("$$('.mail').length", "1"));
    // The mail about the workshop is the one left on the page. The reply goes on under the subject
    // of the deleted mail, as the check within the helper requires.
    type(L", gladly", "Yes, gladly<");
}

TEST_F(ConversationPage, KeepsEveryPartOfAHeadInSightAtEveryWidth) {
    const int mail = AddAnswer(Add("A question that takes more than one line"), "Yes.",
                               "a-rather-long-name.of-a-sender@mail.example.org");
    SetRecipients(mail, {"Cleo Demonstration of a Very Long Name Indeed, with Titles", "Ben Example"},
                  {"Dan Specimen"});
    // Widths from very narrow to ample, so that each of the arrangements in between is met. The
    // long address and name above make it hard for the narrow ones.
    for (const int width : {300, 344, 440, 530, 664}) {
        const Pane pane(account.Context(), width, 460);
        pane.ShowMail(mail, inbox);
        // Lists the parts of a head that reach beyond its right edge or overlap another part, and
        // expects none. One pixel of overlap in height is allowed, as the boxes of neighbouring
        // lines may touch.
        EXPECT_EQ(pane.page.Eval(R"($$('.top').flatMap(top => {
            const parts = [...top.querySelectorAll('.avatar, .name, .address, .recipients .person, .sender, time, .tool')];
            const box = part => part.getBoundingClientRect();
            const meet = (a, b) => a.left < b.right && b.left < a.right && a.top < b.bottom - 1 && b.top < a.bottom - 1;
            return parts.filter(part => box(part).right > box(top).right ||
                                        parts.some(other => other !== part && meet(box(part), box(other))));
        }).map(part => part.className || part.localName))"),
                  "")
            << width;
        // It would be easy to avoid overlaps by hiding the address or cutting it off. So it must
        // have a width, and its content must fit into the space for the persons.
        EXPECT_EQ(pane.page.Eval("$('.address').offsetWidth > 0 && $('.persons > .person').scrollWidth <= "
                                 "$('.persons').offsetWidth"),
                  "true")
            << width;
        pane.page.SavePictures("width" + std::to_string(width));
    }
}

TEST_F(ConversationPage, GoesWithItsAccount) {
    const int mail = Add("text");
    const StoreAccount other("other@example.org");
    const Pane pane(account.Context());
    // The view leaves the account once for another and once for none at all. Both must empty the
    // pane, as the mail belongs to neither.
    for (const auto& next : {other.Context(), {}}) {
        pane.view->SetContext(account.Context());
        pane.ShowMail(mail);
        pane.view->SetContext(next);
        EXPECT_TRUE(pane.page.Becomes("!!$('.nothing-open')"));
    }
}

// The page gets to the click when the person has gone to another account, where the mail's id means another
// mail.
TEST_F(ConversationPage, AClickMeansItsMailHoweverBusyThePageIs) {
    const int mail = Add("text");
    const StoreAccount other("other@example.org");
    std::vector<std::string> asked;
    // Notes for which account an action is carried out, and ignores the rest of what it is given.
    // It serves for two actions with different arguments.
    const auto hear = [&](const auto& context, const auto&...) { asked.push_back(GetOwnAddress(*context)); };
    actions.popupForEMail = hear;
    actions.displayGroup = hear;
    const Pane pane(account.Context());
    const auto clickAndLeave = [&](const std::string& button) {
        // Keeps the page busy for a second and then clicks. The 0 lets the call return without
        // waiting for the script, so the account is changed while the click is still to come.
        pane.page.Eval("(() => { for (const end = Date.now() + 1000; Date.now() < end;); $('" + button +
                           "').click(); })()",
                       0);
        pane.view->SetContext(other.Context());
    };
    pane.ShowMail(mail);
    clickAndLeave(".tools button:last-child");
    EXPECT_TRUE(WaitFor([&] { return asked.size() == 1; }));

    pane.view->SetContext(account.Context());
    pane.view->ShowAddrList(
        {account.Services().EMailAddressManager()->GetEMailAddress("ann@example.org")->GetRecordId()});
    // The button has to be there before it is clicked by script, as the click itself doesn't wait
    // for it.
    EXPECT_TRUE(pane.page.Becomes("!!$('.subject button')"));
    clickAndLeave(".subject button");
    EXPECT_TRUE(WaitFor([&] { return asked.size() == 2; }));
    // Two actions, both for the account in which the click was made, although the other one was
    // shown when they arrived.
    EXPECT_EQ(asked, std::vector(2, GetOwnAddress(*account.Context())));
}

// Typed a moment before, so that the module has not heard of it.
TEST_F(ConversationPage, LosesNoLastWordOfAReplyWhenItIsLeft) {
    const int mail = Add("text");
    StoreAccount other("other@example.org");
    // Both accounts have a mail with the same number. A reply that were stored under the account
    // shown at the end would find a mail there, and the mistake would go unnoticed.
    ASSERT_EQ(other.AddMail({other.AddFolder("INBOX", 1)}), mail);
    const Pane pane(account.Context());
    // The text is set and announced in a single script, and the next step follows at once, without
    // leaving time for the page to store it on its own.
    const auto type = [&](const std::string& words) {
        pane.page.Eval("$('textarea').value = '" + words +
                       "', $('textarea').dispatchEvent(new Event('input')), ''");
    };
    // Joins the bodies of the drafts of one account, so that it can be asked of both whether a
    // text is there.
    const auto draftsOf = [](const StoreAccount& owner) {
        const auto drafts = owner.Services().EMailDraftManager();
        drafts->LoadSentList();
        std::string bodies;
        for (const auto& draft : drafts->GetSentList())
            bodies += draft->GetBody();
        return bodies;
    };
    pane.ShowMail(mail);
    type("once");
    pane.ShowMail(mail);
    EXPECT_EQ(pane.page.Eval("$('textarea').value"), "once");
    type("once more");
    pane.view->SetContext(other.Context());
    EXPECT_TRUE(WaitFor([&] { return draftsOf(account).find("once more") != std::string::npos; }))
        << draftsOf(account);
    EXPECT_EQ(draftsOf(other), "");
}

// It stayed a draft, and nobody got it.
TEST_F(ConversationPage, AReplyGoesOutHoweverLongItsQuoteTakes) {
    const int other = Add("other");
    const Pane pane(account.Context());
    // Sends a reply to a mail whose quote takes the given time. A mail with a sheet needs a frame
    // in which its look is worked out. Reading such a frame's document is made slow here, and its
    // style for visibility tells it from those that are in sight.
    const auto send = [&](int milliseconds) {
        const int mail = Add(Html("question<style>i{color:red}</style>"));
        pane.ShowMail(mail);
        pane.page.Eval(
            "$('textarea').value = 'Fine', $('textarea').dispatchEvent(new Event('input')), "
            "(({get}) => Object.defineProperty(HTMLIFrameElement.prototype, 'contentDocument', {get() {"
            "    for (const start = Date.now(); this.style.visibility && Date.now() < start + " +
            std::to_string(milliseconds) +
            ";);"
            "    return get.call(this);"
            "}, configurable: true}))(Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, "
            "'contentDocument')), $('.reply .primary').click(), ''");
        return mail;
    };
    const auto isDraft = [&](int mail) {
        return !account.Services().EMailReplyManager()->FindKeptReply({mail}).is_null();
    };
    const int last = send(500);
    pane.view->ShowDefaultPage();
    // The page has been left while the quote is still in work. The reply is kept as a draft until
    // it has really gone out, so nothing is lost if it doesn't.
    EXPECT_TRUE(isDraft(last));
    // What the end of the program calls: replies that are still waiting for their quote are sent
    // now, and their drafts go.
    Varnu::UI::IEMailJSDataProvider::SendRepliesOnTheirWay();
    EXPECT_FALSE(isDraft(last)) << "the program ends";

    const int heavy = send(3000);
    EXPECT_TRUE(isDraft(heavy));
    pane.view->Show(inbox, GroupOf(other)); // which ends a page that stands still
    EXPECT_TRUE(pane.page.Becomes(kTexts, "other"));
    // The page was ended before its three seconds were over. The reply has to go out nevertheless,
    // for which more time is allowed than a wait normally gets.
    EXPECT_TRUE(WaitFor([&] { return !isDraft(heavy); }, 10'000));
}

TEST_F(ConversationPage, OpensTheNextConversationAfterItsRendererHasDied) {
    const int first = Add("first"), second = Add("second");
    const Pane pane(account.Context());
    pane.ShowMail(first);
    // Ends the process that draws the page, as a crash would. The next conversation then needs a
    // new one, which has to be started without the person doing anything.
    for (const pid_t renderer : OwnRenderers())
        kill(renderer, SIGKILL);
    pane.view->Show(inbox, GroupOf(second));
    EXPECT_TRUE(pane.page.Becomes(kTexts, "second"));
}

// The pane stayed blank until another mail was opened.
TEST_F(ConversationPage, ComesBackAndLeavesUnreadWhatThePersonHasMarkedSo) {
    const Pane pane(account.Context());
    for (const bool wasRead : {false, true}) {
        // Both a mail that was unread when it was opened and one that had been read before are
        // tried. Each is then marked as unread by hand while it is open.
        const int mailId = AddAnswer(Add("question"), "answer", "ben@example.org", wasRead);
        const auto mail = account.Services().EMailInfoManager()->GetEMail(mailId);
        pane.ShowMail(mailId);
        ASSERT_TRUE(WaitFor([&] { return mail->IsReaded(); }));
        Varnu::PluginNS::CChosenMails(account.Context(), inbox, std::vector{mailId}).MarkRead(false);
        ASSERT_TRUE(WaitFor([&] { return !mail->IsReaded(); }));
        // The calls up to here include the request from the first opening. Just those after this
        // number tell that the page has come back.
        const std::size_t before = pane.page.Calls().size();
        for (const pid_t renderer : OwnRenderers())
            kill(renderer, SIGKILL);
        EXPECT_TRUE(WaitFor([&] {
            return std::ranges::any_of(
                pane.page.Calls() | std::views::drop(before),
                [](const std::string& call) { return call.find("markAsRead") != call.npos; });
        }));
        // The request has been made, so whatever it causes in the store has to be finished before
        // it can be said that the mail is still unread.
        StoreAccount::Settle();
        EXPECT_FALSE(mail->IsReaded()) << wasRead;
        // Folding the card and opening it again is an act of the person, and counts as reading,
        // unlike the return of the page.
        pane.page.Click("$('.mail.open time')");
        pane.page.Click("$$('.mail .summary')[1]");
        EXPECT_TRUE(WaitFor([&] { return mail->IsReaded(); })) << "opened once more";
    }
}

// The keys of whoever typed on were taken for commands, and Delete threw the conversation away.
TEST_F(ConversationPage, AReplyGoesOnWhereThePageHasDied) {
    const Pane pane(account.Context());
    for (const std::string& text : {Html("<p style=\"color:red\">of a mail</p>"), std::string("of itself")}) {
        pane.ShowMail(Add(text));
        pane.page.Click("$('textarea')");
        Type(L"so fa");
        pane.page.Eval("window.isFormer = new Promise(done => setTimeout(done, 500))"); // until it is kept
        for (const pid_t renderer : OwnRenderers())
            kill(renderer, SIGKILL);
        // The promise was set in the page that has died, so its absence means that a new one is
        // there. The field must have the focus as well, or the next key would go elsewhere.
        ASSERT_TRUE(pane.page.Becomes("!window.isFormer && document.activeElement === $('textarea')"))
            << text;
        Type(L"r");
        // The letter typed after the return stands behind the text from before, so both the words
        // and the place of the cursor have come back.
        EXPECT_TRUE(pane.page.Becomes("$('textarea').value", "so far")) << text;
    }
}

TEST_F(ConversationPage, IsReplacedByTheReportWhichCountsAndOpensCorrespondents) {
    const unsigned int now = std::time(nullptr), day = 24 * 3600;
    // Mails of different ages: ben has one from yesterday and two from about three weeks ago, cleo
    // has two from the last three days, and dan has one that is 200 days old.
    for (const auto& [from, daysAgo] :
         {std::pair{"ben", 1}, {"ben", 20}, {"ben", 21}, {"cleo", 2}, {"cleo", 3}, {"dan", 200}})
        account.AddMail(
            {inbox, "Subject", from + std::string("@example.org"), 1, 0, "text", now - daysAgo * day});
    int chatWith = 0;
    actions.popupSingleChat = [&](const auto&, int addressId) { chatWith = addressId; };
    const Pane pane(account.Context(), 560, 400);
    pane.view->ShowUrl(Varnu::UI::CPageAddress("report/emailreport").Add("locale", "en").Get());
    const std::string rows =
        "$$('.row').map(row => row.querySelector('bdi').textContent + row.lastChild.textContent)";
    // The report starts with a span that holds the mails of three weeks but not the one of 200
    // days. The order goes by number, so ben with three comes before cleo with two.
    EXPECT_TRUE(pane.page.Becomes(rows, "ben3,cleo2"));
    pane.page.Click("$$('header button')[2]");
    EXPECT_TRUE(pane.page.Becomes(rows, "ben3,cleo2,dan1"));
    pane.page.SavePictures("report");
    // The shortest span leaves out the mails of 20 and 21 days. Ben has one left, and cleo moves
    // to the top, where the click below finds her.
    pane.page.Click("$$('header button')[0]");
    EXPECT_TRUE(pane.page.Becomes(rows, "cleo2,ben1"));
    pane.page.Click("$('.row')");
    EXPECT_TRUE(WaitFor([&] { return chatWith != 0; }));
    EXPECT_EQ(chatWith,
              account.Services().EMailAddressManager()->GetEMailAddress("cleo@example.org")->GetRecordId());
}

TEST_F(ConversationPage, OnesOwnAnswerToAnInvitationAsksForNone) {
    const int invitation = Add("text");
    AddPart(invitation, "invite.ics", "x");
    const int answer = AddAnswer(invitation, "yes", account.Context()->EMailAccountManager()->GetAccount());
    AddPart(answer, "answer.ics", "x");
    AddMeeting("meeting-1");
    const Pane pane(account.Context());
    pane.ShowMail(invitation, inbox, {invitation, answer});
    // Both mails are open and both have a calendar part. The invitation has the card of the
    // meeting, while the person's own answer has none.
    EXPECT_EQ(pane.page.Eval("$$('.mail.open').map(mail => mail.querySelectorAll('.meeting').length)"),
              "1,0");
}

TEST_F(ConversationPage, ShowsTheDayThatAMailAboutASeriesMeansAndAnswersForNoOther) {
    const int series = Add("series"), moved = AddAnswer(series, "moved", "ann@example.org"),
              cancelled = AddAnswer(series, "cancelled", "ann@example.org"),
              proposed = AddAnswer(series, "proposed", "ben@example.org");
    // Hands the calendar data of a mail over as the synchronisation does, and waits until it is
    // stored. The four mails speak of the same weekly meeting through its common id.
    const auto tell = [&](int mailId, const std::string& method, const std::string& lines) {
        account.Services().EMailSyncToDbLoop()->ASyncCalendarSaved(
            mailId, "invitation" + std::to_string(mailId),
            boost::make_shared<std::string>("BEGIN:VCALENDAR\nMETHOD:" + method +
                                            "\nBEGIN:VEVENT\nUID:weekly\nORGANIZER:mailto:ann@example.org\n" +
                                            lines + "\nEND:VEVENT\nEND:VCALENDAR"),
            {});
        StoreAccount::Settle();
    };
    tell(series, "REQUEST", "DTSTART:20370302T100000Z\nDTEND:20370302T110000Z\nRRULE:FREQ=WEEKLY");
    // Of the weekly meetings, the one on 9 March is moved to 11 March, in another place and with
    // notes of its own. The card must show that day and not the first of the series.
    tell(moved, "REQUEST",
         "RECURRENCE-ID:20370309T100000Z\nDTSTART:20370311T100000Z\nLOCATION:Hall\n"
         "DESCRIPTION:Only this time so late");
    tell(cancelled, "CANCEL", "RECURRENCE-ID:20370316T100000Z\nDTSTART:20370316T100000Z");
    // A proposal for another time, which comes from ben and not from the one who invites.
    tell(proposed, "COUNTER", "DTSTART:20370304T140000Z\nDTEND:20370304T150000Z");
    const Pane pane(account.Context());
    pane.ShowMail(series, inbox, {moved});
    pane.page.Click("$('.mail:not(.open) .summary')");
    // The click takes the first card that is folded. Without waiting until it has opened, the
    // second click would meet the same one again.
    EXPECT_TRUE(pane.page.Becomes("$$('.mail.open').length", "3"));
    pane.page.Click("$('.mail:not(.open) .summary')");
    // For each mail, its day, whether it is cancelled, and the number of buttons. The mail about
    // the whole series has three to answer with, and the ones about the 11th, the 16th and the 4th
    // have none.
    EXPECT_TRUE(
        pane.page.Becomes("$$('.meeting').map(card => card.querySelector('.day').lastChild.textContent + "
                          "card.matches('.cancelled') + card.querySelectorAll('.buttons button').length)",
                          "2false3,11false0,16true0,4false0"));
    EXPECT_EQ(pane.page.Eval("$$('.meeting').map(card => card.textContent.includes('Hall'))"),
              "false,true,false,false");
    EXPECT_TRUE(
        pane.page.Becomes("$$('.notes iframe').map(frame => frame.contentDocument.body.innerText.trim())",
                          "Only this time so late"));
    EXPECT_THAT(Forward(account, moved), testing::ContainsRegex("2037-03-11.*Hall.*Only this time"));
    // The text for the cancelled day is made without a page and must name 16 March. The date of
    // the series' first day would tell the reader that the wrong one is off.
    EXPECT_THAT(Varnu::PluginNS::CEMailMeetingRender(account.Context(), cancelled, "weekly").GetHtml(),
                testing::AllOf(HasSubstr("2037-03-16"), HasSubstr("has been cancelled")));
}

TEST_F(ConversationPage, OffersToRemoveACancelledMeetingOnlyWhileItLiesInTheCalendar) {
    const int invitation = Add("Monday"), cancellation = AddAnswer(invitation, "ill", "ann@example.org");
    const auto tell = [&](int mailId, const std::string& method) {
        account.Services().EMailSyncToDbLoop()->ASyncCalendarSaved(
            mailId, "invitation" + std::to_string(mailId),
            boost::make_shared<std::string>(
                "BEGIN:VCALENDAR\nMETHOD:" + method +
                "\nBEGIN:VEVENT\nUID:kickoff\nORGANIZER:mailto:ann@example.org\n"
                "DTSTART:20370302T100000Z\nDTEND:20370302T110000Z\nEND:VEVENT\nEND:VCALENDAR"),
            {});
        StoreAccount::Settle();
    };
    tell(invitation, "REQUEST");
    // Marks the meeting as cancelled while it still lies in the calendar. The card then has one
    // button, to remove it.
    account.Services().EMailSyncToDbLoop()->ASyncUpdateMeetingMethod("kickoff", "CANCEL");
    StoreAccount::Settle();
    const Pane pane(account.Context());
    pane.ShowMail(invitation, inbox, {invitation});
    EXPECT_TRUE(pane.page.Becomes("$$('.mail.open .meeting.cancelled .buttons button').length", "1"));
    // Once the mail that cancels the meeting has been handled, it is no longer in the calendar.
    // The button has to go from the card of the first mail as well.
    tell(cancellation, "CANCEL");
    EXPECT_TRUE(pane.page.Becomes("$$('.mail.open .meeting.cancelled .buttons button').length", "0"));
}

TEST_F(ConversationPage, SaysThatAMailChangesAMeetingUnlessItIsTheInvitationOnceMore) {
    const int invitation = Add("Monday"), copy = AddAnswer(invitation, "Monday", "ann@example.org"),
              update = AddAnswer(invitation, "Tuesday", "ann@example.org");
    account.Write([&](StoreAccount::Store& store) {
        auto mail = store.GetEMailContent(copy);
        // With the same message id the second mail is the invitation once more and not a change of
        // it, although it comes later.
        mail->m_messageID = store.GetEMailContent(invitation)->m_messageID;
        mail.Update();
    });
    const auto tell = [&](int mailId, const std::string& day) {
        account.Services().EMailSyncToDbLoop()->ASyncCalendarSaved(
            mailId, "invitation" + std::to_string(mailId),
            boost::make_shared<std::string>("BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID:kickoff\n"
                                            "ORGANIZER:mailto:ann@example.org\nDTSTART:" +
                                            day + "T100000Z\nEND:VEVENT\nEND:VCALENDAR"),
            {});
        StoreAccount::Settle();
    };
    tell(invitation, "20370302");
    tell(copy, "20370302");
    const Pane pane(account.Context());
    pane.ShowMail(invitation, inbox, {invitation, update});
    // The invitation and the newest mail are open already, so this opens the copy between them.
    pane.page.Click("$('.mail:not(.open) .summary')");
    const std::string marks = "$$('.mail.open .meeting').map(card => card.innerText.includes('Updated'))";
    // The newest mail has no meeting yet, so there are two cards for three open mails. Neither
    // says that something was updated.
    EXPECT_TRUE(pane.page.Becomes(marks, "false,false"));
    // Another day arrives for the same meeting. The third card appears and is the one with the
    // mark, while the two for the first day stay without it.
    tell(update, "20370303");
    EXPECT_TRUE(pane.page.Becomes(marks, "false,false,true"));
    pane.page.SavePictures("meeting-update");
}

TEST_F(ConversationPage, ShowsWhatOnlyTheMeetingSays) {
    // Adds a mail with an invitation whose notes are given by the caller. The text also serves as
    // the id of the meeting, so each call has to be given a different one.
    const auto invite = [&](const std::string& text, const std::string& notes) {
        const int mail = Add(text);
        account.Services().EMailSyncToDbLoop()->ASyncCalendarSaved(
            mail, "invitation" + std::to_string(mail),
            boost::make_shared<std::string>("BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID:" + text +
                                            "\nORGANIZER:mailto:ann@example.org\nDTSTART:20370302T100000Z\n"
                                            "LOCATION:https://meet.example/room\nDESCRIPTION:" +
                                            notes + "\nEND:VEVENT\nEND:VCALENDAR"),
            {});
        StoreAccount::Settle();
        return mail;
    };
    const Pane pane(account.Context());
    // The break is written as calendar files have it, as a backslash and a letter. It has to
    // become a real line, while the tag behind it stays text, both on the page and in a forward.
    const int brief = invite("Please come", "1. Fees\\n2. Rooms & <b>");
    pane.ShowMail(brief, inbox);
    EXPECT_TRUE(pane.page.Becomes("$('.notes iframe')?.contentDocument.body.innerText.trim()",
                                  "1. Fees\n2. Rooms & <b>"));
    EXPECT_TRUE(pane.page.Becomes("$('.meeting a').href", "https://meet.example/room"));
    EXPECT_THAT(Forward(account, brief), testing::HasSubstr("1. Fees<br>2. Rooms &amp; &lt;b&gt;</div>"));
    // The notes say the same as the mail, apart from where the line breaks. They are left out on
    // the page and in a forward, as they would be read twice.
    const int whole = invite("We talk of fees", "We talk\\nof fees");
    pane.ShowMail(whole, inbox);
    EXPECT_TRUE(pane.page.Becomes("!!$('.meeting') && $('.body iframe') && !$('.notes iframe')"));
    EXPECT_THAT(Forward(account, whole), testing::Not(testing::HasSubstr("We talk<br>of fees")));
    const int linked =
        invite("The agenda", "<p>The <a href=\"https://docs.example/d/1/edit\">agenda</a></p>");
    // The link in the mail leads to the same address by way of another site, which has it encoded
    // in its query. Text and notes therefore still say the same, and the notes stay hidden.
    SetText(
        linked,
        R"(<div class="zorvan-mail">The <a href="https://way.example/?to=https%3A%2F%2Fdocs.example%2Fd%2F1%2Fedit">agenda</a></div>)");
    pane.ShowMail(linked, inbox);
    EXPECT_TRUE(pane.page.Becomes("!!$('.meeting') && $('.body iframe') && !$('.notes iframe')"));
    EXPECT_THAT(Forward(account, linked), testing::Not(testing::HasSubstr("agenda (https")));
}

TEST_F(ConversationPage, AClashOfMeetingsEndsWithTheOtherOne) {
    const int mail = Add("text");
    AddPart(mail, "invite.ics", "x");
    AddMeeting("meeting-1");
    // Both meetings are at the same time, which gives the card its warning. The second one isn't
    // an invitation to be answered but simply lies in the calendar.
    AddMeeting("at the same time", "PUBLISH");
    const Pane pane(account.Context());
    pane.ShowMail(mail, inbox);
    ASSERT_TRUE(pane.page.Becomes("!!$('.conflict')"));
    // The warning has to go although the shown meeting itself has not changed. The card must stay,
    // which is why both are asked for in one condition.
    account.Services().MeetingManager()->RemoveAppointment("at the same time");
    EXPECT_TRUE(pane.page.Becomes("!!$('.meeting') && !$('.conflict')"));
}

TEST_F(ConversationPage, TellsTheTimesOfWhereOneHasTravelled) {
    // A copy is kept, as what getenv returns may not outlast the change below. An empty text
    // stands for a variable that was not set.
    const std::string home = getenv("TZ") ? getenv("TZ") : "";
    const std::string time = "$('.meeting .facts').innerText.match(/\\d\\d:\\d\\d/)[0]";
    const int mail = Add("text");
    AddPart(mail, "invite.ics", "x");
    AddMeeting("meeting-1");
    // In this notation the sign is turned round: "CET-1" is an hour ahead of UTC and "EST5" five
    // hours behind. The meeting at 10:00 UTC thus begins at 11:00 and then at 05:00.
    setenv("TZ", "CET-1", 1);
    tzset();
    const Pane pane(account.Context());
    pane.ShowMail(mail, inbox);
    EXPECT_TRUE(pane.page.Becomes(time, "11:00"));
    setenv("TZ", "EST5", 1);
    tzset();
    // The change in the process alone tells the page nothing. This is the message that the program
    // sends when the zone of the system has changed.
    G::GlobalNotificationManager()->onZoneChanged.Fire();
    EXPECT_TRUE(pane.page.Becomes(time, "05:00"));
    EXPECT_THAT(Forward(account, mail), testing::ContainsRegex("05:00 - [0-9:]* \\(UTC-05:00\\)"));
    // The zone belongs to the whole process, so it is set back for the tests that follow, and
    // tzset makes it count.
    home.empty() ? unsetenv("TZ") : setenv("TZ", home.c_str(), 1);
    tzset();
}

TEST_F(ConversationPage, AsksNoAnswerToAnAppointmentFromItsOwner) {
    // The appointment has neither a method nor any attendees, so there is nobody who could be
    // asked for an answer.
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nBEGIN:VEVENT\nUID:alone\nDTSTART:20370317T100000Z\nEND:VEVENT\nEND:VCALENDAR", {});
    StoreAccount::Settle();
    const Pane pane(account.Context(), 600, 400);
    pane.view->ShowUrl(Varnu::UI::CPageAddress("event").Add("eventId", "alone").AddLocale().Get());
    ASSERT_TRUE(pane.page.Becomes("!!$('.meeting')"));
    EXPECT_TRUE(pane.page.Becomes("!$('.attendees')"));
}

TEST_F(ConversationPage, ShowsAllOfACrowdThatIsInvitedWhenAsked) {
    std::string people;
    for (int i = 0; i < 150; ++i)
        people += "ATTENDEE:mailto:guest" + std::to_string(i) + "@example.org\n";
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID:crowd\nDTSTART:20370317T100000Z\n" + people +
            "END:VEVENT\nEND:VCALENDAR",
        {});
    StoreAccount::Settle();
    const Pane pane(account.Context(), 600, 400);
    pane.view->ShowUrl(Varnu::UI::CPageAddress("event").Add("eventId", "crowd").AddLocale().Get());
    EXPECT_TRUE(pane.page.Becomes("$$('.attendees .fact').length", "100"));
    pane.page.Eval("$('.attendees button').click()");
    EXPECT_TRUE(pane.page.Becomes("$$('.attendees .fact').length", "150"));
}

TEST_F(ConversationPage, KeepsTheReadersPlaceWhenTheAppointmentChanges) {
    std::string text;
    // The break is again the one of calendar files, so the description has a hundred lines.
    for (int i = 0; i < 100; ++i)
        text += "line\\n";
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nBEGIN:VEVENT\nUID:long\nDTSTART:20370317T100000Z\nDESCRIPTION:" + text +
            "\nEND:VEVENT\nEND:VCALENDAR",
        {});
    StoreAccount::Settle();
    const Pane pane(account.Context(), 600, 400);
    pane.view->ShowUrl(Varnu::UI::CPageAddress("event").Add("eventId", "long").AddLocale().Get());
    // The window is 400 pixels high. With more than 1,500 in the page, it can really be scrolled
    // by the 1,000 of the next step.
    ASSERT_TRUE(pane.page.Becomes("document.body.scrollHeight > 1500"));
    // The name marks the element that is in the page now. The page is then told of a change, and
    // builds its content anew.
    pane.page.Eval("scrollTo(0, 1000), $('main').id = 'former', nativeBridge.eventInfoChanged('')");
    // A new element has no id, so the result is the place alone. "former1000" would mean that
    // nothing had been drawn yet.
    EXPECT_TRUE(pane.page.Becomes("$('main').id + scrollY", "1000"));
}

TEST_F(ConversationPage, IsReplacedByThePageOfAnAppointment) {
    // The id contains characters that would end or split a part of an address if they were not
    // encoded, so the page finds the appointment only if it arrives whole.
    AddMeeting("a&b #1", "PUBLISH");
    const Pane pane(account.Context(), 600, 400);
    pane.view->ShowUrl(Varnu::UI::CPageAddress("event").Add("eventId", "a&b #1").AddLocale().Get());
    EXPECT_TRUE(pane.page.Becomes(kTexts, "Bring three priorities."));
    pane.page.SavePictures("event");
    account.Services().MeetingManager()->RemoveAppointment("a&b #1");
    StoreAccount::Settle();
    // The appointment is gone from the store when the page is told of a change, and has to say so
    // instead of keeping the old content.
    pane.page.Eval("nativeBridge.eventInfoChanged('')");
    EXPECT_TRUE(pane.page.Becomes("!!$('.empty')"));
}
