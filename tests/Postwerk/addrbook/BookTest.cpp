/*
 * Drives the address book through its model and data objects, without clicking in a window, and
 * reads and writes vCards. One group of tests changes a book and compares what it shows with what
 * a second context, the database or the error callback reports. The others save card text to files
 * or set it on a person, then check the names, addresses and default address that come out.
 * Changes reach the database later than the call that makes them, so a test settles the book or
 * finishes the writes before it looks at stored data.
 */
#include "tests/Postwerk/addrbook/Book.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/model/VCardImport.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"
#include "Postwerk/notify/AppActions.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/support/Repeat.h"

#include <boost/algorithm/string/join.hpp>
#include <gmock/gmock.h>

#include <random>

using namespace Varnu;
using namespace Varnu::PluginNS;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Flattens the book into lines that can be compared with ==. Groups, their persons and the labels
// stay in the order in which the managers give them, so two books are equal only if their order is
// equal, too.
std::vector<std::string> Contents(CAddrBookContext& book) {
    std::vector<std::string> lines;
    const auto services = book.ABAppRes();
    for (const auto& group : services->ContactGroupManager()->GetContactGroupList()) {
        lines.push_back("group " + group->GetGroupTitle());
        for (const auto& person : group->GetPersonList())
            lines.push_back(person->GetName() + "|" + person->GetNickName() + "|" + person->GetExtInfo() +
                            "|" + boost::join(person->GetAddressList(), ","));
    }
    for (const auto& label : services->ContactLabelManager()->GetContactLabelList())
        lines.push_back("label " + label->GetTitle() + "|" + boost::join(label->GetAddressList(), ","));
    return lines;
}

// Makes one random change. All numbers come from the caller's generator, so the same seed and the
// same calls give the same run. The lambdas capture locals by reference, which holds because the
// chosen one runs before this returns.
void ChangeSomething(const Book& book, std::mt19937& random, bool mayCreate) {
    // Gives 0 to count - 1, so count must be above zero.
    const auto any = [&](int count) { return int(random() % count); };
    const std::string text = "t" + std::to_string(any(1000)),
                      address = "a" + std::to_string(any(900)) + "@example.org";
    // Drawn apart from the address above. Often nobody has it, and then personId is 0 and the
    // changes are tried on a person who does not exist. An owner who is found has at least one
    // address, which back() below relies on.
    const auto owner = book.persons->GetContactPersonByAddr("a" + std::to_string(any(900)) + "@example.org");
    const int personId = owner ? owner->GetPersonId() : 0, labelId = 1 + any(30), groupId = 1 + any(20);
    // The order counts: the four entries that create something must stay last, since the index
    // below cuts them off. Inner calls of any() make an event rarer: a section or a label is
    // deleted in one of 50 draws of its entry, a label is created in one of 30.
    const std::vector<std::function<void()>> changes = {
        [&] { book.data->ChangePersonNameInfo(personId, text, text + "'"); },
        [&] { book.persons->UpdatePersonExtinfo(personId, text); },
        [&] { book.persons->AsyncAddAddressToPerson(personId, address, {}); },
        [&] { book.persons->RemoveAddressFromPerson(personId, owner ? owner->GetAddressList().back() : ""); },
        [&] { book.data->MoveAddress(address, groupId); },
        [&] { book.data->DeleteAddress(address); },
        [&] { book.labels->AddAddressToLabel(labelId, address); },
        [&] { book.labels->RemoveAddressFromLabel(labelId, address); },
        [&] { book.labels->UpdateLabelName(labelId, text); },
        [&] { any(50) ? book.groups->UpdateGroupTitle(groupId, text) : book.data->DeleteSection(groupId); },
        [&] { any(50) ? void() : book.data->RemoveLabel(labelId); },
        [&] { any(30) ? void() : book.data->CreateLabel(text, {address}); },
        [&] { any(50) ? void() : book.groups->AsyncCreateAddressGroup(text, {address}, {}); },
        [&] { book.data->CreateNewPerson(text, "", address, "", {}); },
        [&] { book.data->CreateNewPerson(text, text, address, text, {}); },
    };
    // There are 15 entries: with mayCreate the index is 0 to 14, without it 0 to 10, which ends at
    // the entry that removes a label.
    changes[any(mayCreate ? changes.size() : changes.size() - 4)]();
}

