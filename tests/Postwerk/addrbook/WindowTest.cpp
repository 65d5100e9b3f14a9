/*
 * Drives the address book through the main window: tests click, type and pick from menus, then
 * check the rows and cards on screen and the persons, labels and database rows behind them. One
 * fixture works on a local account, the other signs in to a test server and imports contacts from
 * mail. Answers for message boxes and file panels must be set before the action that opens them.
 * Since windows and writes follow later, checks either wait for a value or come after a settling.
 */
#include "tests/Postwerk/addrbook/Book.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/addrbook/ui/edit/ContactLabelEditor.h"
#include "Postwerk/addrbook/ui/edit/CreateContactForm.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Dialogs.h"
#include "tests/Postwerk/main/MainWindow.h"
#include "tests/Postwerk/support/StoreAccount.h"

using namespace Varnu;
using namespace ZQ::Testing;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Opens the address book of a local account in the main window. The book and the window share the
// account's context, so what a test adds through the book appears in the list, and what it clicks
// can be read from the book.
class Contacts : public MainWindow {
protected:
    Contacts() {
        // The button has to act on this account, so the window must have switched to it first.
        WaitFor([this] { return form->GetContext() == me.Context(); });
        Click("btn_contact");
    }

    // Imports one file through the menu and returns once the list of persons has grown. It suits
    // only text that adds somebody: otherwise the wait has nothing to end it but its own limit,
    // and its result is not checked. The file stays in the working directory, where a test can
    // read it again.
    void Import(const std::string& text) {
        FileContentHelper::Save(std::string("import.vcf"), text);
        const auto count = book.persons->GetContactPersonList().size();
        AnswerFilePanel({L"import.vcf"});
        Click("btn_more_func");
        ZQ::Testing::Click(Opened("btn_import_vcf"));
        WaitFor([&] { return book.persons->GetContactPersonList().size() > count; });
    }

    // Puts a person into a label through the context menu and its dialog. A failed ASSERT leaves
    // only this helper, not the test that called it, and requires that it return void.
    void AddToGroup(const std::wstring& name, const std::wstring& group) {
        RightClick(rows[name]);
        Pick("Add To");
        ASSERT_TRUE(PickFromMenu(group));
        ZQ::Testing::Click(Opened("btn_ok"));
        ASSERT_TRUE(Closed("select_list"));
    }

    // Where several persons could have the same address.
    void AddAsInAnOlderBook(const std::string& name, const std::vector<std::string>& addresses) {
        // Creating a person in the usual way gives an address to one person only, so the rows are
        // written straight into the database. The job copies what it needs, as it may run after
        // the call has returned.
        const int group = book.groups->GetContactGroupByType(PluginNS::contact_buddies)->GetGroupId();
        book.context->ABAppRes()->Write(
            [=](auto& file) {
                // The row is created first because the links need the id that it gets.
                const auto person = file.CreateContactPerson({0, name, "", "", group});
                for (const std::string& address : addresses)
                    file.CreateContactPersonLink({0, person->m_personId, address});
            },
            [](bool) {});
        // The order counts: the write must be done before the persons are read again, the sections
        // are built from those persons, and only then is the list told to refresh.
        book.Settle();
        book.persons->ReloadContactPerson();
        book.data->PrepareSectionData();
        G::GlobalNotificationManager()->onRequestRefreshCntctList.Fire();
    }

    // Opens the form for a person. The edit button belongs to the card on display, so the card
    // must show this name before the button is clicked, or the form could open for the person
    // shown before.
    void Edit(const std::wstring& name) {
        ZQ::Testing::Click(rows[name]);
        EXPECT_SOON(Shown("email_display_name"), name);
        Settle();
        Click("btn_edit");
    }

    // The order of declaration counts: the book needs the account's context, and members are built
    // in this order. All three exist before the constructor clicks on the contact button.
    StoreAccount me;
    const Book book{me.Context()};
    Rows rows{Control("addrbook_listview"), "title"};
};

TEST_F(Contacts, ForeignCardsLoseNothingByBeingSavedUnchanged) {
    // Between them the cards hold what a form could easily drop: six addresses, one of them
    // without a dot in its host, one number under two types, a folded photo, two titles, a gender
    // with text, a birthday without a year, a quoted type list and quoted-printable text with a
    // soft line break.
    const std::pair<std::wstring, std::string> cards[] = {
        {L"Dr. Ann Example", "VERSION:3.0\r\nN:Example;Ann;Marie;Dr.;PhD\r\nFN:Dr. Ann "
                             "Example\r\nORG:Works\\, Inc.;Events;Stage\r\n"
                             "item1.EMAIL;TYPE=INTERNET;TYPE=WORK:Ann@Example.org\r\nitem1.X-LABEL:"
                             "office\r\nEMAIL:b@x.org\r\nEMAIL:c@x.org\r\n"
                             "EMAIL:root@localhost\r\nEMAIL:e@x.org\r\nEMAIL:f@x.org\r\nTEL;TYPE=work,voice:"
                             "555 EXT 1\r\nTEL;TYPE=fax:555 EXT 1\r\n"
                             "ADR;TYPE=HOME:Box 4;Floor 2;1 Main\\nBack "
                             "door;Town;;123;Land\r\nBDAY:1990-02-28\r\nURL:https://example.org/a\r\n"
                             "NOTE:call 10:30\\; or\\nlater\r\nPHOTO;ENCODING=b;TYPE=JPEG:QUJD\r\n REVG\r\n"},
        {L"Bo", "VERSION:4.0\r\nFN:Bo\r\nN:;;;;\r\nGENDER:O;other\r\nBDAY:--0203\r\nNICKNAME:B,Bobo\r\nTITLE:"
                "One\r\nTITLE:Two\r\n"
                "EMAIL;PREF=2:bo@x.org\r\nTEL;VALUE=uri;TYPE=\"voice,home\":tel:+1-555;ext=5\r\n"},
        {L"Jörg", "VERSION:2.1\r\nFN;CHARSET=Windows-1252;ENCODING=QUOTED-PRINTABLE:J=F6rg\r\nEMAIL;INTERNET:"
                  "j@x.org\r\n"
                  "GENDER:Male\r\nADR;ENCODING=QUOTED-PRINTABLE:;;Main;To=\r\nwn;;1;Land\r\n"},
        {L"Cal", "VERSION:4.0\r\nFN:Cal\r\nBDAY:19700101\r\nEMAIL:cal@x.org\r\n"},
    };
    for (const auto& [name, lines] : cards) {
        Import("BEGIN:VCARD\r\n" + lines + "END:VCARD\r\n");
        // The person just imported is the last in the list. The addresses are copied before the
        // form opens, to be compared after saving.
        const auto person = book.persons->GetContactPersonList().back();
        const auto addresses = person->GetAddressList();
        Edit(name);
        // For the other names the left side is already true, so the field is not even looked for.
        // Cal's card writes 19700101, and the form has to show it with hyphens.
        EXPECT_TRUE(name != L"Cal" || Opened("birthday_input")->GetText() == std::wstring(L"1970-01-01"));
        ZQ::Testing::Click(Opened("btn_save"));
        ASSERT_TRUE(Closed("family_name_input"));
        // None of the imported cards has "FN;:", the form that the writer uses. Without this check
        // the test would also pass if saving did nothing.
        EXPECT_THAT(person->GetExtInfo(), HasSubstr("FN;:")) << "it was written anew";
        EXPECT_EQ(person->GetWName(), name);
        EXPECT_EQ(person->GetAddressList(), addresses);
        FileContentHelper::Save(std::string("saved.vcf"), person->GetExtInfo());
        // Import has left import.vcf in the same directory. The script compares by its exit code,
        // which must be 0.
        EXPECT_EQ(std::system("/usr/bin/python3 \"$TEST_DATA/cards/lost.py\" import.vcf saved.vcf"), 0);
    }
}

