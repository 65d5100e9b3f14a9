/*
 * Drives the compose window with typed text, clicks, links and replies, and checks that the people
 * shown in its rows are the ones the draft reaches. Each test fills an account with mails, sender
 * names and contacts, then opens a window and compares its tokens with the addresses of the draft.
 * The filling comes first, because completion and the shown names are judged by what the account
 * knows: who got a mail from the person, whether it was begun by the person or answered something,
 * and who is in the book.
 */
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/addrbook/ui/edit/ContactEditForm.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/page/bridge/PageLinks.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/bean/EMailAddressBeans.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/ui/editor/window/EmailEditorFormUtils.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace testing;

namespace {

// Whom the mail goes to is whom the person sees.
class RecipientTest : public Test {
protected:
    // The body runs after the members are made, so the account and its inbox are there before the
    // window is prepared.
    RecipientTest() { Compose::Prepare(); }

    using texts_t = std::vector<std::string>;

    // As the send loop reads them.
    static texts_t Reached(const CDraftAddressMetaInfoList& list) {
        texts_t addresses;
        for (const auto& entry : list.GetList()) {
            // A group has no address of its own and gives its members instead, so a group of two
            // yields two addresses. The order of the list is kept and duplicates stay in, which is
            // why the tests can compare with ElementsAre.
            if (entry->GetType() == CDraftAddressMetaInfo::type_address)
                addresses.push_back(entry->GetEMail());
            std::ranges::copy(entry->GetLabelAddrList(), back_inserter(addresses));
        }
        return addresses;
    }
    static texts_t SavedTo(Compose& window) {
        // The addresses are read from the stored draft and not from the rows, so somebody who gets
        // lost on the way into the store is missed here as well.
        window.Press("tab_save_draft");
        return Reached(*window.Stored()->GetTo());
    }

    // The same without the editor's page, which takes its time to load on a busy machine.
    static texts_t Entered(const Compose& window) {
        // The rows are written into a clone, which leaves the window's own draft alone. A test can
        // ask in the middle of its steps without changing what follows.
        const auto draft = window->GetDraft().Clone();
        window->GetRecipientRows().Store(*draft);
        return Reached(*draft->GetTo());
    }
    // Whom half a name and Return mean.
    texts_t Completed(const std::wstring& text) {
        // Each call opens a window of its own, so no token of an earlier call is in the row. The
        // result is empty when Return has found nobody to take, since a bare "serv" is no address.
        Compose window(account.Context());
        window.TypeInto("to", text);
        PressKey(ZQ::Types::KeyReturn);
        return Entered(window);
    }

    // A mail in the person's name. It gives the mail's id.
    int Write(int folderId, const std::string& address, const std::string& answered = "",
              unsigned int date = 0) {
        const int own = account.AddMail({.folderId = folderId, .from = "me@example.org", .date = date});
        account.Write([&](auto& store) {
            auto mail = store.GetEMailContent(own);
            // What stands here makes the mail an answer. With an empty text it counts as begun by
            // the person, and many tests below turn on that difference: an answer says much less
            // about whom the person means.
            mail->m_references = answered;
            mail.Update();
        });
        AddRecipient(own, address);
        return own;
    }
    // As the sender's own mail does.
    void Call(const std::string& address, const std::string& name) {
        account.Write([&](auto& store) {
            // The name belongs to the address and not to a single mail, so a second call for the
            // same address replaces the first name.
            auto sender = store.GetOrCreatePureEMailAddress(address);
            sender->m_name = name;
            sender.Update();
        });
    }
    void AddRecipient(int mailId, const std::string& address) {
        account.Write([&](auto& store) {
            EMailNS::CEMailAddressLinkBean link;
            // The link holds just two ids, so the address needs its row first; it is created if no
            // mail has brought it yet. The mail's own text fields stay as they are, which is
            // enough for completion.
            link.addressid = store.GetOrCreatePureEMailAddress(address)->addressid;
            link.contentid = mailId;
            link.linktype = EMailNS::kRecipientLink;
            store.CreateAddressLink(link);
        });
    }

    StoreAccount account;
    // This has to stay below the account, because members are initialised in the order of their
    // declaration and the folder is added to it.
    const int inbox = account.AddFolder("INBOX", 1);
};

TEST_F(RecipientTest, ARowThatHoldsAnybodyStaysInSight) {
    Compose first(account.Context());
    Click(first["folder_bccc"]);
    EXPECT_EQ(first["bcc_panel"]->GetVisible(), 1);
    Click(first["folder_bccc"]);
    EXPECT_EQ(first["bcc_panel"]->GetVisible(), 0);
    Click(first["folder_bccc"]);
    first.TypeInto("bcc", L"boss@example.org");
    Click(first["folder_bccc"]);
    EXPECT_EQ(first["bcc_panel"]->GetVisible(), 1);
    first.Close(ZQ::UI::AnswerYes);

    // A new window starts with the row folded, as the first click above has shown. A draft that
    // holds somebody there has to open with the row unfolded.
    IEMailEditorAction::ShowEditorForDraft(account.Context(), first.Stored());
    Compose again;
    EXPECT_EQ(again["bcc_panel"]->GetVisible(), 1);
    EXPECT_THAT(again.Tokens("bcc"), ElementsAre(L"boss@example.org"));
    // Taking out the only token empties the row, and from then on the button may fold it again.
    Click(again.TokenViews("bcc")[0]->FindChild("btn"));
    Click(again["folder_bccc"]);
    EXPECT_EQ(again["bcc_panel"]->GetVisible(), 0);
    EXPECT_THAT(again.Close(ZQ::UI::AnswerYes), SizeIs(1));
    // The emptied row has to be written, too. If saving passed over rows without anybody, the boss
    // would stay in the draft, out of sight.
    EXPECT_THAT(again.Stored()->GetBcc()->GetList(), IsEmpty());
}

TEST_F(RecipientTest, AGroupStaysItsPeopleInAnotherAccountAndWhenItIsDeleted) {
    const StoreAccount office("office@example.org");
    const Book own(account.Context()), others(office.Context());
    own.Add("Mum", {"mum@example.org"});
    own.data->CreateLabel("Family", {"mum@example.org", "dad@example.org"});
    others.data->CreateLabel("Management", {"boss@example.org"});
    own.Settle();
    others.Settle();

    Compose window(account.Context());
    window.TypeInto("to", L"fam");
    PressKey(ZQ::Types::KeyReturn);
    ASSERT_THAT(window.Tokens("to"), ElementsAre(L"Family"));
    const auto family = UnorderedElementsAre("mum@example.org", "dad@example.org");
    EXPECT_THAT(SavedTo(window), family);
    const auto stored = window.Stored();

    window->ChangeAccount(office.Context());
    // The move is over when the draft is in the new account and gone from the old one. Waiting for
    // one of the two alone could catch a moment in which both have it, or neither.
    ASSERT_TRUE(
        WaitFor([&] { return window.StoredIn(office.Context()) && !window.StoredIn(account.Context()); }));
    window.Close();
    IEMailEditorAction::ShowEditorForDraft(office.Context(), window.StoredIn(office.Context()));
    {
        Compose moved;
        // The group has become two single people. Mum's name comes from the contact in the former
        // book and travels along; dad had no contact there and is shown by the address.
        EXPECT_THAT(moved.Tokens("to"), UnorderedElementsAre(L"Mum (mum@example.org)", L"dad@example.org"));
        EXPECT_THAT(SavedTo(moved), family);
    }

    // This copy was read before the move and still holds the group. It is put back so that it can
    // be opened after label 1 is gone, when only the addresses saved with the entry can tell who
    // was meant.
    EMailNS::CEMailDraftManager::Of(account.Context())->Store(stored);
    own.data->RemoveLabel(1);
    own.Settle();
    IEMailEditorAction::ShowEditorForDraft(account.Context(), stored);
    Compose orphaned;
    EXPECT_THAT(SavedTo(orphaned), family);
}

TEST_F(RecipientTest, TheNoteOfAnIndividualMailCountsThePeopleOfAGroup) {
    const auto draft =
        EMailNS::CEMailDraftManager::Of(account.Context())->FakeDraft(CEMailDraftItemInfo::NewId());
    const auto to = draft->GetTo();
    to->AddAddress("ben@example.org", "Ben");
    // The group and the single entry together name ben, mum and dad once upper and lower case are
    // treated alike. Dad has already got the mail, so 3 - 1 = 2 are left. Comparing letter by
    // letter would count Ben twice and miss that Dad is done.
    to->AddLabel(1, "Family", {"mum@example.org", "dad@example.org", "Ben@example.org"});
    // The changed list is set again, so the test doesn't depend on whether GetTo hands out the
    // draft's own list or a copy.
    draft->SetTo(to);
    draft->AddSent(L"Dad@example.org");
    EXPECT_THAT(CEmailEditorFormUtils::GetSendIndividuallyNote(draft), HasSubstr(L"2"));
}

TEST_F(RecipientTest, AGroupOfADraftIsCalledAsItIsCalledNow) {
    const Book book(account.Context());
    book.data->CreateLabel("Family", {"mum@example.org"});
    book.Settle();
    Compose window(account.Context());
    window.TypeInto("to", L"fam");
    PressKey(ZQ::Types::KeyReturn);
    SavedTo(window);
    window.Close();
    book.data->UpdateLabel(1, "Customers", {"boss@example.org"});
    book.Settle();
    IEMailEditorAction::ShowEditorForDraft(account.Context(), window.Stored());
    Compose again;
    EXPECT_THAT(SavedTo(again), ElementsAre("boss@example.org"));
    EXPECT_THAT(again.Tokens("to"), ElementsAre(L"Customers"));
}

TEST_F(RecipientTest, WhoIsTakenOutInTheAddressBookIsOutAlsoAfterAChangeOfTheAccount) {
    const StoreAccount office("office@example.org");
    const Book book(office.Context());
    Compose window(account.Context());
    window.TypeInto("to", L"anna@example.org;bob@example.org;");
    window->ChangeAccount(office.Context());
    // The change of the account takes its time. A click before it is through would open the dialog
    // for the former account, and the test would miss its point.
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
    ASSERT_THAT(window.Tokens("to"), SizeIs(2));
    // The two entries were typed under the former account, while the dialog belongs to the new
    // one. What it takes out has to be found in the row all the same, so the match mustn't hang on
    // the account.
    Click(window["to"]);
    Opened("select_list")->SetFocus();
    PressKey(KeyHome);
    PressKey(ZQ::Types::KeyReturn); // the first one goes
    Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"bob@example.org"));
}

