/*
 * Checks how senders get into categories: by themselves, through a plug-in that sorts them, or by
 * hand, through menus and the form in which a category is made, renamed and filled. A test puts
 * its mails on the server, calls Begin with their number and then works in the main window and the
 * form. The result is read from the lists or from the stored address, whose group id leads to its
 * category and is 0 without one.
 */
#include "tests/Postwerk/main/Correspondents.h"

#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/SmartFilterUtils.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Dialogs.h"
#include "tests/Postwerk/addrbook/Book.h"

using namespace Varnu;
using namespace ZQ::Testing;
using namespace ZQ::Types;

namespace {

// The first address that any test of this program stores asks for the component.
struct Classifier : testing::Environment {
    void SetUp() override {
        GetExtcore()->LoadPlugin(CGlobalPathManager::GetResFolderFile("../PlugIns/categories.dylib").c_str());
    }
};
// This runs while the program's globals are set up, and so before any test. The test library owns
// the environment and deletes it.
const auto* const s_classifier = testing::AddGlobalTestEnvironment(new Classifier);

class Category : public Correspondents {
protected:
    static ZQ::UI::IUIObject* InForm(const char* name) { return FindInWindows(name); }
    static bool IsFormOpen() { return InForm("address_list") != nullptr; }

    void OpenNew() {
        Click("btn_contact_tool");
        Pick("New category");
        ASSERT_TRUE(WaitFor(IsFormOpen));
    }
    // The second entry of the menu opens the form, so a new entry above it would break this. On a
    // shorter menu at() throws.
    void Manage(const std::wstring& title) {
        RightClick(categories[title]);
        EXPECT_TRUE(PickFromMenu(MenuTitles().at(1)));
        ASSERT_TRUE(WaitFor(IsFormOpen));
    }
    static void TypeSenders(const std::wstring& text) {
        ZQ::Testing::Click(InForm("editor_text"));
        InForm("editor_text")->SetText(text.c_str());
    }
    static void ExpectToast(const std::wstring& part) {
        Texts messages;
        // Taking the messages also removes them, so the ones from the successful try are kept for
        // the comparison, which allows just one.
        EXPECT_TRUE(WaitFor([&] { return !(messages = TakeMessages()).empty(); }));
        EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr(part)));
    }
    // The group id on the address is the number of a stored category, not its type, so the
    // category has to be looked up.
    int TypeOf(const std::string& address) const {
        return Categories()->GetContactGroupById(Address(address)->GetGroupId())->GetGroupType();
    }
};

TEST_F(Category, NewSendersAreSortedAndOthersOnRequest) {
    using Type = PluginNS::CEMailContactGroup;
    Put({.from = "no-reply@example.org", .subject = "Notice"});
    Put({.from = "Service@PayPal.com", .subject = "Bill"});
    Put({.subject = "Hello"});
    Begin(3);
    // Latest mail first: Hello has no category, the bill is Finance and the notice is Notify.
    EXPECT_SOON(list.TextsOf("email_contactgroup"), {L"", Said("Category Finance"), Said("Category Notify")});

    // One sender is taken out of its category and the other is put by hand into one that the
    // sorting would not have chosen.
    Address("no-reply@example.org")->ChangeAddressType(0);
    Address("service@paypal.com")
        ->ChangeAddressType(Categories()->GetContactGroupByType(Type::Travel)->GetRecordId());
    EXPECT_SOON(list.TextsOf("email_contactgroup"), {L"", Said("Category Travel"), L""});
    EXPECT_TRUE(CSmartFilterUtils::DoFilterFor(account->GetContext(), {"service@paypal.com"}));
    RightClick(Control("cbx_dialoga_group"));
    Pick("Sort senders into categories");
    EXPECT_SOON(TypeOf("no-reply@example.org"), Type::Notify);
    // Notify above shows that the sorting has run. It would have chosen Finance here, but a sender
    // who already has a category keeps it.
    EXPECT_EQ(TypeOf("service@paypal.com"), Type::Travel);
}