TEST_F(Contacts, MailGoesToTheDefaultAddress) {
    std::string writtenTo;
    const auto former = std::exchange(CAppActions::Table().replyToEMail,
                                      [&](auto&, auto&, const std::string& to, bool) { writtenTo += to; });
    // The marked address stands second and has a capital letter. The list shows it in small
    // letters as the one address of the row.
    Import("BEGIN:VCARD\nFN:Ann\nEMAIL:ann@former.example\nEMAIL;PREF=1:Ann@new.example\n"
           "EMAIL:a@x.org\nEMAIL:b@x.org\nEMAIL:c@x.org\nEND:VCARD\n");
    EXPECT_SOON(rows.TextsOf("email"), Texts{L"ann@new.example"});
    ZQ::Testing::Click(rows[L"Ann"]);
    EXPECT_SOON(Shown("email_display_name"), L"Ann");
    EXPECT_EQ(Shown("edt_email_0"), L"ann@new.example") << "the last by alphabet, and four are shown";
    EXPECT_EQ(Shown("edt_email_1"), L"a@x.org");
    Settle();
    DoubleClick(Control("btn_send")); // begins one mail
    Settle();
    EXPECT_SOON(writtenTo, "ann@new.example");
    CAppActions::Table().replyToEMail = former;
}

// The card has room for three lines.
TEST_F(Contacts, AStreetOfTwoLinesLeavesThePostcodeInSight) {
    Import("BEGIN:VCARD\nFN:Ann\nEMAIL:ann@x.org\nADR:;;Ring 2\\nHinterhaus;Bonn;;53111;DE\nEND:VCARD\n");
    ZQ::Testing::Click(rows[L"Ann"]);
    // The line break within the street becomes a comma and the town joins the same line, so the
    // country and the postcode keep the other two.
    EXPECT_SOON(Shown("address_input"), L"Ring 2, Hinterhaus, Bonn\nDE\n53111");
}

TEST_F(Contacts, ARightClickShowsTheOneWhomItsMenuMeans) {
    book.Add("Ann", {"ann@x.org"});
    const auto bob = book.Add("Bob", {"bob@x.org"});
    ZQ::Testing::Click(rows[L"Ann"]);
    EXPECT_SOON(Shown("email_display_name"), L"Ann");
    // Ann is selected when Bob is clicked with the right button. Both the card and the menu have
    // to go over to Bob, or Ann would become the VIP.
    RightClick(rows[L"Bob"]);
    EXPECT_SOON(Shown("email_display_name"), L"Bob");
    Pick("Set VIP");
    EXPECT_SOON(bob->GetGroupId(), book.groups->GetVip()->GetGroupId());
}

TEST_F(Contacts, NothingIsStoredWhileAFieldIsWrong) {
    book.Add("Bob", {"bob@x.org"});
    const auto ann = book.Add("Ann", {"a@x.org", "b@x.org", "c@x.org", "d@x.org", "e@x.org"});
    Edit(L"Ann");
    // This change stays in the form through all refused attempts and is stored by the last save,
    // where the row is expected as Anna.
    Opened("first_name_input")->SetText(L"Anna");
    Opened("note_input")->SetFocus();
    Type(L"a");
    // In the note, Return begins a new line, while in the fields below it tries to save. The note
    // is therefore expected as a\nb in the card.
    PressKey(ZQ::Types::KeyReturn);
    Type(L"b");
    // In turn: a day that does not exist, no address at all, two addresses in one field, an
    // address with a scheme, and one that belongs to Bob, though in capitals.
    for (const auto& [field, text] : {std::pair{"birthday_input", L"1990-02-30"},
                                      {"email_address_input1", L"no address"},
                                      {"email_address_input1", L"ann@y.org, ann@z.org"},
                                      {"email_address_input1", L"mailto:ann@y.org"},
                                      {"email_address_input1", L"BOB@x.org"}}) {
        Opened(field)->SetText(text);
        Opened(field)->SetFocus();
        // Set before the key is pressed, because the box opens while the key is handled.
        AnswerMessageBox(0);
        PressKey(ZQ::Types::KeyReturn);
        // One message for each attempt, and neither the name nor the five addresses may have
        // changed by then.
        EXPECT_EQ(TakeMessages().size(), 1u) << field;
        EXPECT_EQ(ann->GetName(), "Ann");
        EXPECT_EQ(ann->GetAddressList().size(), 5u);
        Opened(field)->SetText(L"");
    }
    // The type is chosen before the number is entered and has to be kept with it, as the card is
    // expected to say TYPE=fax.
    ZQ::Testing::Click(Opened("telephone_dropdown_text_0"));
    ZQ::Testing::Click(Opened("mark_as_fax"));
    ASSERT_TRUE(Closed("mark_as_fax"));
    Opened("telephone_input0")->SetText(L"555");
    ZQ::Testing::Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("family_name_input"));
    EXPECT_THAT(ann->GetAddressList(), ElementsAre("a@x.org", "c@x.org", "d@x.org", "e@x.org"));
    EXPECT_THAT(ann->GetExtInfo(), HasSubstr("TEL;TYPE=fax:555"));
    EXPECT_THAT(ann->GetExtInfo(), HasSubstr("NOTE;:a\\nb"));
    EXPECT_THAT(ann->GetExtInfo(), testing::Not(HasSubstr("GENDER"))) << "nobody has chosen one";
    EXPECT_TRUE(rows[L"Anna"]);
    EXPECT_EQ(Shown("edt_phone_0"), L"555");
}