TEST_F(RecipientTest, WhoIsClearToOneAccountShowsTheAddressWhereAFriendIsCalledSo) {
    const StoreAccount office("office@example.org");
    // This account has written to an Ann Lee, the other one knows nobody of that name. The same
    // typed "Ann" is therefore harmless in one and misleading in the other.
    Write(account.AddFolder("Sent", 2), "lee@friend.example");
    Call("lee@friend.example", "Ann Lee");
    Compose window(office.Context());
    window.TypeInto("to", L"Ann <a55@client.example>;Ben <b66@client.example>;");
    ASSERT_THAT(window.Tokens("to"), ElementsAre(L"Ann (a55@client.example)", L"Ben (b66@client.example)"));
    window->ChangeAccount(account.Context());
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == account.Context(); }));
    // Ann is the first name of a friend with another address here, so the name is left out. Ben
    // resembles nobody and keeps his.
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a55@client.example", L"Ben (b66@client.example)"));
    window->ChangeAccount(office.Context());
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
    // The typed name was hidden and not thrown away, so it is back as soon as the account has no
    // friend for whom this Ann could be taken.
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Ann (a55@client.example)", L"Ben (b66@client.example)"));
}

// The dialog stays open while the account is changed.
TEST_F(RecipientTest, AGroupOfTheFormerAccountBecomesItsPeople) {
    const StoreAccount office("office@example.org");
    const Book own(account.Context()), others(office.Context());
    own.data->CreateLabel("Family", {"mum@example.org", "dad@example.org"});
    others.data->CreateLabel("Management", {"boss@example.org"});
    own.Settle();
    others.Settle();

    Compose window(account.Context());
    Click(window["to"]);
    Opened("address_list")->SetFocus();
    // Home and Return choose the first entry of the address list, which is the Family group of the
    // account in which the dialog was opened.
    PressKey(KeyHome);
    PressKey(ZQ::Types::KeyReturn);
    window->ChangeAccount(office.Context());
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
    // The dialog now hands a label of the former book to a window that belongs to the other
    // account. It has to arrive as mum and dad, because the same id stands for Management there.
    Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    const auto family = UnorderedElementsAre("mum@example.org", "dad@example.org");
    EXPECT_THAT(SavedTo(window), family);
    window.Close();
    // Opening the draft once more and saving it again shows that the people themselves were
    // stored. A label id in the draft would be looked up in the new book and bring the boss.
    IEMailEditorAction::ShowEditorForDraft(office.Context(), window.Stored());
    Compose again;
    EXPECT_THAT(SavedTo(again), family);
}

// Its group would be another one there. Who types on while the draft moves has the suggestion before them.
TEST_F(RecipientTest, WhomTheFormerAccountHasSuggestedIsNotTaken) {
    const StoreAccount office("office@example.org");
    const Book own(account.Context()), others(office.Context());
    own.data->CreateLabel("Family", {"mum@example.org"});
    others.data->CreateLabel("Management", {"boss@example.org"});
    own.Settle();
    others.Settle();

    Compose window(account.Context());
    window->ChangeAccount(office.Context());
    // This is typed after the change was asked for and before it is through, so the list of
    // suggestions may still be the one of the former account.
    window.TypeInto("to", L"fam");
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
    // Return comes after the change. It must neither take the old suggestion nor throw the text
    // away: "fam" stays in the field for the person to go on with.
    window.Input("to")->SetFocus();
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_THAT(window.Tokens("to"), IsEmpty());
    EXPECT_STREQ(window.Input("to")->GetText(), L"fam");
}

// "example.co" may be somebody else's. The draft is stored once the page has given its text.
TEST_F(RecipientTest, AnAddressIsTypedToItsEndWhileTheDraftIsStored) {
    const StoreAccount office("office@example.org");
    Compose window(account.Context());
    ASSERT_TRUE(window.Holds("true")); // a page that is still loading may be too late with its text
    window.TypeInto("to", L"ann@example.org;");
    PressKey('S', Ctrl);
    window.TypeInto("to", L"ben@example.co");
    window.Holds("true");
    window.TypeInto("to", L"m;");
    EXPECT_THAT(SavedTo(window), ElementsAre("ann@example.org", "ben@example.com"));

    window->ChangeAccount(office.Context());
    ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
    // The same once more for the other occasion on which a draft is stored in the middle of
    // typing: the first save after it has moved to another account.
    window.TypeInto("to", L"cleo@example.co");
    window.Holds("true");
    window.TypeInto("to", L"m;");
    EXPECT_THAT(SavedTo(window), ElementsAre("ann@example.org", "ben@example.com", "cleo@example.com"));
}