TEST_F(Category, IsMadeRenamedAndDeleted) {
    Put({.subject = "One"});
    Put({.from = "Ben Example <ben@example.org>", .subject = "Two"});
    Begin(2);
    OpenNew();
    Type(L"Team");
    TypeSenders(L"ann@example.org;ben@example.org");
    ZQ::Testing::Click(InForm("btn_ok"));
    ZQ::Testing::Click(categories[L"Team"]);
    // Ben's mail is the later one, so he stands first although Ann was typed first.
    EXPECT_SOON(members.Titles(), {L"Ben Example", L"Ann Example"});
    EXPECT_SOON(categories.TextsOf("emailcontact_group_badge").back(), L"[2]");

    Manage(L"Team");
    EXPECT_FALSE(InForm("category_text")->IsEnabled());
    ZQ::Testing::Click(InForm("btn_modify_category_name"));
    InForm("category_text")->SetText(L"Friends");
    // The rows show name and address together, and the search below finds Ben by capitals all the
    // same.
    const Rows listed(InForm("address_list"), "email_lab");
    ZQ::Testing::Click(InForm("filter_edit"));
    Type(L"BEN");
    EXPECT_SOON(listed.Titles(), Texts{L"Ben Example <ben@example.org>"});
    PressKey(KeyDown);
    EXPECT_TRUE(InForm("address_list")->HasFocus());
    ZQ::Testing::Click(listed.InSight().back()->FindChild("delete"));
    // Ann is still a member, so the note for an empty category must stay away.
    EXPECT_EQ(InForm("txt_no_content")->GetVisible(), 0);
    PressKey(KeyReturn);
    EXPECT_SOON(members.Titles(), {L"Ann Example"});
    EXPECT_SOON(Shown("caption_lab"), L"Friends");

    RightClick(categories[L"Friends"]);
    // The answer has to be ready before the entry is picked, as picking it brings up the question.
    AnswerMessageBox(kYes);
    EXPECT_TRUE(PickFromMenu(MenuTitles().back()));
    // The program has five categories of its own, and they are left. The two people stand by
    // themselves again.
    EXPECT_SOON(categories.Titles().size(), 5u);
    EXPECT_SOON(people.Titles(), {L"Ben Example", L"Ann Example"});
    EXPECT_SOON(Shown("caption_lab"), Said("Dialoga"));
}

TEST_F(Category, ItsFormStoresNothingThatIsIncompleteOrCancelled) {
    Put({});
    Begin(1);
    OpenNew();
    // Nothing has been typed, so Return closes the form without a complaint or a question.
    PressKey(KeyReturn);
    EXPECT_SOON(IsFormOpen(), false);

    OpenNew();
    TypeSenders(L"ann@example.org");
    ZQ::Testing::Click(InForm("btn_ok"));
    ExpectToast(Said("Please enter category name."));
    InForm("category_text")->SetText(L"Team");
    // Nobody has written from this address, so it is refused even though the name is there now,
    // and the message has to say which address it was.
    TypeSenders(L"stranger@example.org");
    ZQ::Testing::Click(InForm("btn_ok"));
    ExpectToast(L"stranger@example.org");
    ZQ::Testing::Click(InForm("category_text"));
    AnswerMessageBox(ZQ::UI::AnswerNo); // what is typed is asked about
    PressKey(KeyEscape);
    EXPECT_SOON(IsFormOpen(), false);
    // The two checks below look only once, so something stored by mistake gets time to appear.
    Pause(300);
    EXPECT_EQ(categories.Titles().size(), 5u);
    EXPECT_EQ(Address("ann@example.org")->GetGroupId(), 0);
}

TEST_F(Category, MembersAreChosenFromTheAddressBook) {
    Put({});
    Begin(1);
    Book(account->GetContext()).Add("Annie", {"ann@example.org"});
    Manage(Said("Category Social"));
    // Taken before the address book opens, as that window has a btn_ok and an address_list of its
    // own, which InForm finds from then on.
    ZQ::UI::IUIObject* const ok = InForm("btn_ok");
    const Rows listed(InForm("address_list"), "email_lab");
    ZQ::Testing::Click(InForm("add_account_btn"));
    Opened("select_list");
    DoubleClick(Rows(InForm("address_list"), "email_lab")[L"Annie"]);
    ZQ::Testing::Click(InForm("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    // Chosen as Annie, but listed here under the name from her mail.
    EXPECT_SOON(listed.Titles(), {L"Ann Example <ann@example.org>"});
    ZQ::Testing::Click(ok);
    EXPECT_SOON(TypeOf("ann@example.org"), PluginNS::CEMailContactGroup::Social);
}

TEST_F(Category, OneOfTheProgramsKeepsItsNameAndLosesMembersByKey) {
    Put({.from = "Inn <inn@booking.com>"});
    Begin(1);
    // Travel is the third of the categories, and the sorting has put the sender there already.
    EXPECT_SOON(categories.TextsOf("emailcontact_group_badge").at(2), L"[1]");
    Manage(Said("Category Travel"));
    // A category of the program's own cannot be renamed, so the button for that is not shown.
    EXPECT_EQ(InForm("btn_modify_category_name")->GetVisible(), 0);
    InForm("address_list")->SetFocus();
    PressKey(KeyDown);
    PressKey(KeyDelete);
    // The only member is gone, so now the note does show.
    EXPECT_EQ(InForm("txt_no_content")->GetVisible(), 1);
    PressKey(KeyReturn);
    EXPECT_SOON(Address("inn@booking.com")->GetGroupId(), 0);
}

} // namespace