TEST_F(Contacts, ALabelFollowsAnAddressThatIsChanged) {
    book.Add("Ann", {"ann@old.org", "ann@home.org"});
    // The label writes the address with a capital letter, and the person's change must still reach
    // it.
    book.data->CreateLabel("Crew", {"Ann@old.org", "bob@x.org"});
    book.Settle();
    // Fills the first two address fields and saves. Settling at the end matters, as the label is
    // read right afterwards.
    const auto edit = [&](const std::vector<const wchar_t*>& addresses) {
        Edit(L"Ann");
        for (const std::string field = "email_address_input"; int i : {0, 1})
            Opened((field + std::to_string(i)).c_str())->SetText(addresses[i]);
        ZQ::Testing::Click(Opened("btn_save"));
        ASSERT_TRUE(Closed("family_name_input"));
        book.Settle();
    };
    // The first label of a new book has the id 1. It is looked up on each call, so the list is the
    // present one.
    const auto members = [&] { return book.labels->GetContactLabelById(1)->GetAddressList(); };
    // The address in the label is replaced by the new one, and Bob's stays.
    edit({L"ann@new.org", L"ann@home.org"});
    EXPECT_THAT(members(), testing::UnorderedElementsAre("ann@new.org", "bob@x.org"));
    // Now the address has no successor in its field, so the label goes over to the one that Ann
    // still has instead of losing her.
    edit({L"", L"ann@home.org"});
    EXPECT_THAT(members(), testing::UnorderedElementsAre("ann@home.org", "bob@x.org"));
}

TEST_F(Contacts, ALabelFollowsToTheDefaultAddressWhenItsOwnGoes) {
    // The mark is on the last of three addresses, so neither the order of the card nor the
    // alphabet would lead to it.
    Import("BEGIN:VCARD\nFN:Zoe\nN:Zoe;;;;\nEMAIL:zoe@old.org\nEMAIL:archive@x.org\n"
           "EMAIL;PREF=1:zoe@x.org\nEND:VCARD\n");
    book.data->CreateLabel("Crew", {"zoe@old.org"});
    book.Settle();
    Edit(L"Zoe");
    Opened("email_address_input0")->SetText(L"");
    ZQ::Testing::Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("family_name_input"));
    book.Settle();
    EXPECT_THAT(book.labels->GetContactLabelById(1)->GetAddressList(), ElementsAre("zoe@x.org"));
}

TEST_F(Contacts, ANewNameIsShownAsItsLanguageWritesIt) {
    Click("btn_add_new_contact");
    // The display name follows the two fields at once, without any wait. The Latin name puts the
    // first name ahead with a space, the Chinese one puts the family name ahead without one.
    for (const auto& [family, first, shown] :
         {std::tuple{L"Example", L"Ann", L"Ann Example"}, {L"\u738B", L"\u4F1F", L"\u738B\u4F1F"}}) {
        Opened("family_name_input")->SetText(family);
        Opened("first_name_input")->SetText(first);
        EXPECT_EQ(Opened("displayName_input")->GetText(), std::wstring(shown));
    }
    ZQ::Testing::Click(Opened("btn_cancel"));
    EXPECT_TRUE(Closed("family_name_input"));
}

// Whichever comes first by alphabet.
TEST_F(Contacts, MailGoesToTheAddressInTheFirstRowUntilAnotherIsMarked) {
    // Fills three address fields, saves and settles, for a new person as well as for one being
    // edited.
    const auto enter = [&](const std::vector<const wchar_t*>& addresses) {
        for (const std::string field = "email_address_input"; int i : {0, 1, 2})
            Opened((field + std::to_string(i)).c_str())->SetText(addresses[i]);
        ZQ::Testing::Click(Opened("btn_save"));
        ASSERT_TRUE(Closed("family_name_input"));
        book.Settle();
    };
    Click("btn_add_new_contact");
    Opened("family_name_input")->SetText(L"Zoe");
    enter({L"zoe@x.org", L"former@x.org", L""});
    const auto zoe = book.persons->GetContactPersonByAddr("zoe@x.org");
    ASSERT_TRUE(zoe);
    EXPECT_EQ(DefaultAddress(*zoe), "zoe@x.org");

    Import("BEGIN:VCARD\nFN:Yan\nN:Yan;;;;\nEMAIL:yan@x.org\nEMAIL:old@x.org\nEND:VCARD\n");
    const auto yan = book.persons->GetContactPersonByAddr("yan@x.org");
    EXPECT_EQ(DefaultAddress(*yan), "yan@x.org");
    Edit(L"Yan");
    // The third address comes before the other two by alphabet, but it is in the last row and
    // unmarked, so the default must not move. The person object from before the edit is asked
    // again and has to know the new state.
    enter({L"yan@x.org", L"old@x.org", L"home@x.org"});
    EXPECT_EQ(DefaultAddress(*yan), "yan@x.org");
}

TEST_F(Contacts, ANewOneIsShownWhenItIsSaved) {
    book.Add("Ann", {"ann@x.org"});
    Click("btn_add_new_contact");
    Opened("family_name_input")->SetText(L"Bob");
    Opened("email_address_input0")->SetText(L"bob@x.org");
    ZQ::Testing::Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("family_name_input"));
    // Nothing is clicked after saving: the card has to turn to the new person by itself, although
    // Ann was there first.
    EXPECT_SOON(Shown("email_display_name"), L"Bob");
}

// Other programs put it around an address that is copied there.
TEST_F(Contacts, AnAddressIsTakenWithoutWhatNobodySees) {
    // Tried in both places where an address is entered: the small dialog here and the full form
    // below.
    UI::INewContactFormAction::CreateNewContactForm(book.context);
    Opened("contact_name")->SetText(L"Ann");
    // A zero-width space stands before the address and a no-break space after it. The field below
    // has a byte order mark and another zero-width space.
    Opened("contact_address")->SetText(L"\u200bann@x.org\u00a0");
    ZQ::Testing::Click(Opened("ok"));
    ASSERT_TRUE(Closed("contact_name"));
    Edit(L"Ann");
    Opened("email_address_input1")->SetText(L"\ufeffann@home.org\u200b");
    ZQ::Testing::Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("family_name_input"));
    const auto ann = book.persons->GetContactPersonList().back();
    EXPECT_THAT(ann->GetAddressList(), testing::UnorderedElementsAre("ann@x.org", "ann@home.org"));
    // The card text must hold the cleaned address, too, not just the list of addresses.
    EXPECT_THAT(ann->GetExtInfo(), HasSubstr(":ann@home.org\r\n"));
}

