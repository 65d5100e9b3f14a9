/*
 * Drives the mail menus and the toolbar and compares what they do with the mails on the server and
 * the rows in the window. Tests mostly put mails on the server, sign in, open folders until their
 * rows are there, act, and wait for the outcome. Many of them ask which mails of a conversation a
 * command may take along when its row stands for several, depending on who wrote them and where
 * they lie. The Menu tests run once for each way of choosing mails, while the others build their
 * own situation.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/page/bridge/PageCommands.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/ui/menu/ChosenMails.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "tests/mailwire/servers/Provider.h"

using namespace Varnu;
using namespace ZQ::Testing;
using Subjects = std::vector<std::string>;

namespace {

// Three ways to choose mails, which must do the same to the server.
enum class Way { Conversation, Several, Single };

// The parameter decides both how many mails are put and how the menu is opened, so that the test
// bodies can stay the same for all three ways.
class Menu : public MainWindow, public testing::WithParamInterface<Way> {
protected:
    // Puts the mail, and for several a second one, into the inbox.
    void PutChosen(const std::string& subject) {
        for (const std::string& name : Chosen(subject))
            Put({.subject = name, .read = true});
    }
    // For Several, "A" gives {"A", "A2"}. That is already in the sorted order of OnServer, so the
    // two can be compared directly.
    Subjects Chosen(const std::string& subject) const {
        return GetParam() == Way::Several ? Subjects{subject, subject + "2"} : Subjects{subject};
    }

    void Open(const std::wstring& subject) {
        if (GetParam() == Way::Several) {
            RightClick(list[subject]); // selects it without opening it
            // Closes the menu that the right click has opened, so that the second row can be
            // clicked.
            PressKey(ZQ::Types::KeyEscape);
            // When both rows are still selected from an earlier Open, another Ctrl click would
            // take the second one out of the selection again.
            if (list.Selected().size() < 2)
                ZQ::Testing::Click(list[subject + L"2"], Button::Left, Ctrl);
        }
        if (GetParam() != Way::Single)
            return RightClick(list[subject]);
        // Only waits until the mail has arrived. The row itself is not used, since this way opens
        // the menu for a mail id.
        list[subject];
        // The row does not tell the id, so the first 49 are tried and missing ones skipped.
        // Subjects have to be unique, because the menu is opened for each match.
        for (int id = 1; id < 50; ++id)
            if (const auto mail = (*account)->AppRes()->EMailInfoManager()->GetEMail(id);
                mail && mail->GetSubject() == subject)
                PluginNS::CEMailMenuUtils::PopupForEMail(account->GetContext(), id, 0);
    }
};

TEST_P(Menu, MarksMails) {
    PutChosen("A");
    // A read mail that is not chosen. It would turn up among the unseen ones if the command
    // reached too far.
    Put({.subject = "Other", .read = true});
    SignIn();
    Open(L"A");
    EXPECT_FALSE(MenuHas("Mark as read"));
    Pick("Mark as unread");
    EXPECT_SOON(OnServer("INBOX", "UNSEEN"), Chosen("A"));
    EXPECT_SOON(list[L"A"]->FindChild("email_flag")->GetVisible(), 1);
    Open(L"A");
    Pick("Mark as read");
    EXPECT_SOON(OnServer("INBOX", "UNSEEN"), {});
    // The checks of the star expect exactly one mail, "A", which does not fit the two mails of
    // Several.
    if (GetParam() == Way::Several)
        return;

    Open(L"A");
    Pick("Star");
    EXPECT_SOON(OnServer("INBOX", "FLAGGED"), {"A"});
    EXPECT_SOON(list[L"A"]->FindChild("email_star")->IsSelected(), true);
    Open(L"A");
    Pick("Remove the star");
    EXPECT_SOON(OnServer("INBOX", "FLAGGED"), {});
}

TEST_P(Menu, MovesMails) {
    CreateFolder("Projects");
    for (const char* subject : {"Trashed", "Spam", "Filed", "Archived"})
        PutChosen(subject);
    SignIn();
    Open(L"Trashed");
    EXPECT_FALSE(MenuHas("Not spam"));
    Pick("Move to Trash");
    EXPECT_SOON(OnServer("Trash"), Chosen("Trashed"));

    Open(L"Spam");
    Pick("Mark as spam");
    EXPECT_SOON(OnServer("Junk"), Chosen("Spam"));

    Open(L"Filed");
    Pick("Move to");
    // The submenu offers the user's own folder and none of the system folders, which have entries
    // of their own.
    EXPECT_EQ(MenuTitles(), Texts{L"Projects"});
    // This is a folder's name and not a text id. It works because Said gives the name back
    // unchanged.
    Pick("Projects");
    EXPECT_SOON(OnServer("Projects"), Chosen("Filed"));
    EXPECT_SOON(OnServer("INBOX"), Chosen("Archived"));
    // The filed rows must have left the list before the next Open chooses among what remains.
    EXPECT_SOON(list.Titles().size(), Chosen("Archived").size());
    Open(L"Archived");
    Pick("Move to Archive");
    EXPECT_SOON(OnServer("Archive"), Chosen("Archived"));

    Click("junk");
    Open(L"Spam");
    EXPECT_FALSE(MenuHas("Mark as spam"));
    Pick("Not spam");
    EXPECT_SOON(OnServer("Junk"), {});
    // Read without waiting: once the mails have left Junk they must already be in the inbox. More
    // is allowed there, because "Archived" was awaited in its new folder but not as gone from the
    // old one.
    EXPECT_THAT(OnServer("INBOX"), testing::IsSupersetOf(Chosen("Spam")));
}

TEST_P(Menu, DeletesForGoodOnlyAfterAYes) {
    Put({.subject = "Other", .read = true});
    PutChosen("A");
    SignIn();
    Open(L"A");
    // The answer has to be set before the command that brings up the message box.
    AnswerMessageBox(kNo);
    Pick("Delete Permanent");
    EXPECT_TRUE(WaitFor([] { return TakeMessages() == Texts{Said("Do you want to delete those emails?")}; }));
    // Nothing is supposed to happen, so there is no change to wait for. After the pause the chosen
    // mails and "Other" must still be there: 2 mails, or 3 for Several.
    Pause(300);
    EXPECT_EQ(OnServer("INBOX").size(), Chosen("A").size() + 1);
    // A refused deletion must not move the selection on to the next mail, which the next command
    // would then mean.
    EXPECT_THAT(list.Selected(), testing::Not(testing::Contains(L"Other")));

    Open(L"A");
    AnswerMessageBox(kYes);
    Pick("Delete Permanent");
    EXPECT_SOON(OnServer("INBOX"), {"Other"});
    EXPECT_SOON(list.Titles(), {L"Other"});
    // Deleting for good must not turn into a move to the trash.
    EXPECT_SOON(OnServer("Trash"), Subjects{});
}

INSTANTIATE_TEST_SUITE_P(, Menu, testing::Values(Way::Conversation, Way::Several, Way::Single));

using OpenMenu = MainWindow;

TEST_F(OpenMenu, MeansNoAnswerThatHasComeMeanwhile) {
    Put({.subject = "Plan", .id = "plan@x"});
    SignIn();
    // Opens the menu first and lets an answer arrive while it is open. Waiting for the new summary
    // proves that the window already knows the answer when the entry is picked. The text is
    // narrowed character by character, so it has to be ASCII.
    const auto answerDuringMenu = [this](const std::string& subject, const std::wstring& text) {
        RightClick(list[L"Plan"]);
        Put({.from = "ben@example.org",
             .subject = subject,
             .text = std::string(text.begin(), text.end()),
             .answers = "plan@x"});
        EXPECT_SOON(list.TextsOf("email_summary"), Texts{text});
    };
    answerDuringMenu("Re: Plan", L"Second");
    Pick("Mark as read");
    // The menu was opened when the row held "Plan" alone, so "Re: Plan" stays unread although it
    // belongs to the same conversation by now.
    EXPECT_SOON(OnServer("INBOX", "SEEN"), Subjects{"Plan"});
    answerDuringMenu("Re: Re: Plan", L"Third");
    Pick("Move to Trash");
    // This time the menu was opened with two mails in the row. Both go, and the third, which came
    // afterwards, stays in the inbox.
    EXPECT_SOON(OnServer("Trash"), (Subjects{"Plan", "Re: Plan"}));
    EXPECT_EQ(OnServer("INBOX", "UNSEEN"), Subjects{"Re: Re: Plan"});
}

// Anybody who has got a copy of it can name it as the mail that he answers. What was thrown away isn't
// missed.
TEST_F(OpenMenu, MarksAStrangersMailAsReadWithoutWhatAFriendHasWrittenElsewhere) {
    const std::string priya = "priya@example.org";
    // A mail sent to this address makes her somebody to whom the user has written. The sender of
    // "Sneakers" has no such mail.
    Put({.from = user, .to = priya, .subject = "Hello", .folder = "Sent"});
    Put({.from = priya, .subject = "Contract", .id = "contract@x", .folder = "Archive"});
    Put({.from = priya, .subject = "Draft", .answers = "contract@x", .folder = "Trash"});
    Put({.from = "eve@evil.example", .subject = "Sneakers", .answers = "contract@x"});
    SignIn();
    // Waiting for a row in each folder makes sure that its mails have come in before the command
    // is tried. The inbox is last, because the row is clicked there.
    for (const char* folder : {"sent", "delete", "allmail", "email_tab"}) {
        Click(folder);
        EXPECT_SOON(list.Titles().size(), 1u);
    }
    RightClick(list[L"Sneakers"]);
    Pick("Mark as read");
    EXPECT_SOON(OnServer("INBOX", "SEEN"), Subjects{"Sneakers"});
    // The mail in the trash is marked along with the stranger's, while the friend's mail in the
    // archive stays unread.
    EXPECT_SOON(OnServer("Trash", "SEEN"), Subjects{"Draft"});
    EXPECT_EQ(OnServer("Archive", "SEEN"), Subjects{});
}

TEST_F(OpenMenu, StarsWhatTheRowShowsAndNotAnAnswerThatWasThrownAway) {
    Put({.subject = "Plan", .id = "plan@x"});
    Put({.subject = "Re: Plan", .answers = "plan@x", .folder = "Trash"});
    SignIn();
    // Opens the trash first, so that the window knows the answer there. Otherwise the test would
    // pass without having had anything to leave out.
    Click("delete");
    EXPECT_SOON(list.Titles().size(), 1u);
    Click("email_tab");
    RightClick(list[L"Plan"]);
    Pick("Star");
    EXPECT_SOON(OnServer("INBOX", "FLAGGED"), Subjects{"Plan"});
}

class MailsOwnMenu : public MainWindow {
protected:
    // Counts up from 1 and dereferences each mail on the way. The mail must have arrived and no id
    // before it may be missing, so wait for its row before calling this.
    int IdOf(const std::wstring& subject) const {
        int id = 1;
        while (account->GetContext()->AppRes()->EMailInfoManager()->GetEMail(id)->GetSubject() != subject)
            ++id;
        return id;
    }
};

TEST_F(MailsOwnMenu, ArchivesAMailFromWhereverItLies) {
    for (const char* subject : {"Seen there", "Found"})
        Put({.subject = subject, .folder = "Trash"});
    SignIn();
    Click("delete");
    EXPECT_SOON(list.Titles().size(), 2u);
    const int trash = FolderId(PluginNS::folder_trash);
    // The first mail comes with the folder in which it is seen, the second with 0, which names
    // none. Both must leave the trash.
    for (const auto& [subject, folderId] : {std::pair(L"Seen there", trash), {L"Found", 0}}) {
        PluginNS::CEMailMenuUtils::PopupForEMail(account->GetContext(), IdOf(subject), folderId);
        Pick("Move to Archive");
    }
    EXPECT_SOON(OnServer("Archive"), (Subjects{"Found", "Seen there"}));
    EXPECT_SOON(OnServer("Trash"), {});
}

using FoundMail = MailsOwnMenu;

TEST_F(FoundMail, IsArchivedFromWhereItLiesButWhatWasThrownAwayOnlyAlone) {
    CreateFolder("Work");
    Put({.subject = "Kept", .id = "kept@x", .folder = "Work"});
    Put({.subject = "Thrown away", .answers = "kept@x", .folder = "Trash"});
    Put({.subject = "New"});
    SignIn();
    Click("delete");
    EXPECT_SOON(list.Titles(), Texts{L"Thrown away"});
    Click("btn_email_folder");
    ZQ::Testing::Click(folders[L"Work"]);
    EXPECT_SOON(list.Titles().size(), 1u);
    const PluginNS::CEMailContentBeanID kept(IdOf(L"Kept")), thrownAway(IdOf(L"Thrown away")),
        other(IdOf(L"New"));
    const auto archive = [&](const PluginNS::CEMailActionManager::mail_ids_t& mails) {
        account->GetContext()->AppRes()->EMailActionManager()->MoveToTypedFolder(PluginNS::folder_allmail, 0,
                                                                                 mails);
    };
    // Next to other mails the one in the trash is passed over, although it is named in the call.
    // By itself, further down, it is meant and goes to the archive.
    archive({kept, thrownAway, other});
    EXPECT_SOON(OnServer("Archive"), (Subjects{"Kept", "New"}));
    EXPECT_EQ(OnServer("Trash"), Subjects{"Thrown away"}); // it would have been moved first
    const auto actions = account->GetContext()->AppRes()->EMailActionManager();
    // "Kept" is in the archive already and the mail in the trash does not count beside it, so
    // nothing remains to be archived.
    EXPECT_FALSE(actions->CanBeArchived(0, {thrownAway, kept}));
    archive({thrownAway});
    EXPECT_SOON(OnServer("Archive"), (Subjects{"Kept", "New", "Thrown away"}));
}

TEST_F(FoundMail, IsFiledWithoutWhatWasThrownAwayBefore) {
    CreateFolder("Work");
    Put({.subject = "Kept", .id = "kept@x"});
    Put({.subject = "Thrown away", .answers = "kept@x", .folder = "Trash"});
    SignIn();
    Click("delete");
    EXPECT_SOON(list.Titles(), Texts{L"Thrown away"});
    const int kept = IdOf(L"Kept"), thrownAway = IdOf(L"Thrown away");
    const auto file = [&](const std::vector<int>& mailIds) {
        const auto own = account->GetContext()->AppRes()->EMailFolderManager()->GetNormalFolderList();
        // "Work" is the one folder that the test has created, so it is the first in the list of
        // the user's own. at() throws if that list is empty.
        PluginNS::CChosenMails(account->GetContext(), 0, mailIds).MoveTo(own.at(0)->GetRecordId());
    };
    file({thrownAway, kept});
    EXPECT_SOON(OnServer("Work"), Subjects{"Kept"});
    EXPECT_EQ(OnServer("Trash"), Subjects{"Thrown away"});
    // Named alone, the mail from the trash is what the user means, so now it is filed as well.
    file({thrownAway});
    EXPECT_SOON(OnServer("Work"), (Subjects{"Kept", "Thrown away"}));
}

// Who has got a copy of it can name it as the one that he answers.
TEST_F(FoundMail, OfAStrangerIsFiledWithoutWhatOthersHaveWrittenElsewhere) {
    CreateFolder("Work");
    Put({.from = "priya@example.org", .subject = "Contract", .id = "contract@x", .folder = "Archive"});
    Put({.from = "eve@evil.example", .subject = "Sneakers", .answers = "contract@x"});
    SignIn();
    Click("allmail");
    EXPECT_SOON(list.Titles().size(), 1u);
    const auto own = account->GetContext()->AppRes()->EMailFolderManager()->GetNormalFolderList();
    // Both ids are handed over, yet just the stranger's mail may move. The user has written to
    // neither sender, and "Contract" lies in another folder.
    PluginNS::CChosenMails(account->GetContext(), 0, std::vector{IdOf(L"Sneakers"), IdOf(L"Contract")})
        .MoveTo(own.at(0)->GetRecordId());
    EXPECT_SOON(OnServer("Work"), Subjects{"Sneakers"});
    EXPECT_EQ(OnServer("Archive"), Subjects{"Contract"});
}

TEST_F(FoundMail, OfColleaguesWhoHaveOnlyGotAnswersIsFiledAsAWhole) {
    CreateFolder("Work");
    Put({.from = "gia@example.org", .subject = "Plan", .id = "plan@x", .folder = "Archive"});
    // This answer went to both colleagues, which makes the difference to the stranger in the test
    // before: here the archived mail is filed together with the new one.
    Put({.from = user,
         .to = "gia@example.org, hal@example.org",
         .subject = "Re: Plan",
         .answers = "plan@x",
         .folder = "Sent"});
    Put({.from = "hal@example.org", .subject = "AW: Plan", .answers = "plan@x"});
    SignIn();
    // The archive and the sent folder must both have been read, since the older mail lies in one
    // and the user's answer in the other.
    for (const char* folder : {"allmail", "sent"}) {
        Click(folder);
        EXPECT_SOON(list.Titles().size(), 1u);
    }
    const auto own = account->GetContext()->AppRes()->EMailFolderManager()->GetNormalFolderList();
    PluginNS::CChosenMails(account->GetContext(), 0, std::vector{IdOf(L"AW: Plan"), IdOf(L"Plan")})
        .MoveTo(own.at(0)->GetRecordId());
    EXPECT_SOON(OnServer("Work"), (Subjects{"AW: Plan", "Plan"}));
}

TEST_F(MailsOwnMenu, LeavesAMailToOneselfInSentWhenItIsThrownAway) {
    // One time for both copies. With the same id, subject and time they are the same mail, lying
    // in Sent and in the trash.
    const std::time_t sent = std::time(nullptr) - 60;
    for (const char* subject : {"Label", "Menu"})
        for (const char* folder : {"Sent", "Trash"})
            Put({.subject = subject,
                 .id = "qzt_" + std::string(subject) + "@zorvan.local",
                 .time = sent,
                 .folder = folder});
    SignIn();
    Click("sent");
    EXPECT_SOON(list.Titles().size(), 2u);
    Click("delete");
    EXPECT_SOON(list.Titles().size(), 2u);

    const auto context = account->GetContext();
    const int trash = FolderId(PluginNS::folder_trash);
    AnswerMessageBox(kYes);
    // The first mail is deleted by a page's command, the second by the menu. Both name the trash
    // as the folder, so only the copy there may go.
    UI::PostPageCommand(context, {},
                        "cmd=movetotrash&emailid=" + std::to_string(IdOf(L"Label")) +
                            "&folderid=" + std::to_string(trash));
    EXPECT_SOON(OnServer("Trash"), {"Menu"});
    PluginNS::CEMailMenuUtils::PopupForEMail(context, IdOf(L"Menu"), trash);
    AnswerMessageBox(kYes);
    Pick("Delete Permanent");
    EXPECT_SOON(OnServer("Trash"), {});
    EXPECT_EQ(OnServer("Sent"), (Subjects{"Label", "Menu"}));
}

class Toolbar : public MainWindow {
protected:
    bool Enabled(const char* button) const { return Control(button)->IsEnabled(); }
    // Returns once the toolbar is visible and its reply button enabled, the sign that a mail is
    // shown. A button clicked earlier could still be disabled.
    void Open(const std::wstring& subject) {
        ZQ::Testing::Click(list[subject]);
        ASSERT_TRUE(
            WaitFor([&] { return Enabled("tab_reply") && Control("email_toolbar")->GetVisible() == 1; }));
    }
};

TEST_F(Toolbar, MovesWhatIsShownAndGoesOnToTheNext) {
    // Put in reverse, so that the newest mail, "A", is at the top and the list reads A, B, C, D.
    for (const char* subject : {"D", "C", "B", "A"})
        Put({.subject = subject});
    SignIn();
    EXPECT_FALSE(Enabled("tab_reply"));
    Open(L"A");
    const struct {
        const char *button, *folder, *subject;
        const wchar_t* next;
    } steps[] = {{"tab_archive", "Archive", "A", L"B"},
                 {"tab_spam", "Junk", "B", L"C"},
                 {"tab_delete", "Trash", "C", L"D"}};
    // Each step files the mail shown and expects the one below it to be selected without another
    // click. Archiving A leads to B, marking B as spam to C, and deleting C to D.
    for (const auto& step : steps) {
        Click(step.button);
        EXPECT_SOON(OnServer(step.folder), {step.subject});
        EXPECT_SOON(list.Titles().front(), step.next);
        EXPECT_SOON(list.Selected(), Texts{step.next});
    }
    EXPECT_SOON(OnServer("INBOX"), Subjects{"D"});

    Click("junk");
    // A change of folder leaves no mail shown, so the buttons are disabled until one is opened.
    EXPECT_FALSE(Enabled("tab_delete"));
    Open(L"B");
    EXPECT_FALSE(Enabled("tab_spam"));
    EXPECT_TRUE(Enabled("tab_archive"));
    Click("tab_archive");
    EXPECT_SOON(list.Titles(), {});
    EXPECT_FALSE(Enabled("tab_reply")); // nothing is shown any more
}

// All mail is archived there, but for what lies in the inbox, too.
TEST_F(Toolbar, ArchivesFromAnotherLabelOnlyWhatIsInTheInbox) {
    Provider provider;
    provider.Ask("account.folders.update(Work=Folder('Work', ''))");
    // "A" has the label Work alone, while "B" lies in the inbox as well. "A" is the newer one and
    // therefore stands above "B" in Work.
    provider.Ask("account.save('A', 'Work', ago=1)");
    provider.Ask("account.save('B', also=['Work'], ago=2)");
    // Set up directly instead of through SignIn, which would connect to the shared Dovecot server.
    account.emplace(PluginNS::EMailDomainInfo{"", "127.0.0.1:" + std::to_string(provider.GetPort()),
                                              "127.0.0.1:" + provider.Ask("account.smtp"), "", "", ""},
                    "sam@example.org");
    EXPECT_SOON(list.Titles(), Texts{L"B"});
    Click("btn_email_folder");
    ZQ::Testing::Click(folders[L"Work"]);
    EXPECT_SOON(list.Titles(), (Texts{L"A", L"B"}));
    Open(L"A");
    EXPECT_FALSE(Enabled("tab_archive"));
    Click("tab_archive");
    EXPECT_EQ(list.Selected(), Texts{L"A"}); // the next press would have meant the next mail
    RightClick(list[L"A"]);
    EXPECT_FALSE(MenuHas("Move to Archive"));
    PressKey(ZQ::Types::KeyEscape);
    Open(L"B");
    Click("tab_archive");
    // "B" is still listed under Work, but it has left the inbox, so it cannot be archived a second
    // time.
    EXPECT_SOON(Enabled("tab_archive"), false);
    Click("email_tab");
    EXPECT_SOON(list.Titles(), Texts{});
}

TEST_F(Toolbar, BringsBackToItsConversationWhatIsNotSpam) {
    Put({.subject = "Owls", .id = "owls@x"});
    Put({.subject = "At 8 pm", .answers = "owls@x", .folder = "Junk"});
    SignIn();
    EXPECT_SOON(list.Titles(), {L"Owls"});
    Click("junk");
    Open(L"At 8 pm");
    RightClick(list[L"At 8 pm"]);
    Pick("Not spam");
    EXPECT_SOON(list.Titles(), Texts{});
    Click("email_tab");
    // One row for two mails: the one brought back has joined the conversation that it answers.
    EXPECT_SOON(list.Titles().size(), 1u);
    EXPECT_EQ(OnServer("INBOX"), (Subjects{"At 8 pm", "Owls"}));
}

// Whoever has got a copy of it can name it as the mail that he answers.
TEST_F(Toolbar, LeavesAFriendsMailInItsPlaceWhenAStrangersIsSpam) {
    const std::string priya = "priya@example.org";
    Put({.from = user, .to = priya, .subject = "Hello", .folder = "Sent"});
    for (const std::string id : {"a", "b"}) {
        Put({.from = priya, .subject = "Contract " + id, .id = id + "@x"});
        const std::string spammer = id == "a" ? "eve@evil.example" : user; // or who says so
        Put({.from = spammer, .subject = "Pills " + id, .answers = id + "@x"});
    }
    SignIn();
    // Loads the sent mail first, as it tells to whom the user has written.
    Click("sent");
    EXPECT_SOON(list.Titles(), {L"Hello"});
    Click("email_tab");
    EXPECT_SOON(list.Titles().size(), 2u);
    // The same rule is tried from both sides, with the toolbar for the first conversation and the
    // menu for the second.
    Open(L"Pills a");
    Click("tab_spam");
    EXPECT_SOON(OnServer("Junk"), {"Pills a"});
    RightClick(list[L"Pills b"]);
    Pick("Mark as spam");
    EXPECT_SOON(OnServer("Junk"), {"Pills a", "Pills b"});
    EXPECT_EQ(OnServer("INBOX"), (Subjects{"Contract a", "Contract b"}));

    Open(L"Contract a"); // alone, it is meant
    Click("tab_spam");
    EXPECT_SOON(OnServer("INBOX"), {"Contract b"});
}

// As the former, and he can call himself like another friend.
TEST_F(Toolbar, LeavesAFriendsMailInItsPlaceWhenAnothersNewerIsSpam) {
    const std::string priya = "priya@example.org", tomas = "tomas@example.org";
    // The user has written to both, so being known cannot decide between them here.
    Put({.from = user, .to = priya + ", " + tomas, .subject = "Hello", .folder = "Sent"});
    Put({.from = priya, .subject = "Contract", .id = "a@x"});
    Put({.from = tomas, .subject = "Pills", .answers = "a@x"});
    Put({.from = tomas, .subject = "More pills", .answers = "a@x"});
    SignIn();
    Click("sent");
    EXPECT_SOON(list.Titles(), {L"Hello"});
    Click("email_tab");
    Open(L"More pills");
    Click("tab_spam");
    // Both mails of the sender whose mail was marked are taken, the older one too, while the other
    // friend's stays.
    EXPECT_SOON(OnServer("Junk"), {"More pills", "Pills"});
    EXPECT_EQ(OnServer("INBOX"), (Subjects{"Contract"}));
}

// A school's mail comes from an address to which nobody writes, either.
TEST_F(Toolbar, LeavesAnotherStrangersMailInItsPlaceWhenTheNewestIsSpam) {
    // Nothing was ever sent to either address, so the two senders are equally unknown. The mails
    // of the one who wrote the newest go, and the other's stays.
    Put({.from = "office@school.example", .subject = "Exam", .id = "exam@x"});
    Put({.from = "eve@evil.example", .subject = "Pills", .answers = "exam@x"});
    Put({.from = "eve@evil.example", .subject = "More pills", .answers = "exam@x"});
    SignIn();
    Open(L"More pills");
    Click("tab_spam");
    EXPECT_SOON(OnServer("Junk"), {"More pills", "Pills"});
    EXPECT_EQ(OnServer("INBOX"), (Subjects{"Exam"}));
}

// As that of somebody whose account was stolen. Who has only begun the conversation means no harm.
TEST_F(Toolbar, TakesTheMailThatTheRowShowsAsSpam) {
    Put({.from = user, .to = "olga@example.org, priya@example.org", .subject = "Hello", .folder = "Sent"});
    Put({.from = "kurt@inn.example", .subject = "Table", .id = "table@x"});
    Put({.from = user, .subject = "Thanks", .answers = "table@x"}); // which came back from a list
    Put({.from = "olga@example.org", .subject = "Casino", .answers = "table@x"});
    Put({.from = "priya@example.org", .subject = "Contract", .id = "contract@x"});
    Put({.from = "eve@evil.example", .subject = "Pills", .answers = "contract@x"});
    Put({.from = "priya@example.org", .subject = "Signed", .answers = "contract@x"});
    SignIn();
    Click("sent");
    EXPECT_SOON(list.Titles(), {L"Hello"});
    Click("email_tab");
    Open(L"Casino");
    Click("tab_spam");
    // The sender is known but did not begin this conversation, so the mail that the row shows is
    // the one taken. "Table" and "Thanks" stay.
    EXPECT_SOON(OnServer("Junk"), {"Casino"});
    Open(L"Signed");
    Click("tab_spam");
    // Here the newest mail is from the friend who began the conversation. Hers are spared, and the
    // stranger's "Pills" between them goes instead.
    EXPECT_SOON(OnServer("Junk"), {"Casino", "Pills"});
    EXPECT_EQ(OnServer("INBOX"), (Subjects{"Contract", "Signed", "Table", "Thanks"}));
}

// The second half of a double click may come when the mail has just gone.
TEST_F(Toolbar, FilesNothingWhereNoMailIsShown) {
    // With no mails the call must return before it uses the context, which is null here.
    PluginNS::CChosenMails(nullptr, 0, std::vector<int>()).MoveToType(PluginNS::folder_junk);
}

TEST_F(Toolbar, GoesOnToTheNextAlsoAfterTheMenuHasFiledSeveral) {
    CreateFolder("Projects");
    for (const char* subject : {"D", "C", "B", "A"})
        Put({.subject = subject});
    SignIn();
    Open(L"B");
    // Adds "C" to "B", which is already open. The right click on a selected row then keeps both
    // for the menu.
    ZQ::Testing::Click(list[L"C"], Button::Left, Ctrl);
    RightClick(list[L"C"]);
    Pick("Move to");
    Pick("Projects");
    EXPECT_SOON(OnServer("Projects"), Subjects{"B", "C"});
    // The selection goes on to the mail below the filed ones and not back up to "A".
    EXPECT_SOON(list.Selected(), Texts{L"D"});
}

TEST_F(Toolbar, AsksBeforeItDeletesInTheTrash) {
    Put({.subject = "B", .folder = "Trash"});
    Put({.subject = "A", .folder = "Trash"});
    SignIn();
    Click("delete");
    Open(L"A");
    // In the trash the same button deletes for good, and its text says so.
    EXPECT_SOON(Shown("tab_delete"), Said("Delete Permanent"));
    AnswerMessageBox(kNo);
    Click("tab_delete");
    // Waits for the question itself. Without it, an unchanged selection would prove nothing about
    // the answer No.
    EXPECT_TRUE(WaitFor([] { return !TakeMessages().empty(); }));
    EXPECT_SOON(list.Selected(), Texts{L"A"});

    AnswerMessageBox(kYes);
    Click("tab_delete");
    EXPECT_SOON(OnServer("Trash"), {"B"});
}

} // namespace