TEST_F(RecipientTest, AnAddressThatBearsAnotherOnesNameIsShownItself) {
    const auto receive = [&](const std::string& from, const std::string& name, const std::string& replyTo) {
        const int id = account.AddMail({.folderId = inbox, .from = from});
        account.Write([&](auto& store) {
            auto row = store.GetEMailContent(id);
            // The name goes to two places, into the sender field of this mail and onto the address
            // row that all mails of the sender share.
            EMailAddressMetaInfo(from, name).GetBuffer(row->m_from);
            if (!replyTo.empty()) {
                EMailAddressMetaInfoList list;
                // The reply address bears the sender's name, so a reply shown by name alone would
                // look as if it went to the sender.
                list.Add(replyTo, name);
                list.GetBuffer(row->m_replyTo);
            }
            row.Update();
            auto sender = store.GetOrCreatePureEMailAddress(from);
            sender->m_name = name;
            sender.Update();
        });
        return account.Services().EMailInfoManager()->GetEMail(id);
    };
    const auto tokens = [&](const boost::shared_ptr<CEMailInfo>& mail) {
        // Answers the mail and reads the row of the window that opens. Settle gives it the time to
        // appear; the temporary Compose then takes hold of it and is gone at the end of the
        // statement.
        account.Services().EMailReplyManager()->ReplyEMail(mail->GetRecordId());
        Settle();
        return Compose().Tokens("to");
    };
    // The owner of a name comes first throughout this test, while nobody else bears it, and is
    // shown with it. Those who come later under the same or a similar name have to be shown by
    // their address.
    EXPECT_THAT(tokens(receive("chief@example.org", "Chief", "")), ElementsAre(L"Chief (chief@example.org)"));
    const auto trap = receive("chief@example.org", "Chief", "thief@example.org");
    EXPECT_THAT(tokens(trap), ElementsAre(L"thief@example.org"));
    EXPECT_THAT(tokens(receive("robber@example.org", "chief", "")), ElementsAre(L"robber@example.org"));

    EXPECT_THAT(tokens(receive("dawn@example.org", "Dawn Wu", "")),
                ElementsAre(L"Dawn Wu (dawn@example.org)"));
    // Each reads like Dawn Wu at a glance: "vv" for "w", "cl" for "d", and the family name put in
    // front with a comma.
    for (const std::string lookAlike : {"Davvn Wu", "clawn wu", "Wu, Dawn"})
        EXPECT_THAT(tokens(receive("dawn@example.net", lookAlike, "")), ElementsAre(L"dawn@example.net"))
            << lookAlike;

    EXPECT_THAT(tokens(receive("tom@example.org", "Tom Li", "")), ElementsAre(L"Tom Li (tom@example.org)"));
    for (const std::string lookAlike : {"Tom LI", "Tom Ll", "Torn Li", "Tom  Li", "Tom Li."})
        EXPECT_THAT(tokens(receive("tom@example.net", lookAlike, "")), ElementsAre(L"tom@example.net"))
            << lookAlike;

    EXPECT_THAT(tokens(receive("zoe@example.org", "Zo\u00eb Diaz", "")),
                ElementsAre(L"Zo\u00eb Diaz (zoe@example.org)"));
    // The first spells the letter as "e" with a combining mark, which looks the same but has other
    // code points. The second sets a dot on an "i" that has one already.
    for (const std::string lookAlike : {"Zoe\u0308 Diaz", "Zo\u00eb Di\u0307az"})
        EXPECT_THAT(tokens(receive("zoe@example.net", lookAlike, "")), ElementsAre(L"zoe@example.net"))
            << lookAlike;

    const Book book(account.Context());
    const auto maria = book.Add("Maria Lopez", {"maria@example.org"});
    // Maria now has two names in the book, and both are kept for her: "Mum" as it stands, and
    // "Maria Lopez" even when a stranger puts an initial between.
    book.data->ChangePersonNameInfo(maria->GetPersonId(), "Maria Lopez", "Mum");
    book.Settle();
    EXPECT_THAT(tokens(receive("mum@example.net", "Mum", "")), ElementsAre(L"mum@example.net"));
    EXPECT_THAT(tokens(receive("lopez@example.net", "Maria B. Lopez", "")),
                ElementsAre(L"lopez@example.net"));
    const auto eva = book.Add("Eva", {"eva@example.org"});
    book.persons->UpdatePersonName(eva->GetPersonId(), "Eva Kim");
    EXPECT_THAT(tokens(receive("eva@example.net", "Eva KIm", "")), ElementsAre(L"eva@example.net"));
}

// As "From mail" makes contacts, too.
TEST_F(RecipientTest, AContactShowsTheAddressUnlessThePersonHasBegunToWrite) {
    const Book book(account.Context());
    const int sent = account.AddFolder("Sent", 2);
    book.Add("Cleo Demo", {"cleo@friend.example"});
    Write(sent, "cleo@friend.example");
    book.Add("Cleo Deno", {"cleo@evil.example"});
    Write(sent, "cleo@evil.example", "parcel@evil.example");
    Compose window(account.Context());
    window.TypeInto("to", L"Cleo Demo <cleo@friend.example>;Cleo Deno <cleo@evil.example>;");
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Cleo Demo", L"Cleo Deno (cleo@evil.example)"));
}

// What is copied from a page may hold more than is seen there.
TEST_F(RecipientTest, AnAddressInFrontOfAnotherIsNoName) {
    // With Return the text becomes a token before saving. Without it the text still stands in the
    // field, and saving has to read it in the same way.
    for (const bool isCommitted : {true, false}) {
        Compose window(account.Context());
        window.TypeInto("to", LR"("ada@friend.example" <ada@evil.example>)");
        if (isCommitted)
            PressKey(ZQ::Types::KeyReturn);
        EXPECT_THAT(SavedTo(window), ElementsAre("ada@evil.example"));
        EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ada@evil.example"));
        // News of a changed contact is a reason to name the tokens again, and the false name
        // mustn't come back on that way.
        G::GlobalNotificationManager()->onContactInfoUpdated.Fire(1, 0);
        EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ada@evil.example"));
        window.Close();
    }
}

TEST_F(RecipientTest, WhoIsTakenOutInOneDialogIsNotPutBackByAnother) {
    Compose window(account.Context());
    window.TypeInto("to", L"ann@example.org;bob@example.org;");
    ASSERT_THAT(window.Tokens("to"), SizeIs(2));
    // Both dialogs are filled from the same row, so each of them lists ann and bob.
    for (int i = 0; i < 2; ++i) {
        Click(window["to"]);
        Opened("select_list");
    }
    Opened("select_list")->SetFocus();
    PressKey(KeyHome);
    PressKey(ZQ::Types::KeyReturn);
    Click(Opened("btn_ok"));
    EXPECT_TRUE(WaitFor([&] { return window.Tokens("to").size() == 1; }));
    // This dialog still shows both, as it was filled before the other one was confirmed. Nothing
    // was changed in it, so its OK must leave the row as it is and not write its old list over it.
    Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    EXPECT_THAT(window.Tokens("to"), SizeIs(1));
}

TEST_F(RecipientTest, ADeletedGroupOutlivesALookAtTheDialogAsItsPeople) {
    const Book book(account.Context());
    book.data->CreateLabel("Family", {"mum@example.org", "dad@example.org"});
    book.Settle();
    Compose window(account.Context());
    window.TypeInto("to", L"fam");
    PressKey(ZQ::Types::KeyReturn);
    ASSERT_THAT(window.Tokens("to"), ElementsAre(L"Family"));
    // The token stands in the row when its label goes, so the dialog opened next finds no such
    // group in the book.
    book.data->RemoveLabel(1);
    book.Settle();
    Click(window["to"]);
    // OK is pressed without any change. If the dialog gave back only what it finds in the book,
    // the look alone would cost mum and dad their mail.
    Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    EXPECT_THAT(SavedTo(window), UnorderedElementsAre("mum@example.org", "dad@example.org"));
}