TEST_F(Contacts, APersonIsEditedInOneWindow) {
    book.Add("Ann", {"ann@x.org"});
    Edit(L"Ann");
    Opened("city_input")->SetText(L"Sampletown");
    // A second click on the button while the form is open. The unsaved town must still be there,
    // so the form was neither opened again nor filled anew. A second window would also keep the
    // last check from passing, as its field would remain.
    Click("btn_edit");
    Settle();
    EXPECT_EQ(Opened("city_input")->GetText(), std::wstring(L"Sampletown"));
    ZQ::Testing::Click(Opened("btn_save"));
    EXPECT_TRUE(Closed("city_input"));
}

// As with large letters on a small screen.
TEST_F(Contacts, APersonCanBeSavedInALowWindow) {
    book.Add("Ann", {"ann@x.org"});
    Edit(L"Ann");
    // Kept for the whole test, as both the window and the position are taken from this one button.
    ZQ::UI::IUIObject* const save = Opened("btn_save");
    ZQ::UI::INativeWindow& window = *save->GetWindow();
    auto rect = window.GetRect();
    rect.height = 450;
    // The lower limit is set first, so that the window may become this low at all.
    window.SetSizeLimits({rect.width, rect.height}, {});
    window.SetRect(rect);
    // The lower edge of the button must come to lie within the 450 of the window's height, or
    // nobody could click on it.
    EXPECT_TRUE(WaitFor([&] { return save->GetRect().y + save->GetRect().height <= rect.height; }));
    ZQ::Testing::Click(save);
    EXPECT_TRUE(Closed("btn_save"));
}

TEST_F(Contacts, WhatCouldNotBeSavedStaysInTheForm) {
    int errors = 0;
    // Put back before the first ASSERT below, since leaving early would keep a callback that
    // refers to a local of this test.
    const auto former = std::exchange(CAppActions::Table().showError, [&](const auto&) { ++errors; });
    book.Add("Ann", {"ann@x.org"});
    ZQ::ORM::CDatabase file;
    file.Open(me.Folder() / "contact.db", false);
    // Refuses both things that the save needs, the changed row of the person and the link to the
    // new address. They are laid after Ann has been added, so that she is stored normally.
    file.ExecuteSql(
        "create trigger refuse before update on contactPersonBean_t begin select raise(abort, 'no'); end;"
        "create trigger refuse2 before insert on contactPersonLinkBean_t begin select raise(abort, 'no'); "
        "end");
    Edit(L"Ann");
    Opened("city_input")->SetText(L"Sampletown");
    Opened("email_address_input0")->SetText(L"ann@new.org");
    ZQ::Testing::Click(Opened("btn_save"));
    book.Settle();
    Settle();
    EXPECT_GE(errors, 1);
    CAppActions::Table().showError = former;
    // The form must still be open with its text, because the second save relies on what was
    // entered for the first.
    ASSERT_TRUE(FindInWindows("city_input"));

    // The book in memory must not show the new address as taken over either.
    EXPECT_TRUE(book.persons->GetContactPersonByAddr("ann@x.org"));

    // With the triggers gone, the same form is saved again without entering anything anew.
    file.ExecuteSql("drop trigger refuse; drop trigger refuse2");
    ZQ::Testing::Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("city_input"));
    book.Settle();
    // This time the database is asked and not the persons in memory, to see that both the town and
    // the address have arrived and that the old address is gone.
    const auto stored = book.context->ABAppRes()->ContactDatabaseManager();
    EXPECT_THAT(stored->GetContactPersonByAddress("ann@new.org")->m_extInfo, HasSubstr("Sampletown"));
    EXPECT_FALSE(stored->GetContactPersonByAddress("ann@x.org").IsValid());
}

TEST_F(Contacts, TheListIsSearchedAndItsMenuMovesAndDeletes) {
    book.Add("Bob Demo", {"bob@x.org"});
    const auto ann = book.Add("Ann Demo", {"ann@y.org"});
    Click("addrbook_listview"); // below the rows
    RightClick(rows[L"Ann Demo"]);
    Pick("Set VIP");
    EXPECT_SOON(ann->GetGroupId(), book.groups->GetVip()->GetGroupId());

    // A click on the heading folds the group. Ann, who has just become a VIP, vanishes from the
    // list, and Bob stays.
    ZQ::Testing::Click(rows[Said("Category VIP")]);
    EXPECT_SOON(rows.TextsOf("email"), Texts{L"bob@x.org"});
    // The words may come in another order than in the name, with a comma and in any case, and one
    // of them may be found in the address.
    for (const char* text : {"Demo, Ann", "DEMO y.org"}) {
        G::GlobalNotificationManager()->onSearchAddrBook.Fire({{"person", text}});
        EXPECT_SOON(rows.TextsOf("email"), Texts{L"ann@y.org"}); // although the VIPs are folded
    }
    RightClick(rows[L"Ann Demo"]);
    // Deleting asks first, and the answer must be waiting when the menu entry is picked.
    AnswerMessageBox(kYes);
    Pick("Delete");
    // The search is still on, so Bob must not show here. He comes back when it is cleared below.
    EXPECT_SOON(rows.TextsOf("email"), Texts{});
    EXPECT_SOON(rows.Titles(), Texts{}); // so that the list says that nothing is here
    G::GlobalNotificationManager()->onSearchAddrBook.Fire({});
    EXPECT_SOON(rows.TextsOf("email"), Texts{L"bob@x.org"});
}

TEST_F(Contacts, WhoIsDeletedGetsNoMoreMailToAGroup) {
    book.Add("Ann", {"ann@x.org", "ann@home.org"});
    book.Add("Bob", {"bob@x.org"});
    // Ann is in the label under one of her two addresses and in other letters. Deleting her takes
    // that one out, while the member who is no contact stays.
    book.data->CreateLabel("Crew", {"Ann@x.org", "bob@x.org", "stranger@x.org"});
    book.Settle();
    RightClick(rows[L"Ann"]);
    AnswerMessageBox(kYes);
    Pick("Delete");
    EXPECT_SOON(book.labels->GetContactLabelById(1)->GetAddressList(),
                (std::vector<std::string>{"bob@x.org", "stranger@x.org"}));
}

