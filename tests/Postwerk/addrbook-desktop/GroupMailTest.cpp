/*
 * Goes through the windows as a person would: a mail's sender becomes a contact, the contact gets
 * into a new group, and a mail is written to that group. It then looks into the recipient's
 * mailbox on the server to see whom the mail was addressed to. The desktop is a static object
 * here, which other code reaches through TheDesktop.
 */
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/main/MainWindow.h"
#include "tests/mailwire/servers/Postfix.h"
#include "tests/viewkit-desktop/Desktop.h"

using namespace ZQ::Testing;

// It is there before the toolkit starts.
static Desktop s_desktop;

Desktop& TheDesktop() {
    return s_desktop;
}

namespace {

TEST_F(MainWindow, ASenderBecomesAContactWhoseGroupGetsAMail) {
    Compose::Prepare();
    const Postfix smtp(Server());
    Put({.from = "Ida Placeholder <ida@example.org>", .subject = "Hello"});
    account.emplace(Server(), user, &smtp);
    const Book book(account->GetContext());
    Rows contacts(Control("addrbook_listview"), "title");

    ZQ::Testing::Click(list[L"Hello"]->FindChild("user_avatar"));
    ZQ::Testing::Click(Opened("add_user"));
    EXPECT_SOON(int(Opened("btn_edit")->GetVisible()), 1);
    ZQ::Testing::Click(Opened("btn_edit"));
    // The new name differs from the sender's, so the check at the end can tell the contact's name
    // from the one in the mail.
    Opened("family_name_input")->SetText(L"");
    Opened("first_name_input")->SetText(L"Ida Sample");
    ZQ::Testing::Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("family_name_input"));

    Click("btn_contact");
    RightClick(contacts[L"Ida Sample"]);
    Pick("New Contact Group Label");
    Opened("label_title_input")->SetText(L"Workshop");
    ZQ::Testing::Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    // The group has to be written before the compose window can suggest it.
    book.Settle();

    Compose window(account->GetContext());
    s_desktop.Activate(window->GetNativeWindow());
    window.Write("Welcome");
    window["subject"]->SetText(L"To all");
    // Lower case and incomplete, yet it has to find "Workshop".
    window.TypeInto("to", L"work");
    Rows suggestions(Opened("address_list"), "email_lab");
    ZQ::Testing::Click(suggestions[L"Workshop"]);
    EXPECT_SOON(window.Tokens("to"), Texts{L"Workshop"});
    ZQ::Testing::Click(window["tb_send"]);

    std::string to;
    // The result isn't needed: if time runs out, the text stays empty and the check below fails.
    WaitFor([&] {
        to = Server().Admin(
            {"fetch", "-u", "ida@example.org", "hdr.to", "mailbox", "INBOX", "subject", "To all"});
        return !to.empty();
    });
    EXPECT_THAT(to, testing::HasSubstr("Ida Sample"));
}

} // namespace
