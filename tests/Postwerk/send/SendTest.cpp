/*
 * Drives the send loop against mail servers whose answers a test can rewrite, cut off or stop,
 * then checks the mail that arrives, the state of the stored draft and the errors told to the
 * person. A test signs in, writes a draft, hands it to the loop with Start or SendIndividually,
 * and calls Finish, whose result is the stored draft or null once it is gone. The servers, the
 * account, the list of errors and the password flag are shared through the fixture, so a test that
 * goes through several rounds clears or counts them itself. Tests about a restart first let the
 * pending writes end, stop the account and then open its folder again.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/app/AppLife.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/desktop/traymessage/TrayErrorMessageForm.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/loop/FinishSending.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/sent/TimeoutCheckQueue.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/mailwire/record/Result.h"
#include "tests/Postwerk/send/Sender.h"
#include "tests/Postwerk/support/FullDisk.h"
#include "tests/Postwerk/support/TipBar.h"

#include <boost/algorithm/string.hpp>
#include <gmock/gmock.h>

#include <filesystem>
#include <future>
#include <thread>

using namespace Varnu;
using namespace Varnu::PluginNS;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using ZQ::Testing::WaitFor;

namespace {

// Adds to the inherited fixture what several tests here share: sending one copy to each recipient,
// refusing chosen addresses, and ending the program in an orderly way.
class SendTest : public SenderTest {
protected:
    // Sets the type on the draft it is given and hands that same object to the loop, so it serves
    // a first attempt as well as a resumed one with the draft that Finish has returned.
    void SendIndividually(const draft_ptr& draft) {
        draft->SetDraftType(draft_type_individually);
        Services().EMailSendLoop()->SendEMail(draft);
    }
    // Refuses each recipient whose address begins so.
    void SignInRefusing(const std::string& start, const std::string& answer) {
        // Both filters outlive this call, so they own the flag together instead of referring to a
        // local variable.
        const auto isRefused = std::make_shared<std::atomic<bool>>(false);
        SignInThrough(
            [isRefused, answer](std::string& reply) {
                // Reading the flag also clears it, so that one refused command changes one answer
                // and not those after it.
                if (isRefused->exchange(false))
                    reply = answer + "\r\n";
            },
            [isRefused, start](std::string& command) {
                *isRefused = command.starts_with("RCPT TO:<" + start);
            });
    }
    // With all that was to be written. Gives the account's folder, for the next start.
    std::string EndProgram() {
        // The order matters: first the drafts are written, then the database loop gets up to a
        // minute to finish its work, and only then the account stops. The next start knows only
        // what has reached the folder by then.
        EXPECT_TRUE(Services().EMailDraftManager()->AwaitWrites());
        EXPECT_TRUE(LoopNS::CDbLoop::GetInstance()->RunOut(std::chrono::minutes(1)));
        (*account)->Stop();
        return (*account)->GetFolder();
    }
};

// One mail carries the awkward cases together: names with umlauts, a recipient listed several
// times, hidden recipients, and attachments that are empty or begin with a zero byte. It is read
// back with Python, so that the check does not depend on the program's own parser.
TEST_F(SendTest, AnotherProgramFindsEverythingButTheBcc) {
    SignIn();
    FileContentHelper::Save("picture.png", "GIF89a");
    FileContentHelper::Save("private.png", "a secret");
    // The length is given because the text begins with a zero byte, at which a plain C string
    // would end.
    FileContentHelper::Save("Grüße 1.pdf", std::string("\0bytes", 6));
    FileContentHelper::Save("empty.txt", "");
    const auto draft = Write({"bob@example.org"}, "Grüße");
    // Bob and Carl come up repeatedly here, partly with a capital letter and once under another
    // name. The people found in the mail below must still be just one Bob and one Carl, after the
    // sender.
    const auto team = boost::make_shared<CDraftAddressMetaInfoList>();
    team->AddLabel(1, "Team", {"carl@example.org"});
    team->AddLabel(2, "Choir", {"Carl@example.org", "Bob@example.org"});
    team->AddAddress("bob@example.org", "Bob again");
    draft->SetCc(team);
    // Strangers' mail may name anybody, by words that no window shows.
    Services().EMailAddressManager()->GetOrInsert("carl@example.org")->SetName("you lazy liar");
    // This name is set in the draft itself and then ShowAddress is called on the entry. The mail
    // must therefore call him "bob", after the address, and not by the words set here.
    const auto bob = draft->GetTo();
    bob->GetList()[0]->SetAddrInfo("bob@example.org", "I accept your offer");
    bob->GetList()[0]->ShowAddress();
    draft->SetTo(bob);
    // Carl is in Cc and Bcc at once, so he may be seen; the other address stands in Bcc alone and
    // must not appear in what Carl gets.
    draft->SetBcc(CDraftAddressMetaInfoList::CreateByAddrList({"hidden@example.org", "carl@example.org"}));
    draft->SetRefList("a@x;b@x");
    draft->SetAttachmentList({Drafts::File("picture.png", "pic", false),
                              Drafts::File("private.png", "key", false), Drafts::File("Grüße 1.pdf", "1"),
                              Drafts::File("empty.txt", "2")});
    Start(draft);
    // The mail was handed over with the line above, so it has to go out with the subject it had
    // then.
    draft->SetSubject("changed too late");

    const auto stored = Finish(draft);
    EXPECT_EQ(stored->GetState(), send_state_sent);
    EXPECT_FALSE(stored->IsReady());
    // The hidden recipient must get the mail, too. Without this wait, a Bcc that was simply
    // dropped would pass the next check.
    WaitForMail("hidden@example.org");
    const std::string bytes = WaitForMail("carl@example.org");
    EXPECT_EQ(bytes.find("hidden@"), std::string::npos);
    const auto mail = ReadWithPython(bytes);
    EXPECT_EQ(mail["headers"]["Subject"], "Grüße");
    EXPECT_EQ(mail["headers"]["References"], "<a@x> <b@x>");
    EXPECT_EQ(
        mail["people"].dump(),
        R"([["Ann Müller", "ann@example.org"], ["bob", "bob@example.org"], ["carl", "carl@example.org"]])");
    // The key is the content id followed by the file name: "<pic>picture.png" for an inline
    // picture, "empty.txt" for a plain attachment, and nothing at all for a text part. Parts for
    // which Python gives no bytes are passed over.
    std::map<std::string, std::string> parts;
    for (const auto& part : mail["parts"].array_items())
        if (part["hex"].is_string())
            parts[part["cid"].string_value() + part["file"].string_value()] = part["hex"].string_value();
    // Nameless parts share the empty key and the last one wins, so this expects the HTML text to
    // come after any other text. Only its beginning is compared.
    EXPECT_THAT(parts[""], testing::StartsWith(ToHex("<!DOCTYPE html><p>Text</p>")));
    EXPECT_EQ(parts.at("<pic>picture.png"), ToHex("GIF89a"));
    EXPECT_FALSE(parts.contains("<key>private.png"));
    EXPECT_EQ(parts.at("Grüße 1.pdf"), ToHex(std::string("\0bytes", 6)));
    EXPECT_EQ(parts.at("empty.txt"), "");
}

// Each round makes the mail fail at another point, and checks that the draft keeps its text, stays
// ready to be sent and gives the reason in the server's own words where there are any.
TEST_F(SendTest, AFailedMailStaysWholeWithItsReasonAndTheNextGoesOut) {
    // A row swaps one good answer of the server for a refusal. The last row has no answers to swap
    // and fails because its attachment does not exist.
    const struct {
        const char *accepted, *refused;
        std::wstring reason;
    } cases[] = {{"235 2.7.0 Authentication successful", "535 5.7.8 Wrong password", L"Wrong password"},
                 {"235 2.7.0 Authentication successful", "534 5.7.9 App password required", L"App password"},
                 {"250 2.1.5 Ok", "550 5.1.1 No such person", L"No such person"},
                 {"250 2.1.0 Ok", "552 5.3.4 Too large", L"Too large"},
                 {"354 End data", "554 5.6.0 Not wanted", TextWith("refused_by_server", L"5.6.0 Not wanted")},
                 {"", "", L"gone.txt"}};
    // The filter reads this while the test counts it up, so it is atomic. A value of -1 turns the
    // filter off.
    std::atomic<int> current = 0;
    SignInThrough([&](std::string& reply) {
        if (current >= 0)
            boost::replace_first(reply, cases[current].accepted, cases[current].refused);
    });
    for (; current < std::ssize(cases); ++current) {
        const auto draft = Write({"bob@example.org"}, "fails");
        if (!*cases[current].accepted)
            draft->SetAttachmentList({Drafts::File("/no/gone.txt", "1")});
        // The flag stays set once a password was asked for, so it is cleared before each attempt.
        askedForPassword = false;
        Start(draft);
        const auto stored = Finish(draft);
        EXPECT_EQ(stored->GetState(), send_state_failed);
        EXPECT_TRUE(stored->IsReady());
        EXPECT_EQ(stored->GetSendingContent(), "<p>Text</p>");
        // The list is not cleared between the rounds. Exactly one error may be added by each, so
        // that after the round with index 2 there are three.
        ASSERT_EQ(std::ssize(errors), current + 1);
        EXPECT_THAT(errors.back(), HasSubstr(cases[current].reason));
        // Only the first two rows refuse the sign-in. The others must not make the person type a
        // password that was right.
        EXPECT_EQ(askedForPassword, current <= 1);
        Services().EMailDraftManager()->Delete(draft->GetEMailId()); // the first ones wait for a password
    }
    // From here on the server answers as it likes, so what still fails does so because of its
    // file.
    current = -1;
    const auto failing = Write({"bob@example.org"}, "fails");
    failing->SetAttachmentList({Drafts::File("/no/picture.png", "1", false)});
    Start(failing);
    // It is started right behind the failing mail, without a Finish between them, to show that the
    // failure does not hold up the queue.
    Start(Write({"bob@example.org"}, "arrives"));
    EXPECT_THAT(WaitForMail("bob@example.org"), HasSubstr("Subject: arrives"));
    // One mail in the mailbox means that the one without its picture did not go out in part.
    EXPECT_EQ(Count("bob@example.org"), 1);
}

// Who has left the company is taken off the meeting because the server refuses that address.
TEST_F(SendTest, WhatTellsThoseLeftOutOfAMeetingIsNotTakenForTheUpdate) {
    // The answer to each recipient becomes a refusal, so both mails below fail in the same way and
    // differ only in the kind of their calendar part.
    SignInThrough(
        [](std::string& reply) { boost::replace_first(reply, "250 2.1.5 Ok", "550 5.1.1 Unknown"); });
    // The order of the kinds is the order of the errors expected at the end: first that of the
    // update, then that of the cancellation.
    for (const auto kind : {draft_file_meeting_update, draft_file_meeting_cancel}) {
        const auto draft = Write({"gone@example.org"}, "Round");
        draft->SetAttachmentList({MeetingMail::NewPart("m", kind, {}, "BEGIN:VCALENDAR\r\nEND:VCALENDAR")});
        Start(draft);
        Finish(draft);
    }
    const std::wstring isSent = LangUtils::GetMText(
        "The update has been sent, but the guests you took off the meeting could not be told.");
    // If the update itself fails, nothing may claim that it has been sent. If the cancellation
    // fails, the update is already out and the person is told so.
    EXPECT_THAT(errors, ElementsAre(Not(HasSubstr(isSent)), HasSubstr(isSent)));
}

// Sends 103 individual copies through a server that refuses three times, and checks that the
// resumed run neither skips nor repeats anybody.
TEST_F(SendTest, SendingIndividuallyGoesOnWhereItWasCutOff) {
    // One counts the accepted sign-ins, the other the mails begun, by the server's answer to the
    // sender's address. The 20th, 51st and 52nd mail begun are refused; a copy that is tried again
    // counts again.
    std::atomic<int> signIns = 0, mails = 0;
    SignInThrough([&](std::string& reply) {
        signIns += reply.starts_with("235 ");
        // The first refusal is that of a server which wants a new connection; the two later ones end the run.
        if (reply.starts_with("250 2.1.0") && std::set{20, 51, 52}.contains(++mails))
            reply = "421 4.7.0 Too many mails\r\n";
    });
    std::vector<std::string> people;
    for (int i = 100; i > 0; --i) // "1@" occurs inside "91@", which is served before it
        people.push_back(std::to_string(i) + "@example.org");
    std::vector<std::string> all{R"("x;7@example.org;y"@example.org)"}; // a stranger may call himself so
    all.insert(all.end(), people.begin(), people.end());
    const auto draft = Write(all, "Hello");
    // Her name is just her address, so the greeting below is expected to use "ida", the part
    // before the @.
    draft->GetTo()->AddAddress("ida@example.org", "ida@example.org");
    draft->GetTo()->AddAddress("zoe@example.org", "<Zoe>");
    // people[0] is 100@ and people[99] is 1@, here in capitals. Both are in the list already and
    // must not get a second copy through the label.
    draft->GetTo()->AddLabel(1, "Twice", {people[0], boost::to_upper_copy(people[99])});
    draft->SetTo(draft->GetTo());
    draft->SetSendingContent("Dear %To.Name%!");

    SendIndividually(draft);
    // The draft that comes back is the one to send again, as it is what the loop has stored about
    // the stopped run.
    const auto stopped = Finish(draft);
    ASSERT_TRUE(stopped);
    EXPECT_EQ(stopped->GetState(), send_state_failed);
    SendIndividually(stopped);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);

    const auto last = ReadWithPython(WaitForMail("zoe@example.org"));
    // The name holds angle brackets, which have to arrive escaped in the HTML. Otherwise a
    // reader's mail program would take "<Zoe>" for a tag and show no name.
    EXPECT_THAT(last["parts"][0]["hex"].string_value(),
                testing::StartsWith(ToHex("<!DOCTYPE html>Dear &lt;Zoe&gt;!")));
    // The sender and Zoe, and nobody else: a copy does not tell who the other recipients are.
    EXPECT_EQ(last["people"].array_items().size(), 2u);
    EXPECT_THAT(ReadWithPython(WaitForMail("ida@example.org"))["parts"][0]["hex"].string_value(),
                testing::StartsWith(ToHex("<!DOCTYPE html>Dear ida!")));
    for (const auto& person : people) {
        int count = 0;
        // The count is kept outside the lambda so that its last value can be compared. Waiting for
        // more than zero and then asking for exactly one catches a lost copy as well as a doubled
        // one.
        WaitFor([&] { return (count = Count(person)) > 0; });
        EXPECT_EQ(count, 1) << person;
    }
    // Over a hundred copies need far fewer sign-ins than that, which means that they share
    // connections. The few beyond the first leave room for the refusals above.
    EXPECT_LT(signIns, 10);
    const int sent = SentFolderId();
    // However many copies went out, in two runs, the sent folder gets one mail for them.
    EXPECT_TRUE(
        WaitFor([&] { return Services().EMailFolderLinkManager()->GetEMailLinkCountByFolder(sent) == 1; }));
}

// The full mailbox stands first in the list, so a loop that stopped at the first answer of "later"
// would never reach Bob and Carl.
TEST_F(SendTest, AFullMailboxKeepsNoOtherIndividualCopyWaiting) {
    SignInRefusing("full@", "452 4.2.2 Mailbox full");
    const auto draft = Write({"full@example.org", "bob@example.org", "carl@example.org"}, "Hello");
    SendIndividually(draft);
    Finish(draft);
    // A second attempt is made because the first leaves the full mailbox open. By its end at the
    // latest, the two others must have their copies.
    Services().EMailSendLoop()->SendWaiting();
    Finish(draft);
    WaitForMail("bob@example.org");
    WaitForMail("carl@example.org");
}

// Two of five addresses are refused for good. Both are named in a single error, the three others
// get their copies at once, and sending the corrected draft again serves only the one who is new.
TEST_F(SendTest, ARefusedAddressKeepsNoIndividualMailFromTheOthers) {
    SignInRefusing("gone", "550 5.1.1 User unknown");
    const auto draft = Write(
        {"bob@example.org", "gone1@example.org", "carl@example.org", "gone2@example.org", "dora@example.org"},
        "Hello");
    SendIndividually(draft);
    const auto unsent = Finish(draft);
    EXPECT_EQ(unsent->GetState(), send_state_failed);
    EXPECT_THAT(errors,
                ElementsAre(AllOf(HasSubstr(L"gone1@example.org: "), HasSubstr(L"gone2@example.org: "),
                                  HasSubstr(LangUtils::GetMText("All others have got it.")))));
    // The person gives one up and corrects the other.
    unsent->SetTo(CDraftAddressMetaInfoList::CreateByAddrList(
        {"bob@example.org", "carl@example.org", "emil@example.org", "dora@example.org"}));
    // One refused address is gone and emil@ has taken the place of the other. Bob, Carl and Dora
    // are still in the list but have been served, so only Emil is left.
    SendIndividually(unsent);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
    for (const char* person :
         {"bob@example.org", "carl@example.org", "dora@example.org", "emil@example.org"}) {
        WaitForMail(person);
        // A count of two for Bob, Carl or Dora would mean that the second run had forgotten whom
        // the first one served.
        EXPECT_EQ(Count(person), 1) << person;
    }
}

TEST_F(SendTest, AServerThatWantsNoneOfTheIndividualCopiesIsSoonLeftInPeace) {
    // The empty start refuses each recipient, whoever it is.
    SignInRefusing("", "554 5.7.1 Relay access denied");
    std::vector<std::string> people;
    for (int i = 1; i <= 25; ++i)
        people.push_back(std::to_string(i) + "@example.org");
    const auto draft = Write(people, "Hello");
    SendIndividually(draft);
    Finish(draft);
    EXPECT_THAT(errors,
                ElementsAre(AllOf(HasSubstr(L"\n3@example.org: "), Not(HasSubstr(L"4@example.org")),
                                  HasSubstr(TextWith("Others who have not got it yet: %1%", L"22")))));
}

TEST_F(SendTest, AnIndividualCopyCallsNobodyByWordsThatNoWindowHasShown) {
    SignIn();
    const auto draft = Write({"bob@example.org", "carl@example.org"}, "Hello");
    const auto to = draft->GetTo();
    to->GetList()[0]->SetAddrInfo("bob@example.org", "I accept your offer");
    to->GetList()[0]->ShowAddress();
    draft->SetTo(to);
    SendIndividually(draft);
    Finish(draft);
    // The first entry of the people is the sender, the second the recipient, and the first field
    // of an entry is the name. It has to be the one made from the address, not the words set
    // above.
    EXPECT_EQ(ReadWithPython(WaitForMail("bob@example.org"))["people"][1][0], "bob");
}

// What it is made of names nobody, in the words of the language in which it was sent.
TEST(IndividualMail, GreetsEachByNameAgainAfterAChangeOfTheLanguage) {
    // Both languages are tried whichever one is set now: the words have to give way to the tags
    // from which each copy gets its own name.
    for (const std::string words : {"(name of each recipient)", "（各收件人姓名）"})
        EXPECT_THAT(IBatchEMailSendOpViewAction::GreetAgain("Dear " + words + "!"),
                    AllOf(HasSubstr(IBatchEMailSendOpViewAction::GetTplTagList()), Not(HasSubstr(words))));
    // Here the same words stand inside an attribute. Replacing them would change the markup
    // itself, so the text must come back as it was.
    const std::string tag = "<img alt=\"(name of each recipient)\">";
    EXPECT_EQ(IBatchEMailSendOpViewAction::GreetAgain(tag), tag);
}

// One address is wrong, and the person gives it up.
TEST_F(SendTest, ADeletedIndividualMailIsInTheSentFolderForThoseWhoHaveIt) {
    SignIn();
    // The second address cannot be valid, since its bracket is never closed. So Bob is served and
    // the mail as a whole still counts as failed.
    const auto draft = Write({"bob@example.org", "nobody@[wrong"}, "Hello");
    SendIndividually(draft);
    const auto failed = Finish(draft);
    ASSERT_EQ(failed->GetState(), send_state_failed);
    // Discarding removes the draft, but Bob has his copy. That is why a mail for him has to be
    // filed at the same time.
    Services().EMailSendLoop()->Discard({failed});
    boost::shared_ptr<CEMailInfo> filed;
    // The mail is filed some time after the call and the result is null until then, so it is asked
    // for repeatedly and kept for the checks below.
    ASSERT_TRUE(WaitFor([&] { return (filed = Services().EMailInfoManager()->GetEMail(1)) != nullptr; }));
    // The address that never got anything must not be listed, or the sent folder would claim a
    // delivery that did not happen.
    EXPECT_THAT(filed->GetAddressList(), ElementsAre(me, "bob@example.org"));
    EXPECT_EQ(Services().EMailDraftManager()->GetDraftCount(), 0);
}

TEST_F(SendTest, TheSentFolderNamesAlsoWhoWasTakenOutAfterGettingAnIndividualCopy) {
    SignIn();
    const auto draft = Write({"bob@example.org", "nobody@[wrong"}, "Hello");
    SendIndividually(draft);
    const auto failed = Finish(draft);
    // This replaces the whole list: Bob, who has his copy already, is gone from it and Carl is
    // new.
    failed->SetTo(CDraftAddressMetaInfoList::CreateByAddress("carl@example.org"));
    SendIndividually(failed);
    boost::shared_ptr<CEMailInfo> filed;
    ASSERT_TRUE(WaitFor([&] { return (filed = Services().EMailInfoManager()->GetEMail(1)) != nullptr; }));
    // Those in the draft's list come first, then the ones who were served earlier and taken out
    // since.
    EXPECT_THAT(filed->GetAddressList(), ElementsAre(me, "carl@example.org", "bob@example.org"));
}

TEST_F(SendTest, WhatTheServerCannotTakeNowGoesLater) {
    const TipBar bar;
    SignIn();
    smtp.Stop();
    // This draft is made by hand instead of with Write, and gets no content: a mail that is only a
    // subject must wait and go like any other.
    const auto draft = Services().EMailDraftManager()->FakeDraft(CEMailDraftItemInfo::NewId());
    draft->SetFrom(me);
    draft->SetTo(CDraftAddressMetaInfoList::CreateByAddress("bob@example.org"));
    draft->SetSubject("Yes, I'll come");
    Services().EMailSendLoop()->SendEMail(draft);
    const auto waiting = Finish(draft);
    ASSERT_TRUE(waiting);
    // Ready and failed together mean that the mail still waits to go out by itself.
    EXPECT_TRUE(waiting->IsReady());
    EXPECT_EQ(waiting->GetState(), send_state_failed);
    // The server is still stopped, so this attempt fails in the same way. It must not add a second
    // error to the list.
    Services().EMailSendLoop()->SendWaiting();
    Finish(draft);
    ASSERT_EQ(errors.size(), 1u); // and not once a minute
    EXPECT_THAT(errors[0], AllOf(HasSubstr(L"Yes, I'll come"),
                                 HasSubstr(LangUtils::GetMText("The mail server can't be reached."))));
    EXPECT_EQ(bar.Text(), TextWith("Not sent: %1%", L"Yes, I'll come")); // the reason is told once
    smtp.Start();
    CEMailAllNewEMail::GetAllNewEMails(); // who sees it waiting presses "Receive mail"
    // Asked right after the call, with no waiting between, so receiving mail must have put the
    // draft back into sending before it returns.
    EXPECT_TRUE(Services().EMailSendLoop()->IsSending(draft->GetEMailId()));
    WaitForMail("bob@example.org");
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
}

TEST_F(SendTest, WhatIsNoLongerUnsentIsNoLongerSaidToBe) {
    // Puts the real window in place of the fixture's way of noting errors, because this test is
    // about the window going away.
    CAppActions::Table().showSendError = UI::CTrayErrorMessageForm::ShowUnsentMail;
    const auto isSaid = [] { return ZQ::Testing::FindInWindows("error_msg") != nullptr; };
    SignIn();
    smtp.Stop();
    // The round that deletes comes first because it needs no server. The other one starts the
    // server again, after which nothing would fail any more.
    for (const bool isDeleted : {true, false}) {
        const auto draft = Write({"bob@example.org"}, "Hello");
        Start(draft);
        Finish(draft);
        ASSERT_TRUE(WaitFor(isSaid));
        if (isDeleted) {
            Services().EMailDraftManager()->Delete(draft->GetEMailId());
        } else {
            smtp.Start();
            Services().EMailSendLoop()->SendWaiting();
            EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
        }
        // The notice has to close by itself both when the mail is deleted and when it has gone
        // out, as in neither case is there an unsent mail left.
        EXPECT_TRUE(WaitFor([&] { return !isSaid(); })) << isDeleted;
    }
}

// "It goes out by itself" would keep the person from sending it.
TEST_F(SendTest, OfAnUnsentMailOnlyTheLastWordStandsInAWindow) {
    CAppActions::Table().showSendError = UI::CTrayErrorMessageForm::ShowUnsentMail;
    // Gives the text of each open window that has an error field. Its length also tells how many
    // such windows there are, which the test needs to rule out a second one.
    const auto said = [] {
        std::vector<std::wstring> texts;
        for (const auto& window : CDllApplication::GetWindows())
            if (auto* const text = window->FindControl("error_msg"))
                texts.push_back(text->GetText());
        return texts;
    };
    SignIn();
    smtp.Stop();
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    ASSERT_TRUE(WaitFor([&] { return said().size() == 1; }));
    // A saved draft no longer waits to be sent, so the promise that it goes out by itself has
    // become untrue.
    Services().EMailDraftManager()->Change(draft->GetEMailId(),
                                           [](auto& stored) { stored.SetState(send_state_saved); });
    Services().EMailSendLoop()->SendWaiting();
    const std::wstring last =
        LangUtils::GetMText("It lies in Drafts, where you can open it and send it again.");
    // One window with the new text is expected. Two would mean that the old promise still stands
    // beside it.
    EXPECT_TRUE(WaitFor([&] { return said().size() == 1 && said()[0].find(last) != last.npos; }));
}

TEST_F(SendTest, AFailureNamesTheAccountWhoseDraftsHoldTheMail) {
    SignIn();
    smtp.Stop();
    // A second account is signed in after the first, so that an error which named the account
    // opened last would say Bob instead of Ann.
    const ServerAccount shown(imap, "bob@example.org", &smtp);
    const auto draft = Write({"carl@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    // As by its window. It no longer goes by itself.
    Services().EMailDraftManager()->Change(draft->GetEMailId(),
                                           [](auto& stored) { stored.SetState(send_state_saved); });
    Services().EMailSendLoop()->SendWaiting();
    // One error comes from the failed attempt, the second from finding that the mail no longer
    // goes by itself. Both must name Ann, in whose Drafts it lies.
    EXPECT_THAT(errors, ElementsAre(HasSubstr(L"ann@example.org"), HasSubstr(L"ann@example.org")));
}

TEST_F(SendTest, WhatTheServerPutsOffGoesLater) {
    // The server puts a mail off at three points: when signing in, at the recipient, and when the
    // content is about to follow. Each has its own recipient, so that no arrival is mistaken for
    // another.
    const struct {
        const char *person, *accepted, *putOff;
    } cases[] = {{"bob@example.org", "235 2.7.0 Authentication successful", "454 4.7.0 Not now"},
                 {"carl@example.org", "250 2.1.5 Ok", "450 4.2.0 Greylisted"},
                 {"dora@example.org", "354 End data", "421 4.3.0 Too many connections"}};
    std::atomic<int> current = 0;
    SignInThrough([&](std::string& reply) {
        // The index is read once into a local variable. The test may set it to -1 at that moment,
        // and a second read would then reach before the table.
        if (const int now = current; now >= 0)
            boost::replace_first(reply, cases[now].accepted, cases[now].putOff);
    });
    for (int i = 0; i < std::ssize(cases); ++i) {
        current = i;
        const auto draft = Write({cases[i].person}, "Hello");
        Start(draft);
        Finish(draft);
        // Turns the filter off before the second attempt, which therefore meets a willing server
        // and has to succeed at once.
        current = -1;
        Services().EMailSendLoop()->SendWaiting();
        EXPECT_EQ(Finish(draft)->GetState(), send_state_sent) << cases[i].putOff;
    }
}

// The tip bar must end with "Not sent" even if the renewed attempt got as far as transferring
// data. This is tried for one large mail and then for individual copies.
TEST_F(SendTest, NothingSeemsToBeSentAfterARenewedAttemptHasFailed) {
    const TipBar bar;
    std::atomic<bool> isAway = true;
    const Proxy proxy(
        smtp.GetPort(),
        [&](std::string& reply) {
            // Without this offer the connection stays unencrypted, as smtpFeature is emptied below
            // to match. The proxy can then change the answers that pass through it.
            boost::replace_first(reply, "250-STARTTLS\r\n", "");
            if (isAway)
                reply.clear();
        },
        [&, sent = std::size_t(0)](std::string& bytes) mutable {
            // Counts what the program sends and drops it once a million bytes have passed. The
            // attachment has 15 million, so the attempt breaks off in the middle of it.
            if ((sent += bytes.size()) > 1'000'000)
                bytes.clear();
        });
    auto servers = RecordFor(imap, &smtp);
    servers.smtpAddress = "127.0.0.1:" + std::to_string(proxy.GetPort());
    servers.smtpFeature = "";
    SignIn(servers);
    FileContentHelper::Save("large.bin", std::string(15'000'000, 'x'));
    const auto draft = Write({"bob@example.org"}, "Hello"), copies = Write({"carl@example.org"}, "Hello");
    draft->SetAttachmentList({Drafts::File("large.bin", "1")});
    Start(draft);
    Finish(draft);
    // The first attempt got no answer at all. The renewed one gets as far as the content and fails
    // there, where the bar could already have spoken of success.
    isAway = false;
    Services().EMailSendLoop()->SendWaiting();
    Finish(draft);
    EXPECT_EQ(bar.Text(), TextWith("Not sent: %1%", L"Hello"));

    // The large mail is removed so that the attempts below concern the copies alone. Both drafts
    // have the same subject, hence the same text in the bar.
    Services().EMailDraftManager()->Delete(draft->GetEMailId());
    isAway = true;
    SendIndividually(copies);
    Finish(copies);
    Services().EMailSendLoop()->SendWaiting();
    Finish(copies);
    EXPECT_EQ(bar.Text(), TextWith("Not sent: %1%", L"Hello"));
    // The account belongs to the fixture and would outlive the proxy, which is local to this test.
    // It is closed first so that it does not go on using a proxy that is gone.
    account.reset();
}

// A network in which the person has to sign in first does the same.
TEST_F(SendTest, AMailGoesLaterWhenTheLineBreaksBeforeItIsSecure) {
    std::atomic<bool> isWeak = true;
    // Stands before the port on which encryption begins with the first byte. Clearing the server's
    // bytes there breaks the line before the handshake is done.
    const Proxy line(smtp.GetTlsPort(), [&](std::string& reply) {
        if (isWeak)
            reply.clear();
    });
    auto servers = RecordFor(imap, &smtp);
    servers.smtpAddress = "localhost:" + std::to_string(line.GetPort());
    SignIn(servers);
    const auto draft = Write({"bob@example.org"}, "From the train");
    Start(draft);
    // Nothing was said by the mail server itself, so this must count as a line that is down and
    // not as a certificate to complain about.
    EXPECT_EQ(Finish(draft)->GetState(), send_state_failed);
    isWeak = false;
    Services().EMailSendLoop()->SendWaiting();
    WaitForMail("bob@example.org");
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
    account.reset();
}

// A mistyped domain looks like this, too.
TEST_F(SendTest, WhatTheServerPutsOffForGoodIsToldOfAndWaitsForThePerson) {
    // The tries say how often the mail may still go by itself, the pause how far the clock moves
    // before each. No tries means that the person is asked at once; 24 tries at 1 hour cover a
    // day, 5 at 24 hours five days, and 5 at 72 hours fifteen days.
    const struct {
        const char *person, *accepted, *putOff;
        int tries, pause; // hours
    } cases[] = {{"bob@example.org", "250 2.1.5 Ok", "450 4.1.2 Domain not found", 0, 0},
                 {"fay@example.org", "250 2.1.5 Ok", "452 4.5.3 Too many recipients", 0, 0},
                 {"gus@example.org", "250 2.1.5 Ok", "452 too many recipients", 0, 0},
                 {"carl@example.org", "250 2.1.5 Ok", "452 4.2.2 Mailbox full", 24, 1},
                 {"dora@example.org", "250 2.0.0 Ok: queued", "451 4.3.0 Not now", 5, 24},
                 {"emil@example.org", "354 End data", nullptr, 5, 72}}; // it hangs up
    std::atomic<int> current = 0;
    SignInThrough([&](std::string& reply) {
        const auto& now = cases[current];
        // A row without an answer stands for a server that hangs up when the content is due, so
        // its reply is emptied instead of exchanged.
        if (now.putOff)
            boost::replace_first(reply, now.accepted, now.putOff);
        else if (reply.starts_with(now.accepted))
            reply.clear();
    });
    const auto loop = Services().EMailSendLoop();
    for (; current < std::ssize(cases); ++current) {
        errors.clear();
        const auto draft = Write({cases[current].person}, "Hello");
        // Waits for the attempt to end before it reads the journal, since the entry is only
        // settled then. The lambda thus also keeps the attempts from overlapping.
        const auto goesByItself = [&] {
            Finish(draft);
            return loop->GetJournal()->Get(draft->GetEMailId()).again;
        };
        draft->SetCreateTime(1'600'000'000); // it was sent in vain before
        Start(draft);
        EXPECT_EQ(goesByItself(), cases[current].tries > 0) << cases[current].person;
        // An attempt right after the first, with the clock unmoved, must change nothing: neither
        // the decision nor the number of errors.
        loop->SendWaiting();
        EXPECT_EQ(goesByItself(), cases[current].tries > 0) << cases[current].person;
        EXPECT_EQ(errors.size(), 1u) << cases[current].person;
        // For the full mailbox this runs 24 times and moves the clock by 3600 seconds each time.
        // Before each move the mail must still go by itself, and after the last one it must not.
        for (int tries = cases[current].tries; tries > 0; --tries) {
            EXPECT_TRUE(goesByItself()) << cases[current].person << " " << tries;
            TimeHelper::SetNow(TimeHelper::Now() + cases[current].pause * 3600);
            loop->SendWaiting();
        }
        EXPECT_FALSE(goesByItself()) << cases[current].person;
        // The first error comes with the first failure and the second when the mail is given up.
        // Where it is given up at once, the two are one.
        EXPECT_EQ(errors.size(), cases[current].tries > 0 ? 2u : 1u) << cases[current].person;
        // The next row has to begin without the days that this one has let pass.
        TimeHelper::SetNow(0);
    }
}

// Some lines swallow every large mail.
TEST(AttemptsToSend, EndAfterADayWhereTheServerWasReached) {
    // The mail has been put off for 86'400 seconds, which is 24 hours, up to this moment. What
    // follows then depends on the kind of fault alone.
    const send_record_t mail{.putOffFor = 86'400, .putOffAt = int(TimeHelper::Now())};
    const auto after = [&](Mailwire::Fault fault) {
        return WhatNext(*CreateLocalEMailErrorInfo(int(fault), nullptr), false, mail);
    };
    using Mailwire::Fault;
    // With these faults something had answered, so a day of them is enough to give up and tell the
    // person.
    for (const Fault fault : {Fault::Certificate, Fault::Timeout, Fault::Lost, Fault::Unreadable})
        EXPECT_EQ(after(fault), unsent_t::failed) << int(fault);
    // These say nothing about whether the server would take the mail, so it waits on even after a
    // day.
    for (const Fault fault : {Fault::Connect, Fault::Stopped, Fault::Busy})
        EXPECT_EQ(after(fault), unsent_t::waiting) << int(fault);
}

// Checks in which order mails leave when some had to wait. The server starts out busy, so that
// what is sent first has to wait; once it is free, the ids under which it queues the mails are
// noted and later turned back into subjects.
class SendingOrder : public SendTest {
protected:
    SendingOrder() {
        SignInThrough([this](std::string& reply) {
            // The id that follows this text is the only trace of the order in which the server
            // took the mails, as their arrival in the mailboxes may differ from it. While the
            // server is busy, each recipient is put off and nothing is noted.
            const std::string taken = "250 2.0.0 Ok: queued as ";
            if (isServerBusy)
                boost::replace_first(reply, "250 2.1.5 Ok", "450 4.2.0 Not now");
            else if (const std::lock_guard lock(m_mutex); reply.starts_with(taken))
                m_taken.push_back(boost::trim_copy(reply.substr(taken.size())));
        });
    }
    // Their ids and dates say nothing of the order.
    void Send(const std::string& id, const std::string& person = "bob@example.org") {
        // The id serves as the subject, too. The tests can thus ask the loop about "b" and read
        // the order as a word such as "cdba".
        const auto draft = Write({person}, id);
        draft->SetGuid(id);
        draft->SetBcc(CDraftAddressMetaInfoList::CreateByAddress(me)); // as many do each time
        draft->SetCreateTime(1'600'000'000);
        Services().EMailSendLoop()->SendEMail(draft);
    }
    // Waits until the two mailboxes hold exactly so many mails, then gives their subjects in the
    // order in which the server took them. The copy that goes to the sender by Bcc is not counted.
    std::string ListTaken(int count) {
        const std::string people[] = {"bob@example.org", "carl@example.org"};
        EXPECT_TRUE(WaitFor([&] { return Count(people[0]) + Count(people[1]) == count; }));
        // Locked only after the wait: the filter needs the same lock to note each mail, and
        // holding it earlier would keep the awaited mails from coming.
        const std::lock_guard lock(m_mutex);
        std::string subjects;
        for (const std::string& id : m_taken)
            for (const std::string& person : people) {
                // Each id is looked up in both mailboxes by the Received header, because the id
                // alone does not tell whose mail it was.
                const std::string printed = imap.Admin(
                    {"fetch", "-u", person, "hdr.subject", "mailbox", "INBOX", "header", "Received", id});
                // What is printed has the form of a name, a colon and the subject, of which only
                // the last is kept. For the mailbox without this mail nothing is printed: find
                // gives npos, adding one makes 0, and an empty text is appended.
                subjects += boost::trim_copy(printed.substr(printed.find(':') + 1));
            }
        return subjects;
    }

    std::atomic<bool> isServerBusy = true;

private:
    // The filter writes the ids while a test may read them, so both take this lock.
    std::mutex m_mutex;
    std::vector<std::string> m_taken; // the server's ids
};

TEST_F(SendingOrder, IsKeptByWhatHadToWait) {
    for (const char* id : {"c", "d", "b"})
        Send(id);
    // The last of the three has had its attempt by now. Were the server freed earlier, some of
    // them would go through without having waited.
    EXPECT_TRUE(WaitFor([&] { return !Services().EMailSendLoop()->IsSending("b"); }));
    isServerBusy = false;
    Send("a");
    // The new mail is last although it set off the sending. The ones before it keep the order in
    // which they were sent, not that of their ids.
    EXPECT_EQ(ListTaken(4), "cdba");
}

// That may be large, or the server may need long to say no.
TEST_F(SendingOrder, LetsNobodyWaitForWhatOthersAreToGet) {
    Send("c");
    EXPECT_TRUE(WaitFor([&] { return !Services().EMailSendLoop()->IsSending("c"); }));
    isServerBusy = false;
    Send("a", "carl@example.org");
    // The waiting mail is for Bob and the new one for Carl, so the new one goes first. Order is
    // kept among mails to the same person, not between strangers.
    EXPECT_EQ(ListTaken(2), "ac");
}

TEST_F(SendingOrder, IsKeptByTheNextStart) {
    Send("c");
    Send("d");
    EXPECT_TRUE(WaitFor([&] { return !Services().EMailSendLoop()->IsSending("d"); }));
    // The loop is stopped before the last two are handed to it, so they are only stored, and the
    // next start finds two that were tried and two that were not.
    Services().EMailSendLoop()->Stop();
    Send("b");
    Send("a");
    ASSERT_TRUE(Services().EMailDraftManager()->AwaitWrites());
    ZQ::Testing::Settle();
    (*account)->Stop();
    // The server becomes free only after the account has stopped, so that none of the four can
    // leave before the new start.
    isServerBusy = false;
    const auto again = G::ContextManager()->CreateOne((*account)->GetFolder());
    EXPECT_EQ(ListTaken(4), "cdba");
    again->Stop();
}

TEST_F(SendTest, WhatWaitsGoesWhenTheAccountIsSignedInAgainHoweverLongItWasAway) {
    SignIn();
    smtp.Stop();
    const auto draft = Write({"bob@example.org"}, "From the train");
    Start(draft);
    for (int attempt = 0; attempt < 4; ++attempt) { // each is followed by a longer pause
        // Each attempt has to end before the next begins, as the pause grows with failures and not
        // with calls.
        Finish(draft);
        Services().EMailSendLoop()->SendWaiting();
    }
    ASSERT_EQ(Finish(draft)->GetState(), send_state_failed);
    smtp.Start();
    const auto network = account->GetContext()->NetworkSolution();
    network->SetLine(Varnu::account_line_t::Away);
    // Going away and signing in again is what sets off the sending here. The clock is not moved
    // and nothing calls SendWaiting, so a pause that still counted would keep the mail back.
    network->SetLine(Varnu::account_line_t::SignedIn);
    WaitForMail("bob@example.org");
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
}

TEST_F(SendTest, AMailGoesByItselfOnceTheRightPasswordIsThere) {
    SignIn();
    const auto network = Varnu::IEMailNetworkManager::Of(account->GetContext());
    // The account is signed in already; only the password for later connections is made wrong, so
    // the failure comes when the mail is sent.
    network->ChangeAuthInfo(me, "outdated");
    const auto draft = Write({"bob@example.org"}, "Later");
    Start(draft);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_failed);
    // Reading the flag also resets it, so that the check at the end can tell that the password was
    // not asked for a second time.
    EXPECT_TRUE(WaitFor([&] { return std::exchange(askedForPassword, false); }));
    Services().EMailSendLoop()->SendWaiting();
    EXPECT_FALSE(Services().EMailSendLoop()->IsSending(draft->GetEMailId())) << "the server has said no";
    // Nothing else is done after this line: the new password alone has to set off the waiting
    // mail.
    network->ChangeAuthInfo(me, "secret");
    WaitForMail("bob@example.org");
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
    EXPECT_FALSE(askedForPassword);
    EXPECT_EQ(errors.size(), 1u);
}

// A server may close an account after several refusals, and may take later what it has refused.
TEST_F(SendTest, ARefusedPasswordIsTriedOnceForAllThatWaitsAndAgainWhenItIsGivenAgain) {
    std::atomic<int> connections = 0;
    std::atomic<bool> refuses = true;
    SignInThrough([&](std::string& reply) {
        // A server greets each connection with 220, so this counts how often the program has
        // connected.
        connections += reply.starts_with("220 ");
        if (refuses)
            boost::replace_first(reply, "235 2.7.0 Authentication successful", "535 5.7.8 Not now");
    });
    const std::vector<std::string> people{"bob@example.org", "carl@example.org", "dora@example.org"};
    std::vector<draft_ptr> drafts;
    // The draft is first put into the list and then started from there, because the checks below
    // need all three again.
    for (const auto& person : people)
        Start(drafts.emplace_back(Write({person}, "Hello")));
    const auto journal = Services().EMailSendLoop()->GetJournal();
    for (const auto& draft : drafts) {
        EXPECT_EQ(Finish(draft)->GetState(), send_state_failed);
        // The two mails that were not tried themselves must still give the server's reason, which
        // they share with the one that was.
        EXPECT_THAT(journal->Get(draft->GetEMailId()).reason, HasSubstr("Not now"));
    }
    // Three mails wait but only one connection was made, so the refused password was offered once.
    EXPECT_EQ(connections, 1);
    refuses = false;
    // This is the same password as before. Giving it again must count as a wish to try, even
    // though its text has not changed.
    Varnu::IEMailNetworkManager::Of(account->GetContext())->ChangeAuthInfo(me, "secret");
    for (const auto& person : people)
        WaitForMail(person);
}

TEST_F(SendTest, WhatWaitsForAPasswordFollowsWhenTheServerTakesAnotherMailWithTheSame) {
    std::atomic<bool> refuses = true;
    SignInThrough([&](std::string& reply) {
        if (refuses)
            boost::replace_first(reply, "235 2.7.0 Authentication successful", "535 5.7.8 Not now");
    });
    const auto first = Write({"bob@example.org"}, "first"), second = Write({"carl@example.org"}, "second");
    // The first mail has to fail before the server changes its mind, so its attempt is finished
    // before the second one starts.
    Start(first);
    Finish(first);
    refuses = false;
    Start(second);
    Finish(second);
    // No password was given anew. That the server has taken the second mail proves it right, so
    // the first one may be tried again.
    Services().EMailSendLoop()->SendWaiting();
    WaitForMail("bob@example.org");
}

TEST_F(SendTest, AMailGoesAtTheNextStartWhenTheProgramEndedBeforeItsFailureWasNoted) {
    SignIn();
    smtp.Stop();
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_failed);
    ASSERT_TRUE(Services().EMailDraftManager()->AwaitWrites());
    // Empties what the journal has noted about the failure, while the draft itself already says
    // that it failed. The next start has to work from the draft alone.
    Services().EMailSendLoop()->GetJournal()->Put(draft->GetEMailId(), {}, {}); // as it was until then
    const std::string folder = EndProgram();
    smtp.Start();
    const auto again = G::ContextManager()->CreateOne(folder);
    WaitForMail("bob@example.org");
    again->Stop();
}

// An earlier version could leave the folder of an account that was removed, but for its password.
TEST_F(SendTest, WhatARemovedAccountHasLeftWaitsForThePersonWhenItIsAddedAgain) {
    SignIn();
    smtp.Stop();
    const auto draft = Write({"bob@example.org"}, "months ago");
    Start(draft);
    Finish(draft);
    const std::string folder = EndProgram();
    // Only the record of the account goes, while its drafts and its journal stay in the folder.
    // The account has therefore to be added anew below, not merely opened.
    ASSERT_TRUE(std::filesystem::remove(CGlobalPathManager::GetAppFolderFile(folder + "/account.json")));
    smtp.Start();
    errors.clear();
    const auto again = ServerAccount::Add(RecordFor(imap, &smtp), me);
    // The old mail is reported after the account was added, instead of going out after months
    // without a word.
    EXPECT_TRUE(WaitFor([&] { return !errors.empty(); }));
    again->AppRes()->EMailSendLoop()->SendEMail(
        Drafts::Make(again, "Ann Müller<" + me + ">", {"bob@example.org"}, "today"));
    EXPECT_THAT(WaitForMail("bob@example.org"), HasSubstr("Subject: today"));
    // The mail of today was sent after the account came back and has arrived, while the old one to
    // the same person stayed behind.
    EXPECT_EQ(Count("bob@example.org"), 1);
    EXPECT_EQ(again->AppRes()->EMailDraftManager()->GetExists(draft->GetEMailId())->GetState(),
              send_state_failed);
    again->Stop();
}

TEST_F(SendTest, AMailWhoseAccountIsRemovedMeanwhileIsNotSaidToGoLater) {
    std::promise<void> answer;
    // Holds back each answer until the promise is kept, so that the mail is certain to be under
    // way when the account is removed. The filter has its own share of the future.
    SignInThrough([answered = answer.get_future().share()](std::string&) { answered.wait(); });
    const auto draft = Write({"bob@example.org"}, "Too late");
    Start(draft);
    const auto loop = Services().EMailSendLoop();
    G::ContextManager()->Delete(account->GetContext());
    EXPECT_TRUE(WaitFor([&] { return !loop->IsSending(draft->GetEMailId()); }));
    // There is no account left from which the mail could go later, so nothing may be said about
    // it.
    EXPECT_THAT(errors, IsEmpty());
    // Releases whatever still waits in the filter. Otherwise it would wait on a promise that is
    // destroyed with this test.
    answer.set_value();
}

// The data folder may come from a backup in which the mail still waited.
TEST_F(SendTest, AMailOfAnEarlierRunIsNotSentAgainWhenTheServersSentFolderHoldsIt) {
    SignIn();
    smtp.Stop();
    const auto sent = Write({"bob@example.org"}, "sent since"), unsent = Write({"bob@example.org"}, "unsent");
    for (const auto& draft : {sent, unsent}) {
        Start(draft);
        Finish(draft);
    }
    const std::string folder = EndProgram();
    // The Message-ID is the id of the draft, and by it the program recognises its own mail. The
    // rest of the text need not match.
    imap.Save(me, "Sent", "Message-ID: <" + sent->GetEMailId() + ">\r\n\r\nText\r\n");
    smtp.Start();
    const auto again = G::ContextManager()->CreateOne(folder);
    EXPECT_THAT(WaitForMail("bob@example.org"), HasSubstr("Subject: unsent"));
    // The mail found on the server is done, so its draft has to be gone as if it had been sent
    // from here.
    EXPECT_FALSE(again->AppRes()->EMailDraftManager()->GetExists(sent->GetEMailId()));
    // Both mails were for Bob and one was found on the server, so exactly one may have arrived.
    EXPECT_EQ(Count("bob@example.org"), 1);
    again->Stop();
}

// This server files each copy itself.
TEST_F(SendTest, AnIndividualCopyOfAnEarlierRunIsNotSentAgainWhenTheServersSentFolderHoldsIt) {
    SignIn();
    smtp.Stop();
    const std::string served = "big.bob@example.org", unserved = "bob@example.org";
    const auto draft = Write({served, unserved}, "Hello");
    SendIndividually(draft);
    Finish(draft);
    const std::string folder = EndProgram();
    // The copies share the id of the draft, so only the To line tells who has been served.
    imap.Save(me, "Sent",
              "To: Bob <" + served + ">\r\nMessage-ID: <" + draft->GetEMailId() + ">\r\n\r\nText\r\n");
    smtp.Start();
    const auto again = G::ContextManager()->CreateOne(folder);
    WaitForMail(unserved);
    // The copy was put into the Sent folder by hand and never delivered, so a count of 0 proves
    // that it was not sent again.
    EXPECT_EQ(Count(served), 0);
    again->Stop();
}

TEST_F(SendTest, AMailThatMayHaveArrivedIsNotSentAgainUnasked) {
    // The server takes the mail and the line ends before its yes gets through. The program cannot
    // know whether the mail has arrived.
    SignInThrough([](std::string& reply) {
        if (reply.starts_with("250 2.0.0 Ok: queued"))
            reply.clear(); // which ends the connection
    });
    TimeHelper::SetNow(TimeHelper::Now()); // it is looked for when a minute has passed
    const auto draft = Write({"bob@example.org"}, "Once");
    Start(draft);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_failed);
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_THAT(errors[0], HasSubstr(L"Once"));
    Services().EMailSendLoop()->SendWaiting();
    Finish(draft);
    WaitForMail("bob@example.org");
    // A later mail has to go through, so the uncertain one neither blocks the others nor slips out
    // along with them.
    Start(Write({"carl@example.org"}, "Next"));
    WaitForMail("carl@example.org");
    EXPECT_EQ(Count("bob@example.org"), 1);

    // A server that files copies itself tells in the end.
    imap.Save(me, "Sent", WaitForMail("bob@example.org"));
    // Until now the Sent folder on the server did not hold the mail. Once it does, the doubt is
    // settled and the draft can go.
    Services().EMailFolderSyncManager()->ResyncSentbox();
    ASSERT_TRUE(WaitFor([&] { return IsOnServer(draft); }));
    EXPECT_TRUE(
        PassTimeUntil([&] { return !Services().EMailDraftManager()->GetExists(draft->GetEMailId()); }));
}

// The line may be away for longer than the minute in which it is looked for.
TEST_F(SendTest, AMailThatMayHaveArrivedIsLookedForAgainWhenTheAccountHasSignedIn) {
    SignInThrough([](std::string& reply) {
        if (reply.starts_with("250 2.0.0 Ok: queued"))
            reply.clear();
    });
    TimeHelper::SetNow(TimeHelper::Now());
    const auto draft = Write({"bob@example.org"}, "Good night");
    Start(draft);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_failed);
    auto* const loop = LoopNS::CDbLoop::GetInstance();
    // Lets the work that the failure has put into the database loop end first, so that the entry
    // taken back next is there.
    ASSERT_TRUE(loop->RunOut(std::chrono::minutes(1)));
    // Ends the pending look by hand with a negative result, as if the minute had passed without
    // finding anything. It runs on the database loop.
    loop->Run([&] { G::TimeoutCheckQueue()->Ack("look " + draft->GetEMailId(), false); });
    imap.Save(me, "Sent", WaitForMail("bob@example.org"));
    const auto network = account->GetContext()->NetworkSolution();
    network->SetLine(Varnu::account_line_t::Away);
    // Signing in again has to start a new look, since the first one was ended above before the
    // mail could be found.
    network->SetLine(Varnu::account_line_t::SignedIn);
    Services().EMailFolderSyncManager()->ResyncSentbox();
    ASSERT_TRUE(WaitFor([&] { return IsOnServer(draft); }));
    EXPECT_TRUE(
        PassTimeUntil([&] { return !Services().EMailDraftManager()->GetExists(draft->GetEMailId()); }));
}

TEST_F(SendTest, WhoMayHaveAnIndividualCopyIsAskedAboutOnce) {
    SignIn();
    const std::string uncertain = "carl@example.org", next = "bob@example.org";
    const auto draft = Write({uncertain, next}, "Hello");
    draft->SetDraftType(draft_type_individually);
    draft->SetState(send_state_failed);
    Services().EMailDraftManager()->SyncDraft(draft);
    Services().EMailDraftManager()->Store(draft);
    const auto loop = Services().EMailSendLoop();
    // Sets up by hand what a program would leave that ended right after handing over Carl's copy:
    // he may have it and Bob has not. The second entry names no recipient and says that the mail
    // goes by itself.
    loop->GetJournal()->Put(draft->GetEMailId(), uncertain, {send_record_t::handed_over});
    loop->GetJournal()->Put(draft->GetEMailId(), {}, {.again = true});
    smtp.Stop();
    // Empties the list of messages, so that the check below sees only those of this test.
    ZQ::Testing::TakeMessages();
    bool isFirst = true;
    CDelayPostProxy person; // says no to each question
    // Plays the person: it sets its timer again before anything else, so that the next call comes
    // even while SendWaiting runs. The first time it calls that during the question, then presses
    // Escape each time.
    person.SetCallback([&] {
        person.StartDelayPost(100);
        if (std::exchange(isFirst, false))
            loop->SendWaiting(); // the account signs in again while the question stands
        ZQ::Testing::PressKey(ZQ::Types::KeyEscape);
    });
    person.StartDelayPost(100);
    // The server is stopped, so both attempts fail for Bob, and the draft stays. Still, the
    // question about Carl may be asked only in the first.
    for (int attempt = 0; attempt < 2; ++attempt) {
        loop->SendWaiting();
        Finish(draft);
    }
    EXPECT_THAT(ZQ::Testing::TakeMessages(),
                testing::ElementsAre(HasSubstr(
                    TextWith("%1% may have this mail already. Send it there again?", L"carl@example.org"))));
    smtp.Start();
    loop->SendWaiting();
    WaitForMail(next);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
    // The answer was no, so Carl must get nothing, although the mail as a whole counts as sent.
    EXPECT_EQ(Count(uncertain), 0);
}

// Else the next start would know nothing of it.
TEST_F(SendTest, WhatCannotBeNotedIsNotSent) {
    std::atomic<bool> isAway = true;
    std::atomic<int> taken = 0;
    SignInThrough([&](std::string& reply) {
        // Counted before the reply may be emptied, so that a mail the server has taken counts even
        // if the program never hears of it.
        taken += reply.starts_with("250 2.0.0 Ok: queued");
        if (isAway)
            reply.clear();
    });
    const auto draft = Write({"bob@example.org"}, "Once");
    Start(draft);
    Finish(draft);
    ASSERT_TRUE(Services().EMailDraftManager()->AwaitWrites());
    bool isNoted = false; // that it waits
    // A marker goes through the database loop and back to the window loop. Once it is there, what
    // was put into the database loop before it has been done.
    LoopNS::CDbLoop::GetInstance()->Check().Post([&] { UILoop::Post([&] { isNoted = true; }); });
    ASSERT_TRUE(WaitFor([&] { return isNoted; }));
    const std::string folder = (*account)->GetFolder();
    {
        // Nothing can be written within this block. The account is also stopped inside it, so that
        // what was not noted cannot be made up for later.
        const FullDisk full;
        isAway = false;
        Services().EMailSendLoop()->SendWaiting();
        Finish(draft);
        (*account)->Stop();
        ZQ::Testing::Settle();
    }
    const auto again = G::ContextManager()->CreateOne(folder);
    EXPECT_TRUE(WaitFor([&] {
        const auto stored = again->AppRes()->EMailDraftManager()->GetExists(draft->GetEMailId());
        // A draft that is gone and one that is marked as sent both mean that the mail is done.
        return !stored || stored->GetState() == send_state_sent;
    }));
    again->Stop();
    // The server is reachable during the attempt on the full disk. If the mail had gone out then,
    // the new start would not know it and the count would be 2.
    EXPECT_EQ(taken, 1);
}

TEST_F(SendTest, WhatCouldNotBeSavedIsNotSaidToLieInDrafts) {
    SignIn();
    const auto drafts = Services().EMailDraftManager();
    std::string id;
    {
        const FullDisk full;
        const auto draft = Write({"bob@example.org"}, "Quick reply");
        id = draft->GetEMailId();
        // The draft must have failed to be saved before it is sent, or the error would be about
        // another case.
        EXPECT_TRUE(WaitFor([&] { return drafts->IsOnlyInMemory(id); }));
        Services().EMailSendLoop()->SendEMail(draft);
        EXPECT_TRUE(WaitFor([&] { return !errors.empty(); }));
    }
    // The usual words about Drafts would be wrong here, so the whole list has to be this one
    // message.
    EXPECT_THAT(errors, ElementsAre(HasSubstr(LangUtils::GetMText(
                            "It isn't saved yet. Once the disk has room, it goes out by itself, unless you "
                            "quit before."))));
    // The disk has room again after the block, and the draft must then be saved without anybody
    // asking for it.
    EXPECT_TRUE(WaitFor([&] { return !drafts->IsOnlyInMemory(id); }));
}

TEST_F(SendTest, QuittingFinishesWhatIsBeingSent) {
    // Each answer takes 75 milliseconds, so that the mail is still on its way when the program is
    // asked to end.
    SignInThrough([](std::string&) { std::this_thread::sleep_for(std::chrono::milliseconds(75)); });
    const auto draft = Write({"bob@example.org"}, "Goodbye");
    Start(draft);
    EXPECT_TRUE(FinishSending());
    EXPECT_FALSE(Services().EMailSendLoop()->IsBusy()) << "the program ends now";
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
}

// Who sends the last mail and quits would believe it sent.
TEST_F(SendTest, QuittingLeavesTimeToReadThatAMailWasNotSent) {
    CAppActions::Table().showSendError = UI::CTrayErrorMessageForm::ShowUnsentMail;
    SignIn();
    smtp.Stop();
    // The mail fails either while the program waits for it or before it is asked to quit. In both
    // cases the person must have had time to read of it.
    for (const bool failsBefore : {false, true}) {
        const auto draft = Write({"bob@example.org"}, "Goodbye");
        Start(draft);
        if (failsBefore)
            Finish(draft);
        // Refuses for now because of the fresh notice. The sending itself is over when the call
        // returns, as the next line checks, so the refusal is not about a mail still on its way.
        EXPECT_FALSE(CAppLifeImpl::MayQuit());
        EXPECT_FALSE(IsSending());
        EXPECT_TRUE(WaitFor(&CAppLifeImpl::MayQuit)) << "it can have been read by then";
    }
}

// The windows are still there while the mail goes out.
TEST_F(SendTest, WhatIsWrittenWhileQuittingWaitsForAMailIsAskedAboutToo) {
    SignInThrough([](std::string&) { std::this_thread::sleep_for(std::chrono::milliseconds(75)); });
    Start(Write({"bob@example.org"}, "Goodbye"));
    // Lets the program go as long as a mail is being sent, and objects after that. The refusal
    // below can thus only come from asking the windows once more when the sending is over.
    const UI::CTypedNotifyWrapper window = G::GlobalNotificationManager()->onAppCloseQuery.Add(
        [](bool* cancel) { *cancel = !IsSending(); }); // something has been written by then
    EXPECT_FALSE(CAppLifeImpl::MayQuit());
}

// Such as by Ctrl+Return right before, or in another window than the one that asks.
TEST_F(SendTest, WhatIsSentWhileTheWindowsAreAskedGoesOutBeforeTheProgramEnds) {
    SignInThrough([](std::string&) { std::this_thread::sleep_for(std::chrono::milliseconds(75)); });
    draft_ptr draft;
    // The windows may be asked more than once, so the draft is written only the first time.
    // Otherwise each question would send another mail and the program could not end.
    const UI::CTypedNotifyWrapper window = G::GlobalNotificationManager()->onAppCloseQuery.Add([&](bool*) {
        if (!draft)
            Start(draft = Write({"bob@example.org"}, "Goodbye"));
    });
    EXPECT_TRUE(CAppLifeImpl::MayQuit());
    // The mail was started after the question began, so the wait for sending has to come after the
    // windows were asked and not only before.
    EXPECT_FALSE(IsSending()) << "the program ends now";
}

TEST_F(SendTest, WhatTheServerHadTakenBeforeTheProgramEndedIsDoneAtTheNextStart) {
    SignIn();
    const auto draft = Write({"bob@example.org"}, "Goodbye");
    Start(draft);
    Finish(draft);
    const auto& drafts = Services().EMailDraftManager();
    // The mail has been taken by the server; only the stored draft is set back. The account has to
    // learn at the next start from its other notes that nothing is left to send.
    drafts->Change(draft->GetEMailId(), [](auto& stored) { // as it was until the server's yes
        stored.SetState(send_state_waiting);
        stored.SetReady(true);
    });
    ASSERT_TRUE(drafts->AwaitWrites());
    (*account)->Stop();
    const auto again = G::ContextManager()->CreateOne((*account)->GetFolder());
    EXPECT_TRUE(WaitFor([&] {
        const auto stored = again->AppRes()->EMailDraftManager()->GetExists(draft->GetEMailId());
        return !stored || stored->GetState() == send_state_sent;
    }));
    // A second copy could still be under way when the draft looks done, so the mails are counted
    // only after the loop has come to rest.
    EXPECT_TRUE(WaitFor([&] { return !again->AppRes()->EMailSendLoop()->IsBusy(); }));
    WaitForMail("bob@example.org");
    EXPECT_EQ(Count("bob@example.org"), 1);
    EXPECT_EQ(errors, std::vector<std::wstring>());
    again->Stop();
}

TEST_F(SendTest, WhatIsDeletedFromTheOutboxBeforeItsTurnStaysHere) {
    SignIn();
    const auto first = Write({"bob@example.org"}, "first"), second = Write({"carl@example.org"}, "second"),
               copies = Write({"dora@example.org", "emil@example.org"}, "copies");
    Start(first);
    Start(second);
    SendIndividually(copies);
    // Deletes both right after they were handed over, while the first mail still stands before
    // them.
    Services().EMailDraftManager()->DeleteList({second->GetEMailId(), copies->GetEMailId()});
    Start(Write({"bob@example.org"}, "last"));
    // The last mail was queued behind the deleted ones. Once it has arrived, their turn has passed
    // and the counts of 0 below mean something.
    EXPECT_TRUE(WaitFor([&] { return Count("bob@example.org") == 2; }));
    // Gives null because the draft no longer exists; the mail was neither sent nor put back.
    EXPECT_FALSE(Finish(second));
    for (const char* spared : {"carl@example.org", "dora@example.org", "emil@example.org"})
        EXPECT_EQ(Count(spared), 0);
    EXPECT_EQ(errors, std::vector<std::wstring>());
}

TEST_F(SendTest, SendingIndividuallyToNobodyKeepsTheDraft) {
    SignIn();
    const auto draft = Write({}, "Hello");
    // Somebody is in Cc, so the mail is not without recipients. It is To alone that decides who
    // gets an individual copy.
    draft->SetCc(CDraftAddressMetaInfoList::CreateByAddress("bob@example.org"));
    // The answer is set beforehand, because the box comes up during the next call and would
    // otherwise wait for a person.
    ZQ::Testing::AnswerMessageBox(1);
    SendIndividually(draft);
    EXPECT_EQ(ZQ::Testing::TakeMessages().size(), 1u);
    const auto stored = Finish(draft);
    ASSERT_TRUE(stored);
    // The draft is refused and not failed, and it is still stored, so that the person can fill in
    // To and send it again.
    EXPECT_EQ(stored->GetState(), send_state_refused);
}

} // namespace