TEST_F(Contacts, WhoTidiesUpDuplicatesKeepsTheOtherOneAndTheGroups) {
    const std::vector<std::string> crew{"ann.smith@example.org", "bob@x.org"};
    book.Add("Ann", {"ann.smith@example.org"});
    book.Add("Bob", {"bob@x.org"});
    book.data->CreateLabel("Crew", crew);
    Import("BEGIN:VCARD\nFN:Ann\nEMAIL:ann.smith@example.org\nEMAIL:ann@new.org\nEND:VCARD\n");
    AddAsInAnOlderBook("Bob", {"bob@home.org", "bob@x.org"});

    // The names occur twice, so the rows are found by their address here.
    const Rows addresses(Control("addrbook_listview"), "email");
    for (const wchar_t* duplicate : {L"ann.smith@example.org", L"bob@home.org"}) {
        RightClick(addresses[duplicate]);
        // Takes away older messages, so that the later call returns just the question about this
        // row.
        TakeMessages();
        AnswerMessageBox(kYes);
        Pick("Delete");
        EXPECT_SOON(std::ranges::count(addresses.Titles(), duplicate), 0);
        // Somebody else still has the address that is in the group, Ann through her card and Bob
        // in his list. The question must therefore not say that they leave their groups.
        EXPECT_THAT(TakeMessages(),
                    ElementsAre(testing::Not(HasSubstr(Said("They are taken out of their groups, too.")))));
    }
    EXPECT_EQ(addresses.Titles(), (Texts{L"", L"ann@new.org", L"bob@x.org"})); // the group has none
    // Both deletions leave the label exactly as it was, in the same order.
    EXPECT_EQ(book.labels->GetContactLabelById(1)->GetAddressList(), crew);

    RightClick(addresses[L"ann@new.org"]); // whose card has the other address, too
    AnswerMessageBox(kYes);
    Pick("Delete");
    // Now nobody is left whose card has Ann's address, so it leaves the label. Her row showed
    // another address than the one taken out.
    EXPECT_SOON(book.labels->GetContactLabelById(1)->GetAddressList(), std::vector<std::string>{"bob@x.org"});
}

TEST_F(Contacts, AGroupKeepsAnAddressThatOnlyADuplicateLoses) {
    book.Add("Bob", {"bob@x.org"});
    book.data->CreateLabel("Crew", {"bob@x.org"});
    AddAsInAnOlderBook("Bob", {"bob@home.org", "bob@x.org"});
    // Both persons are called Bob, so the duplicate is found by its address and the form is opened
    // step by step instead of through Edit.
    ZQ::Testing::Click(Rows(Control("addrbook_listview"), "email")[L"bob@home.org"]);
    EXPECT_SOON(Shown("email_display_name"), L"Bob");
    Settle();
    Click("btn_edit");
    ZQ::Testing::Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("btn_save"));
    EXPECT_THAT(book.labels->GetContactLabelById(1)->GetAddressList(), ElementsAre("bob@x.org"));
}

TEST_F(Contacts, ADoubleClickBeginsOneGroup) {
    DoubleClick(Control("btn_add_new_contact_grp"));
    ZQ::Testing::Click(Opened("btn_cancel"));
    // A second window would still have the field after the first is cancelled, and this would
    // fail.
    EXPECT_TRUE(Closed("label_title_input"));
}

TEST_F(Contacts, AGroupThatWasBegunIsAskedAboutBeforeItsWindowCloses) {
    const auto begin = [this] {
        Click("btn_add_new_contact_grp");
        Opened("label_title_input")->SetText(L"Team");
    };
    // Presses Escape with an answer at hand and tells whether a question came. Taking the messages
    // also empties them, so each call sees its own question.
    const auto escape = [](int answer) {
        AnswerMessageBox(answer);
        PressKey(ZQ::Types::KeyEscape);
        return WaitFor([] { return !TakeMessages().empty(); });
    };
    begin();
    // Cancel goes back to the form with its text, No closes it and drops the group, Yes closes it
    // and stores the group.
    EXPECT_TRUE(escape(ZQ::UI::AnswerCancel));
    EXPECT_TRUE(FindInWindows("label_title_input"));
    EXPECT_TRUE(escape(ZQ::UI::AnswerNo));
    EXPECT_TRUE(Closed("label_title_input"));
    begin();
    EXPECT_TRUE(escape(ZQ::UI::AnswerYes));
    EXPECT_TRUE(Closed("label_title_input"));
    book.Settle();
    // Just one group, the one saved with Yes. The one dropped before has left nothing.
    EXPECT_EQ(book.labels->GetContactLabelList().size(), 1u);
    begin();
    AnswerMessageBox(ZQ::UI::AnswerYes);
    // Listeners can set this to stop the quit. With Yes as the answer the form saves and closes,
    // so it must stay false.
    bool cancelsQuit = false;
    G::GlobalNotificationManager()->onAppCloseQuery.Fire(&cancelsQuit);
    EXPECT_FALSE(cancelsQuit);
    EXPECT_TRUE(Closed("label_title_input"));
}

TEST_F(Contacts, AddingToAGroupKeepsMembersWhoAreNoContacts) {
    book.Add("Ann", {"ann@x.org"});
    book.data->CreateLabel("Team", {"stranger@x.org"});
    book.Settle();
    AddToGroup(L"Ann", L"Team");
    // The members keep their order, with the new one at the end, while the list on screen below
    // sorts them by address.
    EXPECT_THAT(book.labels->GetContactLabelById(1)->GetAddressList(),
                ElementsAre("stranger@x.org", "ann@x.org"));

    ZQ::Testing::Click(rows[L"Team"]);
    EXPECT_SOON(Shown("contact_group_number"), L"[2]");
    EXPECT_SOON(Rows(Control("member_list"), "member_email").Titles(),
                Texts{L"ann@x.org", L"stranger@x.org"});
    Settle();
    // The same button begins the renaming and, on the second click, stores it.
    Click("grpcontact_btn_edit");
    Control("label_rename_edit")->SetText(L"Crew");
    Click("grpcontact_btn_edit");
    EXPECT_TRUE(rows[L"Crew"]);
}