TEST(AddressBook, AfterManyChangesAndAQuitInMidRunTheFileHoldsWhatWasShown) {
    const StoreAccount account;
    const Book book(account.Context());
    book.data->PrepareSectionData();
    // A fixed seed makes a failure repeatable, as the standard lays down what mt19937 yields.
    std::mt19937 random(23);
    // Every hundredth change is followed by a settling, the last at i = 6999, so the second loop
    // starts from a settled book.
    for (int i = 0; i < 7'000; ++i) {
        ChangeSomething(book, random, true);
        if (i % 100 == 99)
            book.Settle();
    }
    for (int i = 0; i < 3'000; ++i) // with no event handled from here on
        ChangeSomething(book, random, false);
    const auto shown = Contents(*book.context);
    // Keeps the comparison from passing on two nearly empty books.
    ASSERT_GT(shown.size(), 200u);
    // Has to come before the second context, which reads the same file: a write still waiting
    // would look like a lost change.
    ASSERT_TRUE(CAddrBookAppResource::FinishWrites(std::chrono::seconds(60)));
    book.context->Stop();

    const auto reopened = boost::make_shared<CAddrBookContext>(account.Context());
    reopened->DoInit();
    EXPECT_EQ(Contents(*reopened), shown);
    reopened->Stop();
}

TEST(AddressBook, IsListedWithoutItsPhotos) {
    const StoreAccount account;
    const Book book(account.Context());
    const std::string card = "PHOTO:" + std::string(60'000, 'x');
    // The card is far larger than a list row needs. The row comes back with empty card text, and
    // the person built from it still yields the whole card when asked.
    book.Add("Ann", {"ann@example.org"}, card);
    const auto database = book.context->ABAppRes()->ContactDatabaseManager();
    const auto rows = database->GetAllContactPersons();
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_EQ(rows[0]->m_extInfo, "");
    const CContactPerson listed(book.context, rows[0].GetBean(), {});
    EXPECT_EQ(listed.GetExtInfo(), card);
}

TEST(AddressBook, ANewAddressIsGivenToOnePersonOnly) {
    const StoreAccount account;
    const Book book(account.Context());
    std::vector<std::string> created;
    for (const std::vector<std::string>& addresses :
         {std::vector<std::string>{"ann@x.org"}, {"ANN@x.org"}, {"ann@x.org", "b@x.org"}})
        book.data->CreateNewPerson("Ann", "", addresses, "", [&](const auto& person) {
            created.push_back(person ? boost::join(person->GetAddressList(), ",") : "nobody");
        });
    book.Settle();
    EXPECT_THAT(created, ElementsAre("ann@x.org", "nobody", "b@x.org"));
    EXPECT_EQ(book.persons->GetContactPersonList().size(), 2u);
}

TEST(AddressBook, AFileThatCannotBeOpenedIsToldOfAndKept) {
    std::vector<std::wstring> errors;
    // The table is global and the new callback refers to a local, so the former one must be put
    // back before the test ends. Only EXPECT checks stand in between, since a failed ASSERT would
    // leave at once and skip that.
    const auto former =
        std::exchange(CAppActions::Table().showError, [&](const auto& text) { errors.push_back(text); });
    const std::string damaged(5000, 'x');
    // The callback fills the folder while the account is set up, so the damaged file is there
    // before the book first opens it.
    const StoreAccount account("me@example.org", [&](const auto& folder) {
        FileContentHelper::Save((folder / "contact.db").string(), damaged);
    });
    const Book book(account.Context());
    EXPECT_FALSE(book.Add("Ann", {"ann@example.org"}));
    // Each also holds for an empty list, so the count below is needed to show that anything was
    // told at all.
    EXPECT_THAT(errors, testing::Each(HasSubstr(L"contact.db")));
    EXPECT_GE(errors.size(), 2u) << "reading and writing";
    // The file must keep its bytes and not be replaced by a new, empty database.
    EXPECT_EQ(FileContentHelper::Load((account.Folder() / "contact.db").string()), damaged);
    CAppActions::Table().showError = former;
}

// The list shows it as done until the next start.
TEST(AddressBook, EachChangeThatIsLostIsToldOf) {
    int errors = 0;
    const auto former = std::exchange(CAppActions::Table().showError, [&](const auto&) { ++errors; });
    const StoreAccount account;
    const Book book(account.Context());
    ZQ::ORM::CDatabase file;
    file.Open(account.Folder() / "contact.db", false);
    // A second connection lays a trigger that makes SQLite refuse each new label row. The two
    // labels below then fail one by one, and two errors are expected, not one for both.
    file.ExecuteSql("create trigger refuse before insert on contactLabelBean_t begin select raise(abort, "
                    "'no'); end");
    book.data->CreateLabel("Team", {"bob@x.org"});
    book.data->CreateLabel("Choir", {"bob@x.org"});
    book.Settle();
    EXPECT_EQ(errors, 2);
    CAppActions::Table().showError = former;
}

TEST(AddressBook, CanBeReadWhereNothingCanBeWritten) {
    const StoreAccount account;
    {
        // The first book must let go of the file before the link is made: SQLite removes the -shm
        // file when the last connection closes, and create_symlink throws if the name is still
        // taken.
        const Book book(account.Context());
        ASSERT_TRUE(book.Add("Ann", {"ann@example.org"}));
        book.Settle();
        book.context->Stop();
    }
    // As on a full disk, or in a folder that can't be written: SQLite finds no place for the log.
    std::filesystem::create_symlink("nowhere", account.Folder() / "contact.db-shm");
    const auto reopened = boost::make_shared<CAddrBookContext>(account.Context());
    reopened->DoInit();
    EXPECT_THAT(Contents(*reopened), testing::Contains(HasSubstr("ann@example.org")));
    reopened->Stop();
}

TEST(AddressBook, IsWrittenAgainOnceTheDiskHasRoom) {
    const StoreAccount account;
    // Here the link is there before the book opens and goes away afterwards. Adding must then work
    // in the same book, without a restart.
    std::filesystem::create_symlink("nowhere", account.Folder() / "contact.db-shm");
    const Book book(account.Context());
    std::filesystem::remove(account.Folder() / "contact.db-shm");
    EXPECT_TRUE(book.Add("Ann", {"ann@example.org"}));
}

TEST(AddressBook, CompletionOffersContactsByGroupAndLabelsButNotWhatIsChosen) {
    const StoreAccount account;
    const Book book(account.Context());
    for (const std::string name : {"Tess", "tea", "Ted", "Bob"})
        book.Add(name, {name + "@x.org"});
    book.data->MoveAddress("TED@x.org", book.groups->GetVip()->GetGroupId());
    book.data->CreateLabel("Team", {"bob@x.org"});
    book.Settle();
    // Asks for what begins with "te" while one address is already chosen.
    const auto offered = [&](const std::string& chosen) {
        std::vector<std::string> names;
        // Despite the name of the call, its callback has to run before it returns: names is
        // captured by reference and returned right after.
        IABModuleMain::GetOrCreateABModule()->GetABModuleDataPart()->AsyncGetAutoCompeleteFormData(
            account.Context(), {"te", CDraftAddressMetaInfoList::CreateByAddress(chosen), 15},
            [&](bool, contacts_sections_t& sections) {
                for (const auto& section : sections)
                    for (const auto& item : section->items)
                        names.push_back(item->GetMetaInfo()->GetTitle());
            });
        return names;
    };
    // Ted leads as a VIP, then tea and Tess follow without regard to case, and the label comes
    // last. Team is offered although its one member is already chosen.
    EXPECT_THAT(offered("bob@x.org"), ElementsAre("Ted", "tea", "Tess", "Team"));
    EXPECT_THAT(offered("tea@x.org"), ElementsAre("Ted", "Tess", "Team"));
}

TEST(AddressBook, ImportNamesEachCardAndGivesAnAddressToTheFirst) {
    const auto card = [](const std::string& lines) { return "BEGIN:VCARD\r\n" + lines + "\r\nEND:VCARD"; };
    FileContentHelper::Save(std::string("cards.vcf"),
                            "\xEF\xBB\xBF\r\n" + card("FN:Ann\r\nNOTE:see BEGIN:VCARD\r\nEMAIL:A@x.org") +
                                card("N:Li;Lei;;;\r\nEMAIL:a@x.org\r\nEMAIL:l@x.org") + "\r\n" +
                                card("FN:No address\r\nEMAIL;EX:/o=Office/cn=ann") + "\r\n" +
                                card("EMAIL:bare@x.org") + "\r\n" + card("FN:Twin\r\nEMAIL:L@x.org") +
                                "\r\nbegin:vcard\r\nfn:Moe\r\nemail;internet:moe@x.org\r\nend:vcard\r\n");
    FileContentHelper::Save(std::string("other.vcf"), "Dear Ann");
    const auto found = ReadVCardFiles({L"cards.vcf", L"other.vcf", L"missing.vcf"});
    std::vector<std::string> persons;
    for (const auto& person : found.persons)
        persons.push_back(person.name + " " + boost::join(person.addresses, ","));
    EXPECT_THAT(persons, ElementsAre("Ann a@x.org", "Li Lei l@x.org", "bare bare@x.org", "Moe moe@x.org"));
    // A file without any card is refused just like one that does not exist.
    EXPECT_THAT(found.refusedFiles, ElementsAre(L"other.vcf", L"missing.vcf"));
    EXPECT_EQ(found.cardsWithoutAddress, 1);
    EXPECT_EQ(found.cardsOfKnownAddresses, 1);
}

// As telephones in China write it. The bytes of some names would also do as another character set's.
TEST(AddressBook, ImportReadsEachNameOfAFileByWhatItsOthersAreWrittenIn) {
    // Numbers the addresses across both files, because a card without an address or with a known
    // one would be left out. The order in which + evaluates its operands is not fixed, so the
    // numbers need not follow the text; they only have to differ.
    auto card = [number = 0](const std::string& lines) mutable {
        return "BEGIN:VCARD\r\n" + lines + "\r\nEMAIL:" + std::to_string(++number) +
               "@x.org\r\nEND:VCARD\r\n";
    };
    // The last card names its own character set, which must win over the one found for the rest of
    // the file. It yields the same name as the second card, which is written in other bytes.
    FileContentHelper::Save(std::string("chinese.vcf"),
                            card("FN:\xCD\xF5\xD0\xA1\xC3\xF7") + card("FN:\xD2\xA6\xD4\xB6") +
                                card("N:\xCC\xD5;\x86\xB4\r\nFN:\xCC\xD5\x86\xB4") +
                                card("FN:\xD5\xC5\xABh") + card("FN;CHARSET=UTF-8:姚远"));
    // The e after \xDF is written as \x65, since a plain e would be taken as one more hex digit of
    // the escape. The last name is in UTF-8 without saying so, amid names that are not.
    FileContentHelper::Save(std::string("german.vcf"), card("FN:J\xF6rg") + card("FN:Gr\xF6\xDF\x65r") +
                                                           card("FN:Ren\xE9\r\nNOTE:\xC4\xD6") +
                                                           card("FN:Jörg"));
    std::vector<std::string> names;
    for (const auto& person : ReadVCardFiles({L"chinese.vcf", L"german.vcf"}).persons)
        names.push_back(person.name);
    EXPECT_THAT(names,
                ElementsAre("王小明", "姚远", "陶喆", "张玥", "姚远", "Jörg", "Größer", "René", "Jörg"));
}

TEST(AddressBook, AStrangersCardsMisleadNobodyAndHoldNothingUp) {
    const auto card = [](const std::string& lines) {
        return "BEGIN:VCARD\r\n" + lines + "\r\nEND:VCARD\r\n";
    };
    FileContentHelper::Save(
        std::string("odd.vcf"),
        card("FN:Ann\\n\\nBob\r\nNICKNAME:\xE2\x80\xAEnnA\r\nEMAIL:a@\u0445.org") + // no "x"
            card("FN:nora55\uff20home.example\r\nN:;;;\r\nNICKNAME:Nora nora@x.org\r\nEMAIL:nor@y.org") +
            card("FN:f@x.org\r\nEMAIL:F@new.org\r\nEMAIL:f@x.org") +
            card("FN:Two\r\nEMAIL:b@x.org;evil@y.org\r\nEMAIL:Boss <evil@y.org>") +
            card("FN:Log\r\nEMAIL:c@x.org\r\nNOTE:" + std::string(1'000'000, 'x')) +
            card("FN:Lines\r\nEMAIL:d@x.org" + Repeat("\r\nTEL:1", 50'000)) +
            card("FN:Face\r\nEMAIL:e@x.org\r\nitem.PHOTO;ENCODING=b:" + Repeat("QUJD\r\n ", 200'000) +
                 "QUJD"));
    const auto found = ReadVCardFiles({L"odd.vcf"});
    std::vector<std::string> persons;
    for (const auto& person : found.persons)
        persons.push_back(person.name + "|" + person.nickName + "|" + *person.addresses.begin());
    EXPECT_THAT(persons, ElementsAre("Ann  Bob|nnA|a@xn--u1a.org", "nor|Nora nora|nor@y.org",
                                     "f@x.org||f@new.org", "Face||e@x.org"));
    EXPECT_EQ(found.cardsWithoutAddress, 1);
    // Log has a million characters in a note and Lines has 50,000 properties. Face is not counted,
    // although its photo is folded over 200,000 lines.
    EXPECT_EQ(found.endlessCards, 2);
}

// Most programs write the address first by which they write to somebody.
TEST(AddressBook, MailGoesToTheFirstAddressOfACardThatMarksNone) {
    const StoreAccount me;
    // The book is a temporary and is gone after this statement, so the person has to be usable
    // without it. The card marks an address that the person does not have. That mark is passed
    // over, and the first EMAIL line that is one of the person's own decides, whatever its case.
    const auto zoe = Book(me.Context())
                         .Add("Zoe", {"zoe@former.example", "zoe@new.example"},
                              "BEGIN:VCARD\r\nEMAIL;TYPE=pref:gone@x.org\r\nEMAIL:Zoe@new.example\r\n"
                              "EMAIL:zoe@former.example\r\nEND:VCARD");
    EXPECT_EQ(DefaultAddress(*zoe), "zoe@new.example");
}

// Whichever version of the format says so.
TEST(AddressBook, MailGoesToTheAddressThatATelephoneHasMarked) {
    const StoreAccount me;
    const auto zoe = Book(me.Context()).Add("Zoe", {"old@x.org", "zoe@x.org"});
    // The mark may stand bare, as a type of its own or within a list of types.
    for (const std::string mark : {"HOME;PREF", "type=INTERNET;type=HOME;type=pref", "TYPE=home,pref"}) {
        zoe->SetExtInfo("BEGIN:VCARD\r\nEMAIL;WORK:old@x.org\r\nEMAIL;" + mark + ":zoe@x.org\r\nEND:VCARD");
        EXPECT_EQ(DefaultAddress(*zoe), "zoe@x.org") << mark;
        const CContactCardText card(*zoe);
        auto details = card.GetDetails();
        // Swapping the marks and writing the card back must move the default to the other address,
        // whichever of the three forms marked it before.
        std::swap(details.emails[0].isDefault, details.emails[1].isDefault);
        zoe->SetExtInfo(card.Write(details));
        EXPECT_EQ(DefaultAddress(*zoe), "old@x.org") << mark;
    }
    // With numbers the lowest wins, so 2 goes before 50.
    zoe->SetExtInfo("BEGIN:VCARD\r\nEMAIL;PREF=50:old@x.org\r\nEMAIL;PREF=2:zoe@x.org\r\nEND:VCARD");
    EXPECT_EQ(DefaultAddress(*zoe), "zoe@x.org");
}

// As telephones and newer address books write them.
TEST(AddressBook, BirthdaysAndNumbersOfForeignCardsAreShownAsAPersonReadsThem) {
    const StoreAccount me;
    const auto zoe = Book(me.Context()).Add("Zoe", {"zoe@x.org"});
    // Each pair holds the date as the card writes it and as it is shown.
    const std::pair<std::string, std::string> days[] = {
        {"--03-15", "03-15"},
        {"--0315", "03-15"},
        {"1604-02-29", "02-29"}, // no year
        {"1980-05-06T00:00:00Z", "1980-05-06"},
        {"19800506", "1980-05-06"},
        {"1980-05", "1980-05"},
    };
    for (const auto& [written, shown] : days) {
        zoe->SetExtInfo(
            "BEGIN:VCARD\r\nBDAY:" + written +
            "\r\nTEL;VALUE=uri;TYPE=cell:tel:+49-170-1\r\nTEL;VALUE=uri:tel:+49-170-2\r\nEND:VCARD");
        const CContactCardText card(*zoe);
        auto details = card.GetDetails();
        EXPECT_EQ(details.birthday, shown);
        EXPECT_EQ(details.phones[0].value, "+49-170-1");
        // Only this number is changed. The birthday in the details has the shown form, yet the
        // card must go out with the date as it was written.
        details.phones[0].value = "+49-170-3";
        // Untouched lines keep their exact text. The changed number keeps its type but loses
        // VALUE=uri, as it is no longer written as a tel: address.
        EXPECT_THAT(card.Write(details),
                    AllOf(HasSubstr(":" + written + "\r\n"), HasSubstr("TEL;VALUE=uri:tel:+49-170-2\r\n"),
                          HasSubstr("TEL;TYPE=cell:+49-170-3\r\n")));
    }
}

TEST(AddressBook, ANewCardHasItsLinesInOrderAndEscaped) {
    contact_details_t details;
    details.familyName = "Li;Wu";
    details.firstName = "Lei";
    details.gender = "M";
    // Given as z, a and expected as a, z: the addresses are written in small letters and sorted.
    // The mark becomes PREF=1 and the 2 becomes TYPE=work.
    details.emails = {{{"Z@x.org", 2, true}, {"a@x.org"}}};
    details.note = "call 10:30\nlater";
    // A property without parameters still gets its semicolon, as in N;: and NOTE;:, and empty ORG
    // and ADR lines are written, too. The semicolon in the name is escaped, the colon in the note
    // is not, and no line break follows the end.
    EXPECT_EQ(CContactCardText().Write(details),
              "BEGIN:VCARD\r\nVERSION:4.0\r\nEMAIL;:a@x.org\r\nEMAIL;PREF=1;TYPE=work:z@x.org\r\nN;:Li\\;Wu;"
              "Lei;;;\r\n"
              "GENDER;:M\r\nORG;:;\r\nADR;:;;;;;;\r\nNOTE;:call 10:30\\nlater\r\nEND:VCARD");
}

} // namespace
