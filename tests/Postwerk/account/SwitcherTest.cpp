/*
 * Puts the account list into a small window and checks its rows, badges and selection while
 * accounts are added, reordered, clicked and deleted. The fixture builds the window and attaches
 * the panel; after that the tests change only the accounts or the mail server and read the rows
 * back. Rows are addressed by position, and new accounts are added at the end, so the order in
 * which a test creates its accounts decides which row it looks at.
 */
#include "DllUIWrapper/controls/table/SimpleListBoxWrapper.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "Postwerk/account/ui/AccountManagerPanel.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/account/World.h"
#include "tests/Postwerk/support/SyncedAccount.h"

using namespace Varnu;
using namespace ZQ::Testing;

namespace {

class Switcher : public InWorld {
protected:
    Switcher() {
        // The layout is added first because the form is given nothing but its name. The panel and
        // the list are attached before the window is shown.
        AddLayout("switcher.xml", R"(<window width="52" height="300"><panel name="host" weight="1">
            <list name="account_list_panel" weight="1"/><button name="add_account"/><button name="main_setting"/>
            </panel></window>)");
        m_form = new UI::CXmlForm("switcher.xml");
        m_panel->Attach(m_form->FindControl("host"));
        rows.Attach(m_form->FindControl("account_list_panel"));
        m_form->Show();
    }
    // Runs before the destructor of InWorld, so the window is closed before the remaining accounts
    // are deleted.
    ~Switcher() override { m_form->Close(); }

    // A hidden badge reads as empty whatever text it still holds, so L"" means that the row shows
    // no number.
    std::wstring Badge(int row) {
        auto* const badge = rows.GetItem(row)->FindChild("badge");
        return badge->GetVisible() == 1 ? badge->GetText() : L"";
    }

    UI::CSimpleListBoxWrapper rows;

private:
    UI::CXmlForm* m_form;
    const boost::shared_ptr<UI::IAccountManagerPanelAction> m_panel =
        UI::IAccountManagerPanelAction::CreateNew();
};

} // namespace

TEST_F(Switcher, EachAccountShowsTheUnreadMailOfItsInbox) {
    const SyncedAccount ann(world.imap, "badge1@example.org", {SimpleMail("a"), SimpleMail("b")});
    const SyncedAccount bea(world.imap, "badge2@example.org");
    EXPECT_EQ(Badge(0), L"2");
    EXPECT_EQ(Badge(1), L"");
    // Reading the mails happens on the server alone; the Sync lets the program learn of it. The
    // other account gets no Sync for its new mail, which has to be noticed without help.
    ann.Admin({"flags", "add"}, {"\\Seen", "mailbox", "INBOX", "all"});
    ann.Sync();
    world.imap.Save("badge2@example.org", "INBOX", SimpleMail("new"));
    EXPECT_TRUE(WaitFor([&] { return Badge(1) == L"1"; }));
    EXPECT_EQ(Badge(0), L"");
}

TEST_F(Switcher, AnAccountThatGetsNoMailSaysSoWhileAnotherIsInFront) {
    // The first account is signed in with a password that the server refuses. The second is
    // created after it and so is the one in front, while row 0 has to show the trouble.
    const ServerAccount refused(RecordFor(world.imap), "down@example.org", "old"),
        current(world.imap, "up@example.org");
    const auto isDown = [&](int row) { return rows.GetItem(row)->FindChild("down")->GetVisible() == 1; };
    auto* const form = WaitForWindow("change_password");
    EXPECT_TRUE(WaitFor([&] { return isDown(0); }));
    form->FindControl("password_id")->SetText(L"secret");
    Click(form->FindControl("ok"));
    EXPECT_TRUE(WaitFor([&] { return !isDown(0); }));
    EXPECT_FALSE(isDown(1));
}

TEST_F(Switcher, RowsFollowTheAccountsAndOnlyAClickSwitches) {
    const ServerAccount first(world.imap, "row1@example.org"), second(world.imap, "row2@example.org");
    // Held in an optional so that the test can delete this account in the middle by destroying the
    // object.
    std::optional<ServerAccount> third(std::in_place, world.imap, "row3@example.org");
    auto* const accounts = G::ContextManager();
    int switches = 0;
    const auto subscription =
        G::GlobalNotificationManager()->onCurrentContextChanged.Add([&] { ++switches; });
    // The account created last is the current one, hence row 2 of rows 0 to 2.
    EXPECT_EQ(rows.GetSelectedItemIndex(), 2);

    Click(rows.GetItem(1));
    // A second click on the row that is already current must not count as a switch; `switches` is
    // still 1 further down.
    Click(rows.GetItem(1));
    EXPECT_EQ(accounts->GetCurrentContext(), second.GetContext());

    // The cells are listed in the order expected after the move: second, first, third. Comparing
    // the pointers shows that the rows were moved and not built anew.
    const std::vector cells{rows.GetItem(1), rows.GetItem(0), rows.GetItem(2)};
    accounts->SetPos(second.GetContext(), true);
    Settle();
    EXPECT_EQ((std::vector{rows.GetItem(0), rows.GetItem(1), rows.GetItem(2)}), cells);
    EXPECT_EQ(rows.GetSelectedItemIndex(), 0);
    EXPECT_EQ(switches, 1);

    Click(rows.GetItem(2));
    // The current account goes away while the order is second, first, third. The program falls
    // back to `first`, now in row 1, and not to `second`, which had been current before.
    third.reset();
    EXPECT_EQ(rows.GetCount(), 2);
    EXPECT_EQ(accounts->GetCurrentContext(), first.GetContext());
    EXPECT_EQ(rows.GetSelectedItemIndex(), 1);
}

TEST_F(Switcher, ADeletedAccountIsLeftThoughSomebodyFailsOnAnother) {
    const ServerAccount kept(world.imap, "row4@example.org");
    std::optional<ServerAccount> deleted(std::in_place, world.imap, "row5@example.org");
    // This handler is added once both accounts exist, so their creation is undisturbed. Its
    // exception must not keep the deletion from switching to the account that is left.
    const auto failing = G::GlobalNotificationManager()->onContextListChanged.Add(
        [] { throw std::runtime_error("a damaged database"); });
    deleted.reset();
    EXPECT_EQ(G::ContextManager()->GetCurrentContext(), kept.GetContext());
}