TEST_F(Contacts, AContactJoinsAGroupWithTheDefaultAddressAlone) {
    // Ann has two addresses, and only the marked one may join, although it is the second in the
    // card.
    Import("BEGIN:VCARD\nFN:Ann\nEMAIL:ann@former.example\nEMAIL;PREF=1:ann@new.example\nEND:VCARD\n");
    book.data->CreateLabel("Team", {"bob@x.org"});
    book.Settle();
    AddToGroup(L"Ann", L"Team");
    EXPECT_THAT(book.labels->GetContactLabelById(1)->GetAddressList(),
                ElementsAre("bob@x.org", "ann@new.example"));
}

TEST_F(Contacts, WhoIsTakenOutOfAGroupInOneDialogIsNotPutBackByAnother) {
    book.data->CreateLabel("Team", {"ann@x.org", "bob@x.org"});
    book.Settle();
    ZQ::Testing::Click(rows[L"Team"]);
    EXPECT_SOON(Shown("contact_group_number"), L"[2]");
    // Both dialogs are opened while the group has two members, and each keeps its own list of
    // them. Waiting for the dialog each time makes sure that two are there.
    for (int i = 0; i < 2; ++i) {
        Click("btn_add_email_address");
        Opened("select_list");
    }
    Opened("select_list")->SetFocus();
    // Home goes to the first member and Return takes it out, in one dialog only.
    PressKey(KeyHome);
    PressKey(ZQ::Types::KeyReturn);
    ZQ::Testing::Click(Opened("btn_ok"));
    EXPECT_SOON(Shown("contact_group_number"), L"[1]");
    // The other dialog still lists both members, but nothing was changed in it. Its OK must store
    // no more than its own changes, or the member taken out would be back.
    ZQ::Testing::Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    book.Settle();
    EXPECT_EQ(book.labels->GetContactLabelById(1)->GetAddressList().size(), 1u);
}

TEST_F(Contacts, TwoDialogsAddToTheSameGroup) {
    book.Add("Ann", {"ann@x.org"});
    book.Add("Bob", {"bob@x.org"});
    book.data->CreateLabel("Team", {"cleo@x.org"});
    book.Settle();
    for (const wchar_t* name : {L"Ann", L"Bob"}) {
        RightClick(rows[name]);
        Pick("Add To");
        ASSERT_TRUE(PickFromMenu(L"Team"));
        Opened("select_list");
    }
    const auto members = [&] { return book.labels->GetContactLabelById(1)->GetAddressList(); };
    // Each OK adds one: two members after the first, three after the second. A dialog that stored
    // its whole list would drop the other's person, and the count would stay at two. Which dialog
    // closes first does not matter, so the order is left open at the end.
    for (const std::size_t count : {2u, 3u}) {
        ZQ::Testing::Click(Opened("btn_ok"));
        EXPECT_SOON(members().size(), count);
    }
    EXPECT_THAT(members(), testing::UnorderedElementsAre("ann@x.org", "bob@x.org", "cleo@x.org"));
}

TEST_F(Contacts, WhoeverIsSearchedForIsChosenByKeysAlone) {
    for (const char* name : {"Ann", "Annika", "Bob", "Dan", "Eve"})
        book.Add(name, {std::string(name) + "@x.org"});
    book.data->CreateLabel("Team", {"cleo@x.org"});
    book.Settle();
    ZQ::Testing::Click(rows[L"Team"]);
    EXPECT_SOON(Shown("contact_group_number"), L"[1]");
    Click("btn_add_email_address");
    Opened("select_list");
    Settle();
    // Pairs of what is typed and which keys follow, before the Return that ends each way. "ann"
    // finds Ann and Annika, and Down has to take the first of them. For Bob the focus is moved
    // with Tab, and for Eve Return is the one key used.
    const std::pair<const wchar_t*, std::vector<int>> ways[] = {
        {L"ann", {ZQ::Types::KeyDown}}, // one of two
        {L"bob", {ZQ::Types::KeyTab, ZQ::Types::KeyDown}},
        {L"dan", {ZQ::Types::KeyDown}},
        {L"eve", {ZQ::Types::KeyReturn}}};
    // No field is clicked or focused between the names, so after each choice the dialog must be
    // ready for the next one to be typed.
    for (const auto& [name, keys] : ways) {
        Type(name);
        for (const int key : keys)
            PressKey(key);
        PressKey(ZQ::Types::KeyReturn);
    }
    ZQ::Testing::Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    // The member from before is kept among the four new ones, and Annika, who was found but not
    // chosen, is missing.
    EXPECT_SOON(Rows(Control("member_list"), "member_email").Titles(),
                Texts{L"ann@x.org", L"bob@x.org", L"cleo@x.org", L"dan@x.org", L"eve@x.org"});
}

TEST_F(Contacts, AllWhoAreSelectedAreChosen) {
    for (const char* name : {"Ann", "Annika", "Annette", "Bob"})
        book.Add(name, {std::string(name) + "@x.org"});
    Click("btn_add_new_contact_grp");
    Opened("select_list");
    Rows offered(Opened("address_list"), "email_lab"), chosen(Opened("select_list"), "email_lab");
    // Offered are Ann, Annette, Annika, Bob and me, so these are Ann and Annika with a gap between
    // them. If the rows were taken out one by one by number, the second would be Bob after the
    // first had gone.
    offered.table.SelectIndexList({{0, 0}, {0, 2}});
    offered.table.SetFocus();
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_EQ(offered.Titles(), (Texts{L"Annette", L"Bob", L"me"}));
    EXPECT_EQ(chosen.Titles(), (Texts{L"Ann", L"Annika"}));
}