TEST_F(RecipientTest, CompletionPutsThoseFirstToWhomThePersonHasWritten) {
    const auto addEmile = [&](const std::string& address, const std::string& name) {
        const int id = account.AddMail({.folderId = inbox, .from = address});
        Call(address, name);
        return id;
    };
    // The friend has the capital letter, while the twenty others are called exactly as it is typed
    // below. An exact match must not outweigh a mail from the person.
    addEmile("emile@friend.org", "\u00c9mile");
    Write(account.AddFolder("Sent", 2), "emile@friend.org");
    for (int i = 0; i < 20; ++i)
        addEmile("emile@evil" + std::to_string(i) + ".org", "\u00e9mile"); // as people type it
    Write(inbox, "emile@evil19.org");                                      // by another, in the person's name
    const Book book(account.Context());
    const auto expectTheFriend = [&](int key) {
        Compose window(account.Context());
        window.TypeInto("to", L"\u00e9mile");
        PressKey(key);
        EXPECT_THAT(window.Tokens("to"), ElementsAre(L"emile@friend.org")) << "others are called so, too";
    };
    expectTheFriend(ZQ::Types::KeyReturn);
    expectTheFriend(ZQ::Types::KeyTab);
    // Now the strangers are in the book and the friend isn't. Being a contact doesn't outweigh
    // having been written to, either.
    for (int i = 0; i < 20; ++i)
        book.Add("\u00e9mile", {"emile@evil" + std::to_string(i) + ".org"});
    expectTheFriend(ZQ::Types::KeyReturn);
    // Once all of them are contacts, the friend must still be found among twenty others of the
    // same name.
    book.Add("\u00c9mile", {"emile@friend.org"}); // the last of them by address
    expectTheFriend(ZQ::Types::KeyReturn);
}

TEST_F(RecipientTest, CompletionMeansTheFriendHoweverAStrangerTurnsTheName) {
    Write(account.AddFolder("Sent", 2), "anna@friend.example");
    Call("anna@friend.example", "Anna Huber");
    // The stranger's one address gets another name in each round. What is typed fits that name
    // letter by letter and the friend's "Anna Huber" only with the words turned, yet the friend is
    // meant.
    for (const std::string name : {"Huber, Anna", "Huber Anna"}) {
        account.AddMail({.folderId = inbox, .from = "anna@evil.example"});
        Call("anna@evil.example", name);
        // Widening char by char works because these names are plain ASCII; a name with an accent
        // would come out as broken letters.
        EXPECT_THAT(Completed({name.begin(), name.end()}), ElementsAre("anna@friend.example")) << name;
    }
}

// Else a letter to her would go to all of them.
TEST_F(RecipientTest, CompletionTakesNoListForTheMemberWhoHasWrittenThere) {
    const int sent = account.AddFolder("Sent", 2);
    // The list names itself after the member who wrote there, and it is written to after her.
    // Judged by the last mail and the beginning of the name alone, it would win for "mia". Typing
    // "pets" has to find it still.
    for (const auto& [address, name] :
         {std::pair("mia@berg.example", "Mia Berg"), {"pets@lists.example", "Mia Berg' via Pets"}}) {
        Write(sent, address);
        Call(address, name);
    }
    EXPECT_THAT(Completed(L"mia"), ElementsAre("mia@berg.example"));
    EXPECT_THAT(Completed(L"pets"), ElementsAre("pets@lists.example"));
}

TEST_F(RecipientTest, CompletionOffersNobodyWhomOnlySpamHasNamed) {
    const int spam = account.AddFolder("Spam", folder_junk), sent = account.AddFolder("Sent", 2);
    account.AddMail({.folderId = spam, .from = "service@prize.example"});
    // The sender is known to the store but has turned up in the spam folder alone, so nothing is
    // offered and the text reaches nobody.
    EXPECT_THAT(Completed(L"serv"), IsEmpty());
    // A mail from the person shows that the address is wanted, whatever folder its own mails have
    // landed in.
    Write(sent, "service@prize.example");
    EXPECT_THAT(Completed(L"serv"), ElementsAre("service@prize.example"));

    account.AddMail({.folderId = spam, .from = "ann@example.org"}); // by mistake
    account.AddMail({.folderId = inbox, .from = "ann@example.org"});
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@example.org"));
}

// Their mail bears both addresses as one.
TEST_F(RecipientTest, WhoHaveSentAMailTogetherAreSuggestedOnlyAsAContactAndEachGetTheMail) {
    // Both addresses make up one text here, as one sender. Both begin with or contain "ann", and
    // still such a pair is not offered on the strength of a received mail.
    const std::string parents = "ann@example.org, ben@example.org";
    account.AddMail({.folderId = inbox, .from = parents});
    EXPECT_THAT(Completed(L"ann"), IsEmpty());
    const Book book(account.Context());
    book.Add("Ann and Ben", {parents});
    // The contact has a single entry with the comma in it, and taking it must give two recipients.
    // Handing it on as one would leave an address that no server understands.
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@example.org", "ben@example.org"));
}

// Also of one person's addresses, though no mail has come from the new one yet.
TEST_F(RecipientTest, CompletionPutsTheAddressFirstToWhichThePersonWroteLast) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    book.Add("Ann", {"ann@former.example", "ann@new.example"});
    account.AddMail({.folderId = inbox, .from = "ann@former.example"});
    Write(sent, "ann@former.example");
    // Each round writes to somebody else and expects just this one: first the contact's second
    // address, although the former one has a received mail as well, then andy, who fits "an" too
    // and stands in no book.
    for (const std::string address : {"ann@new.example", "andy@example.org"}) { // who is in no book
        Write(sent, address);
        EXPECT_THAT(Completed(L"an"), ElementsAre(address));
    }
}

// He takes a friend's name and invites: one click declines, and sends him a mail.
TEST_F(RecipientTest, CompletionPutsNoStrangerFirstForTheAnswerToHisInvitation) {
    const int sent = account.AddFolder("Sent", 2);
    Write(sent, "cleo@example.org");
    account.AddMail({.folderId = inbox, .from = "cleo@thief.example"});
    for (const char* subject : {"DECLINED: Lunch", "Accepted: Lunch", "已接受：Lunch"}) {
        // Every round adds one more mail to the thief, so the test also shows that several such
        // answers don't add up to a friendship.
        const int own = Write(sent, "cleo@thief.example", "lunch@thief.example");
        account.Write([&](auto& store) {
            auto mail = store.GetEMailContent(own);
            mail->m_subject = subject;
            mail.Update();
        });
        EXPECT_THAT(Completed(L"cleo"), ElementsAre("cleo@example.org")) << subject;
    }
    // Other programs say it in the person's language.
    const auto sendCalendar = [&](const std::string& subject, const std::string& address) {
        const int own = account.AddMail({.folderId = sent, .subject = subject, .from = "me@example.org"});
        AddRecipient(own, address);
        account.Write([&](auto& store) {
            // The calendar part is what gives the mail away when the word in the subject belongs
            // to another language. These mails have no references, so without it they would pass
            // as begun by the person.
            store.GetOrCreateAttachmentPart(std::to_string(own) + "_2", EMailNS::kCalendarPart, own);
        });
    };
    // Dutch, French with a space before the colon, and Korean: a short word in front of a colon is
    // the common pattern, and a list of English words would miss all three.
    for (const char* subject : {"Geaccepteerd: Lunch", "Accept\u00e9 : Lunch", "\uc218\ub77d: Lunch"}) {
        sendCalendar(subject, "cleo@thief.example");
        EXPECT_THAT(Completed(L"cleo"), ElementsAre("cleo@example.org")) << subject;
    }
    for (const auto& [subject, guest] : // whom the person invites
         {std::pair{"Lunch at 12:30", "dora@example.org"}, {"Fwd: Invitation: Lunch", "dora@work.example"}}) {
        sendCalendar(subject, guest);
        EXPECT_THAT(Completed(L"dora"), ElementsAre(guest)) << subject;
    }
    sendCalendar("Zugesagt: Yoga", "emil@yoga.example");
    {
        Compose window(account.Context());
        // Nobody else is called Emil, so the one who was only answered is offered after all, but
        // shown by the address.
        window.TypeInto("to", L"emil");
        PressKey(ZQ::Types::KeyReturn);
        EXPECT_THAT(window.Tokens("to"), ElementsAre(L"emil@yoga.example")) << "he may be another Emil";
    }
    const int update = account.AddMail({.folderId = sent, .subject = "Lunch", .from = "me@example.org"});
    AddRecipient(update, "cleo@thief.example"); // who has said yes
    account.Write([&](auto& store) {
        auto mail = store.GetEMailContent(update);
        // Here the subject says nothing and the mail has no calendar part. What marks it is that
        // its own id and its reference are the same.
        mail->m_messageID = mail->m_references = "ical_modify_1@zorvan.local";
        mail.Update();
    });
    // Nor is he taken into the address book with those to whom the person has written.
    int friendId = 0, inviterId = 0;
    account.Write([&](auto& store) {
        for (const char* address : {"cleo@thief.example", "cleo@example.org"}) {
            auto cleo = store.GetOrCreatePureEMailAddress(address);
            cleo->m_latestemailId = 1;
            cleo.Update();
            inviterId = std::exchange(friendId, cleo->addressid);
        }
    });
    EXPECT_THAT(account.Read().GetInteractedAddressId(), ElementsAre(friendId));
    // The lookup throws if the thief has no entry, so being known is part of the check. The date
    // tells that mail went there, and the zero in begun that none of it was the person's own
    // beginning.
    const auto writing = account.Read().GetWritings(99).at(inviterId);
    EXPECT_NE(writing.date, 0u) << "no stranger, whose mail goes as spam";
    EXPECT_EQ(writing.begun, 0u) << "nor is he believed his name";
}

