/*
 * Plays a person who handles unsent mail in the main window. Drafts go straight into the account's
 * draft manager, and the tests then click, press keys and read the rows, the badge and the error
 * icon. These follow the manager with a delay, hence the waiting checks. Answers to message boxes
 * are laid ready before the step that raises them, and the texts shown are collected afterwards.
 * Signing in comes first, because the manager is reached through the account's context.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/desktop/hotkey/HotKeyMapping.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "platform/viewkit/Dialogs.h"

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;

namespace {

class Outbox : public MainWindow {
protected:
    // The subject also serves as the draft's key, so that a test can reach it again by that word,
    // as Change("Plan", ...) does. The age decides its place in the list and its day heading: 40
    // days take 40 * 86400 = 3,456,000 seconds off the present.
    void Save(const std::string& subject, int state, int daysAgo) {
        const auto drafts = EMailNS::CEMailDraftManager::Of(account->GetContext());
        const draft_ptr draft = drafts->FakeDraft(subject);
        draft->SetSubject(subject);
        draft->SetTo(CDraftAddressMetaInfoList::CreateByAddrList({"a@example.org", "b@example.org"}));
        draft->SetState(state);
        draft->SetCreateTime(int(std::time(nullptr)) - daysAgo * 86400);
        draft->SetReady(true);
        drafts->Store(draft);
    }

    Rows outbox{Control("email_sent_list"), "email_title"};
};

// No window could: it has no meeting that one could edit.
TEST_F(Outbox, SendsWhatTheProgramHasWrittenAboutAMeetingAgainAsItIs) {
    SignIn();
    const auto drafts = EMailNS::CEMailDraftManager::Of(account->GetContext());
    Save("Plan", send_state_failed, 0);
    // The cancellation is added to the stored draft, as Save knows nothing of attachments.
    drafts->Change("Plan", [](CEMailDraftItemInfo& stored) {
        stored.SetAttachmentList(
            {MeetingMail::NewPart("m", draft_file_meeting_cancel, {}, "BEGIN:VCALENDAR")});
    });
    Click("draft");
    EXPECT_SOON(outbox.Titles(), {L"Plan"});
    AnswerMessageBox(ZQ::UI::AnswerCancel);
    ZQ::Testing::Click(outbox[L"Plan"]);
    EXPECT_TRUE(WaitFor([] { return TakeMessages() == Texts{Said("Send this mail again?")}; }));
}

TEST_F(Outbox, FollowsTheDraftsAndDeletesThem) {
    Varnu::HotKeyNS::CHotKeyMapping::GetInstance()->Init(); // one of them is Delete
    SignIn();
    Save("Old", send_state_saved, 40);
    Click("draft");
    EXPECT_SOON(outbox.Titles(), {L"Old"});
    EXPECT_SOON(Control("img_senderror")->GetVisible(), 0);

    // The reason is in the journal under the draft's key before the draft is stored, so it is
    // there when the row appears.
    account->GetContext()->AppRes()->EMailSendLoop()->GetJournal()->Put("Failed", {},
                                                                        {.reason = "The server said no."});
    Save("Failed", send_state_failed, 0);
    Save("Older", send_state_saved, 50);
    // Newest first: 0, 40 and 50 days old. The last two share a heading, so three rows have two of
    // them.
    EXPECT_SOON(outbox.Titles(), {L"Failed", L"Old", L"Older"});
    EXPECT_SOON(outbox.TextsOf("day"), (Texts{Said("Today"), Said("Earlier")}));
    EXPECT_EQ(outbox.TextsOf("email_to").at(0), L"a, b");
    EXPECT_EQ(outbox.TextsOf("email_summary").at(0), L"The server said no.");
    EXPECT_SOON(Shown("drafts_badge"), L"[3]");
    EXPECT_SOON(Control("img_senderror")->GetVisible(), 1);

    AnswerMessageBox(kYes);
    ZQ::Testing::Click(outbox[L"Failed"]->FindChild("btn_del"));
    EXPECT_SOON(outbox.Titles(), {L"Old", L"Older"});
    // The icon goes with the last failed draft; the two that are merely saved do not keep it.
    EXPECT_SOON(Control("img_senderror")->GetVisible(), 0);
    Control("email_sent_list")->SetFocus();
    // End selects the last row, "Older", which is the one that the Delete key is to act on.
    ZQ::Testing::PressKey(ZQ::Testing::KeyEnd);
    // Drops what the first deletion has shown, so that the check below sees just the question
    // raised by the key.
    TakeMessages();
    AnswerMessageBox(kNo); // it lies nowhere else
    ZQ::Testing::PressKey(ZQ::Types::KeyDelete);
    EXPECT_SOON(TakeMessages(), Texts{Said("Do you want to delete this email?")});
    EXPECT_EQ(outbox.Titles().size(), 2u);
    AnswerMessageBox(kYes);
    ZQ::Testing::PressKey(ZQ::Types::KeyDelete);
    EXPECT_SOON(outbox.Titles(), {L"Old"});
    AnswerMessageBox(kYes);
    RightClick(Control("draft"));
    Pick("Delete all drafts");
    EXPECT_SOON(outbox.Titles(), {});
    // With no draft left the badge is blank, not "[0]".
    EXPECT_SOON(Shown("drafts_badge"), L"");
}

TEST_F(Outbox, ADoubleClickOnABinDeletesOneDraft) {
    SignIn();
    for (int day = 0; day < 3; ++day)
        Save(std::to_string(day), send_state_saved, day);
    Click("draft");
    EXPECT_SOON(outbox.Titles().size(), 3u);
    AnswerMessageBox(kYes);
    ZQ::Testing::Click(outbox[L"0"]->FindChild("btn_del"));
    EXPECT_SOON(outbox.Titles(), {L"1", L"2"});
    // When "0" has gone, "1" moves up, and the second half of the double click lands on its bin.
    // It must count for nothing: "2" is deleted next, and "1" has to be the one left.
    ClickAgain(outbox[L"1"]->FindChild("btn_del"));
    AnswerMessageBox(kYes);
    ZQ::Testing::Click(outbox[L"2"]->FindChild("btn_del"));
    EXPECT_SOON(outbox.Titles(), {L"1"});
}

// The line comes back while the person is asked, or just before.
TEST_F(Outbox, TellsThatWhatIsToBeDeletedHasGone) {
    SignIn();
    Save("Late", send_state_waiting, 0);
    Click("draft");
    EXPECT_SOON(outbox.Titles(), {L"Late"});
    // Fetched while the row still exists, since the change below makes the draft one that has been
    // sent.
    auto* const bin = outbox[L"Late"]->FindChild("btn_del");
    // Two boxes are expected: the question whether to delete, and then the notice that the mail
    // has been sent.
    AnswerMessageBox(kYes);
    AnswerMessageBox(0);
    EMailNS::CEMailDraftManager::Of(account->GetContext())->Change("Late", [](auto& stored) {
        stored.SetState(send_state_sent);
        stored.SetReady(false);
    });
    ZQ::Testing::Click(bin);
    Texts told;
    EXPECT_TRUE(WaitFor([&] {
        // Taking the messages empties their store, so they are gathered over the rounds until both
        // have come.
        std::ranges::copy(TakeMessages(), std::back_inserter(told));
        return told.size() == 2;
    }));
    EXPECT_EQ(told.back(), Said("Email sent success"));
}

TEST_F(Outbox, IsEmptiedAlsoBeforeItWasShown) {
    SignIn();
    Save("Old", send_state_saved, 1);
    // The badge shows that the draft has arrived; the list itself is not opened in this test.
    EXPECT_SOON(Shown("drafts_badge"), L"[1]");
    AnswerMessageBox(kYes);
    RightClick(Control("draft"));
    Pick("Delete all drafts");
    EXPECT_SOON(Shown("drafts_badge"), L"");
}

TEST_F(Outbox, KeepsADraftThatIsBeingEdited) {
    SignIn();
    Save("Open", send_state_saved, 0);
    Click("draft");
    ZQ::Testing::Click(outbox[L"Open"]);
    // The bin refuses only while the editor is open, so the test waits for it before clicking.
    EXPECT_SOON(IEMailEditorAction::OpenExistsEditForm(account->GetContext(), "Open"), true);

    AnswerMessageBox(0);
    ZQ::Testing::Click(outbox[L"Open"]->FindChild("btn_del"));
    EXPECT_EQ(TakeMessages(), Texts{Said("Still edit the draft, can not delete.")});
    // Leaves a wrong deletion time to show; the row would still be there right after the click.
    Pause(200);
    EXPECT_EQ(outbox.Titles(), Texts{L"Open"});

    Save("Other", send_state_saved, 0);
    EXPECT_SOON(outbox.Titles().size(), 2u);
    AnswerMessageBox(kYes);
    AnswerMessageBox(0);
    RightClick(Control("draft"));
    Pick("Delete all drafts");
    // The draft in the editor is passed over and the other one goes, with a single question for
    // both and one notice for the one kept.
    EXPECT_SOON(outbox.Titles(), {L"Open"});
    EXPECT_EQ(TakeMessages(), (Texts{Said("Do you want to delete those emails?"),
                                     Said("Still edit the draft, can not delete.")}));
}

} // namespace