TEST_F(Contacts, ASearchShowsWhatItFindsFromTheFirstOn) {
    std::vector<std::string> addresses;
    for (int i = 10; i < 60; ++i)
        addresses.push_back(std::to_string(i) + "@x.org");
    for (const std::string& address : addresses)
        book.Add("Ann " + address, {address});
    book.data->CreateLabel("Team", addresses);
    book.Settle();
    const auto search = [](ZQ::UI::IUIObject* table, const char* addressText, const auto& find) {
        Rows found(table, addressText);
        found.table.SetFocus();
        PressKey(KeyEnd);
        EXPECT_THAT(found.Titles().front(), testing::Not(HasSubstr(L"10@x.org")));
        find(L"ann");
        Settle();
        EXPECT_THAT(found.Titles().front(), HasSubstr(L"10@x.org"));
    };
    search(Control("addrbook_listview"), "email", [](const wchar_t*) {
        G::GlobalNotificationManager()->onSearchAddrBook.Fire({{"person", "ann"}});
    });
    // The search is cleared and the list scrolled back, so that the row of the group can be
    // clicked.
    G::GlobalNotificationManager()->onSearchAddrBook.Fire({});
    rows.table.ScrollTo({0, -1});
    ZQ::Testing::Click(rows[L"Team"]);
    EXPECT_SOON(Shown("contact_group_number"), L"[50]");
    search(Control("member_list"), "member_email", [this](const wchar_t* text) {
        // Taken from this card by name, as the dialog opened later has a field with the same name.
        Control("group_contact_info_card")->FindChild("filter_edit")->SetText(text);
    });
    Click("btn_add_new_contact_grp");
    Opened("select_list");
    search(Opened("address_list"), "email_address",
           [](const wchar_t* text) { Opened("filter_edit")->SetText(text); });
}

TEST_F(Contacts, TheSmallDialogsMakeAContactAndNameASection) {
    UI::INewContactFormAction::CreateNewContactForm(book.context);
    Opened("contact_name")->SetText(L"Ann");
    // Entered in capitals and looked up in small letters further down.
    Opened("contact_address")->SetText(L"ANN@x.org");
    ZQ::Testing::Click(Opened("ok"));
    ASSERT_TRUE(Closed("contact_name"));

    // The dialog only hands over the name, and the callback creates the section.
    UI::ContactLabelAction::CreateNewContactGroup(
        [&](const std::wstring& name, int) { book.data->CreateSection(name); });
    Opened("contact_label_name")->SetText(L"Suppliers");
    ZQ::Testing::Click(Opened("ok"));
    ASSERT_TRUE(Closed("contact_label_name"));
    RightClick(rows[L"Suppliers"]);
    Pick("Rename Contact Group");
    // The spaces must be cut off, as the row is looked for as "Shops" next.
    Opened("rename")->SetText(L" Shops ");
    ZQ::Testing::Click(Opened("ok"));
    ASSERT_TRUE(Closed("rename"));

    // Ann goes into the section so that it is not empty when it is deleted. She must then be found
    // under the last of the remaining headings and not be deleted with it.
    book.data->MoveAddress("ann@x.org", book.groups->GetCustomizedGroupList().at(0)->GetGroupId());
    RightClick(rows[L"Shops"]);
    AnswerMessageBox(kYes);
    Pick("Delete Contact Group");
    EXPECT_SOON(rows.Titles(), Texts{Said("Category VIP"), Said("Category My Contact Group"),
                                     Said("Category MyBuddies"), L"Ann"});
}

TEST_F(Contacts, AnImportTellsWhatItLeavesOut) {
    // She has the address of the card in ann.vcf, so the import adds nobody. The Import helper
    // waits for a new person and cannot be used here.
    book.Add("Ann", {"ann@x.org"});
    FileContentHelper::Save(std::string("letter.vcf"), "Dear Ann");
    FileContentHelper::Save(std::string("ann.vcf"), "BEGIN:VCARD\nFN:Ann\nEMAIL:ANN@x.org\nEND:VCARD\n");
    // Both files are chosen at once, and one message is expected for the two.
    AnswerFilePanel({L"letter.vcf", L"ann.vcf"});
    AnswerMessageBox(0);
    Click("btn_more_func");
    ZQ::Testing::Click(Opened("btn_import_vcf"));
    Texts told;
    WaitFor([&] { return !(told = TakeMessages()).empty(); });
    // The sentence is looked up in the language in use, and its %1% is filled with 1, the number
    // of cards left out.
    const std::wstring known =
        Said("Cards whose email addresses already belong to a contact were not imported: %1%");
    EXPECT_THAT(told, ElementsAre(testing::AllOf(HasSubstr(L"letter.vcf"),
                                                 testing::EndsWith(AnyFormatString(known.c_str(), 1)))));
}

TEST_F(Contacts, AnImportCanBeChosenByKeyboard) {
    FileContentHelper::Save(std::string("ann.vcf"), "BEGIN:VCARD\nFN:Ann\nEMAIL:ann@x.org\nEND:VCARD\n");
    AnswerFilePanel({L"ann.vcf"});
    Control("btn_more_func")->SetFocus();
    PressKey(ZQ::Types::KeyReturn);
    // The menu must be open before the second Return, or the key would go to the button again.
    // That Return picks the import without any arrow key.
    ASSERT_TRUE(WaitFor([&] { return ZQ::Testing::FindInWindows("btn_import_vcf"); }));
    Settle();
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_TRUE(rows[L"Ann"]);
}

TEST_F(Contacts, ImportPicksUpTheVipSendersOnce) {
    const int inbox = me.AddFolder("INBOX", 1);
    me.AddMail({.folderId = inbox, .from = "vip@x.org"});
    const auto sender = me.Services().EMailAddressManager()->GetOrInsert("vip@x.org");
    const auto categories = me.Services().EmailContactGroupManager();
    // The sender has no record id until it is stored, and the group is changed by ids, so both
    // must be there first.
    ASSERT_TRUE(WaitFor([&] { return categories->GetVip() && sender->GetRecordId(); }));
    categories->ChangeAddressInGroup(categories->GetVip()->GetRecordId(), {sender->GetRecordId()});
    ASSERT_TRUE(WaitFor([&] { return !categories->GetVip()->IsEmpty(); }));
    // The second round finds the sender already in the book and must not add another person.
    for (int round = 0; round < 2; ++round) {
        Click("btn_import_contacts");
        ASSERT_TRUE(Closed("msg"));
        EXPECT_EQ(book.groups->GetVip()->GetPersonList().size(), 1u);
    }
}

// Signs in to the test server, so that an import can use mail that arrives from there as well as
// mail already stored.
class ContactsOfAServer : public MainWindow {
protected:
    // Returns when the Sent folder is as on the server.
    void SignInWithSentMail() {
        SignIn();
        const auto services = account->GetContext()->AppRes();
        services->EMailFolderSyncManager()->SyncSentbox();
        const auto sent =
            services->EMailFolderManager()->GetFolderByRecordId(FolderId(PluginNS::folder_sent));
        ASSERT_TRUE(WaitFor([&] { return sent->IsAllSynced(); }));
    }
};