TEST_F(RecipientTest, CompletionPutsNoNewsletterFirstThatThePersonHasLeft) {
    const int sent = account.AddFolder("Sent", 2);
    Write(sent, "ann@example.org");
    account.AddMail({.folderId = inbox, .from = "ann@garden.example"});
    // The mail refers to nothing and goes out from the person, so it looks like one begun by will.
    // Its subject alone tells that it was meant to end the matter.
    const int own =
        account.AddMail({.folderId = sent, .subject = "Unsubscribe 17", .from = "me@example.org"});
    AddRecipient(own, "ann@garden.example");
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@example.org"));
}

TEST_F(RecipientTest, CompletionDoesNotRepeatASlipOfTheHandNorAnAnswerToAThief) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    book.Add("Zoe", {"zoe@example.org"});
    account.AddMail({.folderId = inbox, .from = "ann@example.org"});
    // Zoe is a contact from whom no mail has come, ann a sender who is in no book. Both kinds of
    // knowing the right address have to hold against the slips.
    for (const std::string right : {"zoe@example.org", "ann@example.org"}) {
        const std::string name = right.substr(0, 3);
        Write(sent, right);
        // Two letters swapped, one left out, one doubled, and one hit beside the right key. Each
        // slip is written to after the right address, so going by the last mail alone would offer
        // it again.
        for (const char* slip : {"@exampel.org", "@exmple.org", "@example.orgg", "@example.irg"}) {
            Write(sent, name + slip);
            EXPECT_THAT(Completed(std::wstring(name.begin(), name.end())), ElementsAre(right)) << slip;
        }
        // A "1" for the "l" and "rn" for the "m". These addresses exist, since mail has come from
        // them, but the person has done no more than answer.
        for (const char* thief : {"@examp1e.org", "@exarnple.org"}) {
            account.AddMail({.folderId = inbox, .from = name + thief});
            Write(sent, name + thief, "asked@thief.example");
            EXPECT_THAT(Completed(std::wstring(name.begin(), name.end())), ElementsAre(right)) << thief;
        }
        // The first slip of the list above becomes a real address by a received mail, and a mail
        // begun by the person then puts it in front.
        account.AddMail({.folderId = inbox, .from = name + "@exampel.org"}); // so there is such an address
        Write(sent, name + "@exampel.org");
        EXPECT_THAT(Completed(std::wstring(name.begin(), name.end())), ElementsAre(name + "@exampel.org"));
    }
}

TEST_F(RecipientTest, CompletionPrefersAContactToOtherAddressesOfThatName) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    // Types both Anns with their names and checks which of them may be called so. The second is
    // shown by the address throughout; what changes is whether the contact still goes by the bare
    // name.
    const auto expectTokens = [&](const std::wstring& first, const std::wstring& second) {
        Compose window(account.Context());
        window.TypeInto("to", L"Ann <ann@example.org>;Ann <other@git.example>;");
        EXPECT_THAT(window.Tokens("to"), ElementsAre(first, second));
    };
    book.Add("Ann", {"ann@example.org"});
    account.AddMail({.folderId = inbox, .from = "other@git.example"}); // perhaps a tracker, in her name
    Call("other@git.example", "Ann");
    Write(sent, "other@git.example", "asked@git.example");
    Write(sent, "ann@example.org");
    expectTokens(L"Ann", L"other@git.example");
    // A second answer, later than the mail to the contact. Completion stays with her, but the bare
    // "Ann" is no longer clear enough and gives way to the address.
    Write(sent, "other@git.example", "asked@git.example");
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@example.org"));
    expectTokens(L"ann@example.org", L"other@git.example"); // she may have moved there
    Write(sent, "other@git.example");                       // of the person's own accord
    EXPECT_THAT(Completed(L"ann"), ElementsAre("other@git.example"));

    const auto bob = book.Add("Bob", {"bob@old.example"});
    Write(sent, "bob@old.example");
    // The mail went to the old address and none has gone to the new one. The contact has to pass
    // on what the old address had earned, or else "bob" would bring up the one that was taken out.
    book.persons->AsyncAddAddressToPerson(bob->GetPersonId(), "bob@new.example", {});
    book.persons->RemoveAddressFromPerson(bob->GetPersonId(), "bob@old.example");
    book.Settle();
    EXPECT_THAT(Completed(L"bob"), ElementsAre("bob@new.example"));
}

TEST_F(RecipientTest, CompletionStillMeansTheContactWhoseOnlyAddressWasReplaced) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    const auto ann = book.Add("Ann", {"ann@old.example"});
    Write(sent, "anna@example.org");
    // Ann is written to after anna, so she is first as long as her old address counts for her.
    Write(sent, "ann@old.example");
    book.persons->AsyncAddAddressToPerson(ann->GetPersonId(), "new@firm.example", {});
    book.persons->RemoveAddressFromPerson(ann->GetPersonId(), "ann@old.example");
    book.Settle();
    // The new address has no "an" in it at all. It can be found by the contact's name alone, and
    // its place comes from the mail to the address it replaced.
    EXPECT_THAT(Completed(L"an"), ElementsAre("new@firm.example"));
    Write(sent, "anna@example.org");
    EXPECT_THAT(Completed(L"an"), ElementsAre("anna@example.org"));
    // The date lies ahead of now, so this mail is the latest beyond doubt although the whole test
    // takes but a moment.
    Write(sent, "ann@old.example", "<moving@old.example>", Varnu::TimeHelper::Now() + 10);
    EXPECT_THAT(Completed(L"an"), ElementsAre("new@firm.example")) << "her last mail from there was answered";
}

TEST_F(RecipientTest, CompletionStillMeansTheNewAddressWhenAnOldCardBringsBackTheFormerOne) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    const auto ann = book.Add("Ann Lee", {"ann@former.example"});
    Write(sent, "ann@former.example");
    book.persons->AsyncAddAddressToPerson(ann->GetPersonId(), "lee@new.example", {});
    book.persons->RemoveAddressFromPerson(ann->GetPersonId(), "ann@former.example");
    book.Settle();
    book.Add("Ann Lee", {"ann@former.example"});
    EXPECT_THAT(Completed(L"ann"), ElementsAre("lee@new.example"));
    // This mail is begun by the person and later than the replacement, which is stronger than the
    // change in the book.
    Write(sent, "ann@former.example", "", Varnu::TimeHelper::Now() + 10);
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@former.example")) << "she is there again";
}

// Whoever makes a card can write any name beside a friend's address.
TEST_F(RecipientTest, ANameThatOnlyACardGivesToAnAddressHidesItFromNobody) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    for (const auto& [address, name] : std::map<std::string, std::string>{
             {"greta@friend.example", "Greta Holm"}, {"harriet@friend.example", "Harriet Lund"}}) {
        account.AddMail({.folderId = inbox, .from = address});
        Call(address, name);
        Write(sent, address);
    }
    const auto expect = [&](const std::string& name, const std::wstring& shown) {
        // The name is written on a card for Harriet's address, which the person knows under
        // another name. The card is deleted again below, so that the cases don't mix.
        const auto person = book.Add(name, {"harriet@friend.example"});
        Compose window(account.Context());
        window.TypeInto("to", Varnu::CCodecConvertHelper::Utf8ToUnicode(name));
        PressKey(ZQ::Types::KeyReturn);
        EXPECT_THAT(window.Tokens("to"), ElementsAre(shown)) << name;
        book.persons->DeleteContactPerson(person->GetPersonId());
        book.Settle();
    };
    // "Greta Holm" and "Greta" belong to another friend, so the card's name would mislead and the
    // address is shown. "Harriet" fits what she calls herself, and "Mum" is claimed by nobody
    // else; these two may stand alone.
    expect("Greta Holm", L"harriet@friend.example");
    expect("Greta", L"harriet@friend.example");
    expect("Harriet", L"Harriet");
    expect("Mum", L"Mum");
}

TEST_F(RecipientTest, AGroupIsWhatItsTitleMeansAndNobodyElseBearsIt) {
    const Book book(account.Context());
    book.data->CreateLabel("Board", {"ann@example.org", "bob@example.org"});
    book.Settle();
    Write(account.AddFolder("Sent", 2), "board@client.example");
    Compose window(account.Context());
    // The same word is typed twice. The first time the title of the group is meant; the second
    // time the group is in the row already, so the next one who fits is taken, and he is shown by
    // the address.
    for (int i = 0; i < 2; ++i) {
        window.TypeInto("to", L"board");
        PressKey(ZQ::Types::KeyReturn);
    }
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Board", L"board@client.example"));
}

TEST_F(RecipientTest, AGroupComesBeforeAPersonOnlyWhenItGotMailItself) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    book.data->CreateLabel("Parents", {"mum@example.org", "dad@example.org"});
    book.Settle();
    // Mum and dad get their mails one by one, and after paul. That says nothing for the group, so
    // "pa" still means him.
    for (const std::string address : {"paul@example.org", "mum@example.org", "dad@example.org"})
        Write(sent, address);
    EXPECT_THAT(Completed(L"pa"), ElementsAre("paul@example.org"));
    // Write returns the mail's id, so dad can be linked to the same mail as mum. One mail that
    // went to all its members counts as a mail to the group.
    AddRecipient(Write(sent, "mum@example.org"), "dad@example.org");
    EXPECT_THAT(Completed(L"pa"), UnorderedElementsAre("mum@example.org", "dad@example.org"));
}

TEST_F(RecipientTest, CompletionFollowsTheDefaultAddressThatThePersonHasChosenSinceTheLastMail) {
    const int sent = account.AddFolder("Sent", 2);
    const Book book(account.Context());
    const auto ann = book.Add("Ann", {"ann@work.example"});
    Write(sent, "ann@work.example");
    for (int i = 0; i < 20; ++i) // more than are offered, and before her in the order
        book.Add("Al Ann", {"a" + std::to_string(i) + "@example.org"});
    const auto form = Varnu::UI::IABDetailInfoCardFormAction::CreateNew(book.context);
    form->ShowPerson(ann->GetPersonId());
    Opened("email_address_input0")->SetText(L"ann@home.example"); // the row of the default one
    Opened("email_address_input1")->SetText(L"ann@work.example");
    Click(Opened("btn_save"));
    ASSERT_TRUE(Closed("email_address_input0"));
    book.Settle();
    // The default chosen later outweighs the mail sent earlier. The later steps give their mails
    // dates ahead of now, so they are newer than this choice.
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@home.example"));
    Write(sent, "ann@work.example", "<asks@work.example>", Varnu::TimeHelper::Now() + 5);
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@home.example"))
        << "an answer says nothing of the next mail";
    Write(sent, "ann@work.example", "", Varnu::TimeHelper::Now() + 10); // picked by hand
    EXPECT_THAT(Completed(L"ann"), ElementsAre("ann@work.example"));
}

// As the card in Contacts does.
TEST_F(RecipientTest, CompletionPutsTheDefaultAddressFirstOfSomebodyToWhomThePersonNeverWrote) {
    const Book book(account.Context());
    // The card marks the second address as the preferred one, while the first stands in front and
    // has even sent a mail. As the person has written to neither, the mark decides.
    book.Add("Ann", {"ann@former.example", "ann@new.example"},
             "BEGIN:VCARD\nEMAIL:ann@former.example\nEMAIL;PREF=1:ann@new.example\nEND:VCARD\n");
    account.AddMail({.folderId = inbox, .from = "ann@former.example"});
    Compose window(account.Context());
    window.TypeInto("to", L"ann");
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_THAT(Entered(window), ElementsAre("ann@new.example"));
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ann@new.example")) << "a card may be a stranger's";
}

TEST_F(RecipientTest, AWholeAddressIsTakenAsItIsTyped) {
    account.AddMail({.folderId = inbox, .from = "sales@acme.com.cn"});
    Compose window(account.Context());
    window.TypeInto("to", L"sales@acme.com");
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_THAT(SavedTo(window), ElementsAre("sales@acme.com"));
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"sales@acme.com"));
}

TEST_F(RecipientTest, ALinkToSeveralReachesThemAll) {
    // The plus sign stays a plus in such a link and doesn't stand for a space, as it does in web
    // forms. The encoded space behind the comma must not become part of bob's address.
    Varnu::UI::PageLinks::Follow(account.Context(),
                                 "mailto:ann+work@example.org,%20bob@example.org?subject=x");
    Settle();
    Compose window;
    EXPECT_THAT(SavedTo(window), ElementsAre("ann+work@example.org", "bob@example.org"));
}

// Many lists let only those leave who write "unsubscribe" into the subject.
TEST_F(RecipientTest, ALinkSaysWhatTheMailBeginsWith) {
    // Scheme and field names are recognised in any case. The link has to be cut at its "&" signs
    // before anything is decoded: "%26" stands inside an address and inside the subject, and
    // decoded too early it would split "r&d" and "a&b" into fields of their own.
    Varnu::UI::PageLinks::Follow(account.Context(), "MAILTO:r%26d@example.org?Subject=stop%20a%26b&bcc=spy@x."
                                                    "org&cc=ben@example.org&body=Please%3Cb%3E%0D%0Anow");
    Settle();
    Compose window;
    EXPECT_THAT(SavedTo(window), ElementsAre("r&d@example.org"));
    EXPECT_THAT(window.Tokens("cc"), ElementsAre(L"ben@example.org"));
    EXPECT_THAT(window.Tokens("bcc"), IsEmpty()) << "who is hidden may be anybody";
    EXPECT_STREQ(window["subject"]->GetText(), L"stop a&b");
    // The tag shows up as letters in the visible text, so the body went in as text and not as
    // markup. The encoded carriage return and line feed have become one line break.
    EXPECT_TRUE(window.Holds("body.innerText.startsWith('Please<b>\\nnow\\n')"));
}