TEST_F(ContactsOfAServer, TheFirstImportAlsoFindsThoseWhomOnlyTheSentFolderKnows) {
    // Ben has written and has been answered, but the answer is in the Sent folder, which nothing
    // here waits for before the import. The import has to get it by itself.
    Put({.from = "Ben <ben@x.org>", .to = user, .subject = "Question"});
    Put({.from = user, .to = "Ben <ben@x.org>", .subject = "Answer", .folder = "Sent"});
    SignIn();
    EXPECT_SOON(list.Titles(), Texts{L"Question"});
    const Book book(account->GetContext());
    Click("btn_contact");
    Click("btn_import_contacts");
    EXPECT_SOON(Rows(Control("addrbook_listview"), "title").TextsOf("email"), Texts{L"ben@x.org"});
    EXPECT_TRUE(Closed("msg"));
}

TEST_F(ContactsOfAServer, ALaterImportFindsThoseWhomThePersonHasJustAnsweredOnAnotherDevice) {
    Put({.from = "Ben <ben@x.org>", .to = user, .subject = "Question"});
    // Here the Sent folder is complete before the answer is put on the server, so the import must
    // look there once more and not rely on the folder having been synced.
    SignInWithSentMail();
    EXPECT_SOON(list.Titles(), Texts{L"Question"});
    const Book book(account->GetContext());
    Put({.from = user, .to = "Ben <ben@x.org>", .subject = "From the phone", .folder = "Sent"});
    // Declared before the subscription that fills it, so it is destroyed after it.
    Texts told;
    const UI::CTypedNotifyWrapper listening = G::GlobalNotificationManager()->onActionMessage.Add(
        [&](const std::wstring& text) { told.push_back(text); });
    Click("btn_contact");
    Click("btn_import_contacts");
    EXPECT_SOON(Rows(Control("addrbook_listview"), "title").TextsOf("email"), Texts{L"ben@x.org"});
    EXPECT_TRUE(Closed("msg"));
    EXPECT_EQ(told, Texts()); // of the folder
}

TEST_F(ContactsOfAServer, MailIsFoundByTheNameThatThePersonHasGiven) {
    Put({.from = "Ben <ben@x.org>", .to = user, .subject = "Question"});
    Put({.from = "Cleo <cleo@x.org>", .to = user, .subject = "Lunch"});
    SignIn();
    EXPECT_SOON(list.Titles().size(), 2u);
    // The search depends on the index, so the mail must be in it first.
    AwaitIndex("question", 1);
    Book book(account->GetContext());
    // The name is in neither mail. It can lead to Ben's only through the address that the person
    // in the book has.
    book.Add("Uncle", {"ben@x.org"});
    book.Settle();
    UI::CallFormAction(form, &UI::IMainFormHotkeyAction::FocusToSearch);
    Type(L"uncle");
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_SOON(list.Titles(), Texts{L"Question"});
}

// Which may take minutes.
TEST_F(ContactsOfAServer, WhoIsDeletedAfterAnImportStaysAwayWhenTheSentFolderHasCome) {
    Put({.from = "Ben <ben@x.org>", .to = user, .subject = "One"});
    Put({.from = "Cleo <cleo@x.org>", .to = user, .subject = "Two"});
    Put({.from = user, .to = "Ben <ben@x.org>", .subject = "Answer", .folder = "Sent"});
    // Ben's answer is stored by now, so the import can find him while the database is held up.
    // Cleo has not been answered yet.
    SignInWithSentMail();
    const Book book(account->GetContext());
    const Rows people(Control("addrbook_listview"), "title");
    {
        std::promise<void> held; // what comes from the server is stored behind this
        // Blocks the loop that writes mail until the promise is kept. The future is shared because
        // a copyable function object cannot hold a plain one.
        PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost(
            [until = held.get_future().share()] { until.wait(); });
        Put({.from = user, .to = "Cleo <cleo@x.org>", .subject = "Another", .folder = "Sent"});
        Click("btn_contact");
        Click("btn_import_contacts");
        EXPECT_SOON(people.TextsOf("email"), Texts{L"ben@x.org"});
        EXPECT_TRUE(Closed("msg"));
        // Ben is deleted while the mail to Cleo is still waiting, so the import's later part runs
        // after the deletion.
        book.data->DeleteAddressList({"ben@x.org"});
        held.set_value();
    }
    // Cleo arrives once her mail is stored. Ben is still among those who were answered, but must
    // not be added a second time.
    EXPECT_SOON(people.TextsOf("email"), Texts{L"cleo@x.org"});
}

TEST_F(Contacts, ThePopUpAddsAnAddressAndMakesItVip) {
    // The address is given in capitals and asked for in small letters at the end.
    IABModuleMain::GetOrCreateABModule()->GetABModuleUIPart()->PopupContactCardFrom(me.Context(), "Ida",
                                                                                    "IDA@x.org", false);
    ZQ::Testing::Click(Opened("add_user"));
    // The panel for VIPs appears once the person has been added, so the box in it cannot be
    // clicked before.
    EXPECT_SOON(int(Opened("vip_panel")->GetVisible()), 1);
    EXPECT_TRUE(rows[L"Ida"]);
    Settle();
    ZQ::Testing::Click(Opened("chxVIP"));
    EXPECT_TRUE(
        IABModuleMain::GetOrCreateABModule()->GetABModuleDataPart()->IsVip(me.Context(), "ida@x.org"));
}

TEST_F(Contacts, AStrangerIsInvitedToTheProgramOnlyWhenThePersonSaysSo) {
    // Drafts are counted over both rounds. Cancel comes first, so it has to leave 0, and OK then
    // makes 1.
    for (const auto& [answer, drafts] :
         {std::pair(ZQ::UI::AnswerCancel, 0), std::pair(ZQ::UI::AnswerOK, 1)}) {
        IABModuleMain::GetOrCreateABModule()->GetABModuleUIPart()->PopupContactCardFrom(me.Context(), "Ida",
                                                                                        "ida@x.org", false);
        // Drops messages from before, so that the question found below comes from this click. It
        // must name the address that would be written to.
        TakeMessages();
        AnswerMessageBox(answer);
        ZQ::Testing::Click(Opened("invite_user"));
        Settle();
        EXPECT_THAT(TakeMessages(), testing::Contains(HasSubstr(L"ida@x.org")));
        // A draft may be stored later than the click, so the count is read only after the account
        // has settled, too. For Cancel this gives an unwanted draft time to show up.
        StoreAccount::Settle();
        EXPECT_EQ(me.Services().EMailDraftManager()->GetDraftCount(), drafts);
    }
}

} // namespace