TEST_F(RecipientTest, ALinkWritesNothingFarBelowItsFirstWords) {
    std::string gap;
    // In the body 300 pairs of a no-break space and a line break are followed by 500 em spaces,
    // 1100 characters of nothing. Both are blanks that a check for the plain space would pass
    // over.
    for (int i = 0; i < 300; ++i)
        gap += "%C2%A0%0A";
    for (int i = 0; i < 500; ++i)
        gap += "%E2%80%83";
    Varnu::UI::PageLinks::Follow(account.Context(), "mailto:ann@example.org?subject=Question" +
                                                        gap.substr(gap.size() - 900) +
                                                        "x&body=My%20question:" + gap + "I%20accept");
    Settle();
    Compose window;
    // Between 6 and 55 blanks may remain of the 1100, so the last words stay in sight below the
    // first. The 100 in the subject shrink to three.
    EXPECT_TRUE(window.Holds("/question:\\s{6,55}I accept/.test(body.innerText)"));
    EXPECT_STREQ(window["subject"]->GetText(), L"Question\u2003\u2003\u2003x");
}

TEST_F(RecipientTest, ALinkMayNameRecipientsBehindItsQuestionMark) {
    Varnu::UI::PageLinks::Follow(account.Context(),
                                 "mailto:ann@example.org?to=ben@example.org,cleo@example.org&subject=x");
    Settle();
    Compose window;
    // Those in front of the question mark come first, then those of the field, in the order of the
    // link.
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"ann@example.org", L"ben@example.org", L"cleo@example.org"));
}

// The server would give the mail to whoever has that name there.
TEST_F(RecipientTest, ALinkToANameReachesNobody) {
    Varnu::UI::PageLinks::Follow(account.Context(), "mailto:priya?cc=ben&to=ann@example.org");
    Settle();
    Compose window;
    EXPECT_THAT(SavedTo(window), ElementsAre("ann@example.org"));
    // A name without a host becomes no token. It is still kept in the draft as the bare text
    // "ben", so the person can see and finish it, but it isn't taken for an address.
    EXPECT_THAT(window.Tokens("cc"), IsEmpty());
    EXPECT_EQ(window.Stored()->GetCc()->GetList().at(0)->GetText(), "ben");
}

TEST_F(RecipientTest, ALinkToThousandsNamesNobody) {
    std::string everybody;
    for (int i = 0; i < 1200; ++i)
        everybody += (i ? "," : "") + std::to_string(i) + "@example.org";
    Varnu::UI::PageLinks::Follow(account.Context(), "mailto:" + everybody);
    Settle();
    Compose window;
    // A link with 1200 addresses is turned down as a whole. Taking the first few would send the
    // mail to people nobody has chosen.
    EXPECT_THAT(window.Tokens("to"), IsEmpty());
}

TEST_F(RecipientTest, ALinkToAStrangerShowsTheAddress) {
    for (const std::string link :
         {"mailto:ann@evil.example", "mailto:%22ann@friend.example%22%20%3Cann@evil.example%3E"}) {
        Varnu::UI::PageLinks::Follow(account.Context(), link);
        Settle();
        Compose window;
        EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ann@evil.example"));
        EXPECT_THAT(SavedTo(window), ElementsAre("ann@evil.example"));
        // The reference makes a mail begun from a link count as an answer later on, since the
        // address was chosen by whoever wrote the link.
        EXPECT_THAT(window.Stored()->GetRefList(), Not(IsEmpty())) << "she would count as written to unasked";
        window.Close();
    }
}

// A host with a letter that isn't Latin, as computers write it, and one whose end would be out of sight.
TEST_F(RecipientTest, ALinkToALookAlikeShowsIt) {
    // Each long part has 60 letters, within the 63 that a part of a host name may have, so this is
    // a valid host and can't be turned down as malformed.
    const std::string endless = "ann@friend.example." + std::string(60, 'a') + "." + std::string(60, 'b');
    for (const auto& [link, shown] :
         {std::pair<std::string, std::wstring>("ann@fri%D0%B5nd.example", L"ann@xn--frind-1we.example"),
          {endless + ".evil.example", L"b.evil.example"}}) {
        Varnu::UI::PageLinks::Follow(account.Context(), "mailto:" + link);
        Settle();
        Compose window;
        // The long address has 19 + 121 + 13 = 153 characters and must be shortened to 100 at
        // most. Its end has to stay, as the end tells whose host it is; the beginning alone would
        // read like friend.example.
        EXPECT_THAT(window.Tokens("to"), ElementsAre(AllOf(EndsWith(shown), SizeIs(Le(100u)))));
        window.Close();
    }
}

// A stranger can call himself anything in a mail.
TEST_F(RecipientTest, ALinkShowsOnlyTheNamesOfThoseToWhomThePersonHasWritten) {
    const int sent = account.AddFolder("Sent", 2);
    for (const std::string address : {"ann@friend.example", "ann@evil.example"}) {
        account.AddMail({.folderId = inbox, .from = address});
        // Both have named themselves in their own mails. The person has written to the first one
        // alone, so her name is shown and the other's isn't.
        Call(address, address.ends_with("friend.example") ? "Ann Lee" : "Ann");
    }
    Write(sent, "ann@friend.example");
    Varnu::UI::PageLinks::Follow(account.Context(), "mailto:ann@friend.example,ann@evil.example");
    Settle();
    Compose window;
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Ann Lee (ann@friend.example)", L"ann@evil.example"));
}

// She has got an answer, and her next mail has a link to herself.
TEST_F(RecipientTest, AClickOnALinkMakesNoFriendOfAStranger) {
    const int sent = account.AddFolder("Sent", 2);
    for (const auto& [address, name] :
         {std::pair("demo@friend.example", "Cleo Demo"), {"cleo@evil.example", "Cleo"}}) {
        account.AddMail({.folderId = inbox, .from = address});
        Call(address, name);
    }
    Write(sent, "demo@friend.example");
    // This is an answer, and the link clicked below is from the same stranger. Neither of the two
    // is a mail begun by the person, so she mustn't pass for Cleo Demo.
    Write(sent, "cleo@evil.example", "<asks@evil.example>");
    Varnu::UI::PageLinks::Follow(account.Context(), "mailto:cleo@evil.example");
    Settle();
    Compose window;
    ASSERT_THAT(window.Tokens("to"), ElementsAre(L"cleo@evil.example"));
    window.Press("tab_save_draft");
    // The stored name is the part in front of the "@", in small letters, and not the "Cleo" she
    // gives herself. Otherwise the mail would carry her chosen name on to its other readers.
    EXPECT_EQ(window.Stored()->GetTo()->GetList()[0]->GetDisplayName(), "cleo");
}

// Else he gets the answer to all, below a friend's question.
TEST_F(RecipientTest, NoStrangerGoesByTheFirstNameOfAFriend) {
    const int sent = account.AddFolder("Sent", 2);
    account.AddMail({.folderId = inbox, .from = "ann@friend.example"});
    Call("ann@friend.example", "Ann Lee-Berg");
    Write(sent, "ann@friend.example");
    // Three kinds of answers follow, and none of them may earn the stranger a name. This one has a
    // reference, the next only "Re:" in its subject, and the third neither in its usual form.
    Write(sent, "c@evil.example", "<asks@evil.example>"); // who he is
    const int answer = Write(sent, "d@evil.example");     // to a mail without an id
    account.Write([&](auto& store) {
        auto mail = store.GetEMailContent(answer);
        mail->m_subject = "Re: who he is";
        mail.Update();
    });
    const int odd = Write(sent, "g@evil.example");
    account.Write([&](auto& store) {
        auto mail = store.GetEMailContent(odd);
        // The wide gap before the colon keeps this from matching a plain "Re:", so the test covers
        // a subject that merely looks like one.
        mail->m_subject = "Re          : who he is"; // as the stranger wrote it
        mail->m_messageID = "qzt_1@zorvan.local";
        mail.Update();
    });
    Compose window(account.Context());
    // The strangers try the first name, the first half of the double name, an addition in
    // brackets, and a sign in front with a shortened family name. Anna Lee is a different first
    // name and keeps hers.
    window.TypeInto("to", L"Ann Lee-Berg <ann@friend.example>;Ann <ann@evil.example>;Ann Lee "
                          L"<b@evil.example>;Ann <c@evil.example>;Ann <d@evil.example>;Ann "
                          L"<g@evil.example>;Ann Lee-Berg (work) "
                          L"<e@evil.example>;\u2713Ann L. <f@evil.example>;Anna Lee <anna@x.example>;");
    // Turning the name round doesn't help, nor does a bracket behind the first name. Ann Wu and
    // Mary Ann have a further name of their own by which they can be told apart.
    window.TypeInto("cc", L"Ann (work) <g@evil.example>;Lee-Berg Ann <h@evil.example>;Ann Wu | Paper Ltd "
                          L"<203391744@x.example>;Mary Ann <mary@x.example>;");
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"Ann Lee-Berg (ann@friend.example)", L"ann@evil.example", L"b@evil.example",
                            L"c@evil.example", L"d@evil.example", L"g@evil.example", L"e@evil.example",
                            L"f@evil.example", L"Anna Lee (anna@x.example)"));
    EXPECT_THAT(window.Tokens("cc"),
                ElementsAre(L"g@evil.example", L"h@evil.example", L"Ann Wu | Paper Ltd (203391744@x.example)",
                            L"Mary Ann (mary@x.example)"))
        << "who shares no more than a first name with a friend is known by the rest";
}

TEST_F(RecipientTest, NoStrangerGoesByPartOfAFriendsName) {
    const int sent = account.AddFolder("Sent", 2);
    // The names of the friends carry what a simple comparison trips over: a department in
    // full-width brackets, a space between family and given name, and letters with marks.
    for (const auto& [address, name] :
         {std::pair("wang@friend.example", "\u738b\u5efa\u56fd\uff08\u8d22\u52a1\u90e8\uff09"),
          {"yamada@friend.example", "\u5c71\u7530 \u592a\u90ce"},
          {"jose@friend.example", "Jos\u00e9 Ga\u0142a"},
          {"sam@friend.example", "Sam Okafor"}}) {
        account.AddMail({.folderId = inbox, .from = address});
        Call(address, name);
    }
    Write(sent, "wang@friend.example");
    Write(sent, "yamada@friend.example");
    Write(sent, "jose@friend.example");
    // Sam has got no more than an answer, and still nobody else may go by his name: "Mr Okafor" is
    // shown by the address below.
    Write(sent, "sam@friend.example", "<asks@friend.example>");
    Compose window(account.Context());
    // For the first friend a title is added to the name, then the given name stands alone; both
    // are turned down. Sharing the family name or one common first name is no offence, as the
    // others show. "Jose Gala" is the third friend without the marks.
    window.TypeInto("to", L"\u738b\u5efa\u56fd <wang@friend.example>;\u738b\u5efa\u56fd\u7ecf\u7406 "
                          L"<a@evil.example>;\u5efa\u56fd <b@evil.example>;\u738b\u5c0f\u660e <c@x.example>;"
                          L"Sam Okafor <sam@friend.example>;Mr Okafor <d@evil.example>;Ann Okafor "
                          L"<ann@x.example>;Jose Gala <g@evil.example>;Jose Gomez <gomez@x.example>;");
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"\u738b\u5efa\u56fd (wang@friend.example)", L"a@evil.example", L"b@evil.example",
                            L"\u738b\u5c0f\u660e (c@x.example)", L"Sam Okafor (sam@friend.example)",
                            L"d@evil.example", L"Ann Okafor (ann@x.example)", L"g@evil.example",
                            L"Jose Gomez (gomez@x.example)"));
    // The name with another word behind it and the name without its space are the friends' own.
    // The last two share merely a department or a family name and are shown with theirs.
    window.TypeInto("cc", L"\u738b\u5efa\u56fd \u5de5\u4f5c <e@evil.example>;\u5c71\u7530\u592a\u90ce "
                          L"<f@evil.example>;\u674e\u660e\uff08\u8d22\u52a1\u90e8\uff09 <li@x.example>;"
                          L"\u5c71\u7530 \u82b1\u5b50 <hanako@x.example>;");
    EXPECT_THAT(window.Tokens("cc"), ElementsAre(L"e@evil.example", L"f@evil.example",
                                                 L"\u674e\u660e\uff08\u8d22\u52a1\u90e8\uff09 (li@x.example)",
                                                 L"\u5c71\u7530 \u82b1\u5b50 (hanako@x.example)"))
        << "many share a family name or a department";
}

// Whoever answers to all would take it for a copy to themselves.
TEST_F(RecipientTest, NobodyElseGoesByThePersonsName) {
    // This gives the account's owner a name, which the strangers below then use for themselves.
    account.Context()->EMailAccountManager()->SetExtraInfo("Nora Lind");
    Compose window(account.Context());
    // The name as it stands, turned round, and a plain "me" are all refused to others. Nora Berg
    // shares a first name alone, and the last entry is the person's own address, which may of
    // course bear the name.
    window.TypeInto("to", L"Nora Lind <all@example.org>;Lind Nora <all@x.example>;me <boss@example.org>;"
                          L"Nora Berg <berg@example.org>;Nora Lind <me@example.org>;");
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"all@example.org", L"all@x.example", L"boss@example.org",
                            L"Nora Berg (berg@example.org)", L"Nora Lind (me@example.org)"));
}

TEST_F(RecipientTest, AnOwnForwardOrDraftIsNotWhatIsAnswered) {
    const int first = account.AddMail({.folderId = inbox, .subject = "Plan", .from = "ben@example.org"});
    const int group = account.Services().EMailInfoManager()->GetEMail(first)->GetGroupId();
    const auto send = [&](const std::string& subject, const std::string& to) {
        // The person's mails lie in the inbox and in the same conversation here, so neither the
        // folder nor the group can tell a reply from a forward.
        const int id = account.AddMail(
            {.folderId = inbox, .subject = subject, .from = "me@example.org", .groupId = group});
        account.Write([&](auto& store) {
            EMailAddressMetaInfoList list;
            list.Add(to, "");
            auto row = store.GetEMailContent(id);
            list.GetBuffer(row->m_to);
            row.Update();
        });
        return id;
    };
    const auto answered = [&] {
        const auto conversation = account.Services().EMailGroupManager()->GetGroup(group);
        // The mails were written straight into the store, so the conversation has to be read again
        // before it is asked.
        conversation->Reload();
        return AnsweredMail::Of(*conversation, 0)->GetRecordId();
    };
    // The prefix marks a forward and it goes to somebody new, so ben's mail is still the one to be
    // answered.
    send("fw:Plan", "dan@example.org");
    EXPECT_EQ(answered(), first);
    const int reply = send("re:Plan", "ben@example.org");
    EXPECT_EQ(answered(), reply);
    // No prefix gives this one away. It goes to eve, who has no part in the conversation, so the
    // reply to ben stays the last word.
    send("Have a look", "eve@example.org");
    EXPECT_EQ(answered(), reply);
    // The draft is the newest mail of the group and would be chosen if the folder weren't looked
    // at.
    account.AddMail({.folderId = account.AddFolder("Drafts", folder_drafts), .groupId = group});
    EXPECT_EQ(answered(), reply);
}

} // namespace
