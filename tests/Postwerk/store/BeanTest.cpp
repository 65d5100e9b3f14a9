/*
 * Checks the stored records of mail: the JSON form of addresses, the flags with their columns, and
 * the sums and links that join mails to conversations, folders and senders. The first tests work
 * on plain objects; those with the Beans fixture change a store inside Write and then look at it
 * through Read or directly with the sqlite3 program. Many expected ids follow from the order in
 * which rows are made, beginning with the fixture's folders.
 */
#include "StoreAlone.h"

#include "Postwerk/email/store/EMailAddressMetaInfo.h"

namespace {

std::vector<unsigned char> Bytes(std::string_view text) {
    return {text.begin(), text.end()};
}

TEST(AddressCodec, WritesTheStoredForm) {
    // Filled beforehand to show that GetBuffer replaces the contents and doesn't append to them.
    std::vector<unsigned char> out = Bytes("old");
    EMailAddressMetaInfoList list;
    list.GetBuffer(out);
    EXPECT_EQ(out, Bytes("[]"));
    list.Add("a@x.org", "\"Q\"\\\t\x01 \xE2\x80\xA8 \xFF");
    list.Add("b", "");
    list.GetBuffer(out);
    // Quotes, backslash and control characters are escaped, and so is U+2028, while the byte FF,
    // which is no valid UTF-8, passes unchanged. It stands in a literal of its own because a raw
    // string knows no escapes.
    EXPECT_EQ(out, Bytes(R"([{"address": "a@x.org", "title": "\"Q\"\\\t\u0001 \u2028 )"
                         "\xFF"
                         R"("}, {"address": "b", "title": ""}])"));
    EXPECT_EQ(EMailAddressMetaInfoList(out).GetList().at(0)->GetTitle(), list.GetList()[0]->GetTitle());
}

TEST(AddressCodec, ReadsWhatItCan) {
    // A single address without a title takes what precedes its last @, so a@b@c gives a@b; in a
    // list the title stays empty. A title that is no string counts as empty. The single reader
    // gets nothing from an array and the list reader nothing from an object, an element such as 5
    // becomes an empty entry, and text after the JSON spoils the whole.
    const struct {
        const char *stored, *single, *list; // "address/title;"
    } cases[] = {{R"({"address": "a@b@c"})", "a@b@c/a@b;", ""},
                 {R"({"address": "abc", "title": 5})", "abc/;", ""},
                 {R"({"address": "a@b", "title": "Ann"})", "a@b/Ann;", ""},
                 {R"([{"address": "a@b"}, 5])", "/;", "a@b/;/;"},
                 {R"({"address": "a@b"} x)", "/;", ""},
                 {"", "/;", ""}};
    const auto show = [](const EMailAddressMetaInfo& entry) {
        return entry.GetEMail() + "/" + entry.GetTitle() + ";";
    };
    for (const auto& [stored, single, list] : cases) {
        EXPECT_EQ(show(EMailAddressMetaInfo(Bytes(stored))), single) << stored;
        const EMailAddressMetaInfoList entries(Bytes(stored));
        std::string shown;
        for (const auto& entry : entries.GetList())
            shown += show(*entry);
        EXPECT_EQ(shown, list) << stored;
    }
}

TEST(MailBean, FlagsAndTheirColumnsAgree) {
    CEMailContentBean mail;
    const auto state = [&] { return std::tuple(mail.m_flags, mail.m_readed, mail.m_starred); };
    // 6 is 4 + 2: the star is bit 4, bit 1 for read is unset, and bit 2 belongs to neither column.
    mail.SetFlags(6);
    EXPECT_EQ(state(), std::tuple(6, 0, 1));
    // The setters tell whether anything changed, and here each value is already in place.
    EXPECT_FALSE(mail.SetReaded(false) || mail.SetStarred(true) || mail.UpdateEMailFlag(6));
    EXPECT_TRUE(mail.SetReaded(true) && mail.SetStarred(false));
    // Setting bit 1 and clearing bit 4 turns 6 into 3; bit 2 survives.
    EXPECT_EQ(state(), std::tuple(3, 1, 0));
}

class Beans : public StoreAlone {
protected:
    Beans() { AddFolders(account); }

    StoreAccount account;
};

TEST_F(Beans, AConversationSumsItsMailsUp) {
    const int newest = account.AddMail({.folderId = kInbox, .flags = kMailRead, .date = 300});
    const auto summary = [&] {
        const auto group = account.Read().QueryEMailGroupById(1);
        return std::tuple(group->m_num, group->m_latestEMailId, group->m_date, group->m_readed,
                          group->m_starred);
    };
    EXPECT_EQ(summary(), std::tuple(1, newest, 300, 1, 0));
    // Added later but dated earlier, these two must not replace the newest mail. A conversation
    // counts as read only if all its mails are, and as starred if one is, so the unread, starred
    // mail turns 1, 0 into 0, 1.
    account.AddMail({.folderId = kInbox, .flags = kMailStarred, .groupId = 1, .date = 100});
    account.AddMail({.folderId = kInbox, .flags = kMailRead, .groupId = 1, .date = 200});
    EXPECT_EQ(summary(), std::tuple(3, newest, 300, 0, 1));
}

TEST_F(Beans, RemovingALinkCorrectsTheSender) {
    const int older = account.AddMail({.folderId = kInbox, .date = 100});
    const int newer = account.AddMail({.folderId = kInbox, .date = 200});
    const auto remove = [&](int mailId, int folderId) {
        bool wasLast = false;
        account.Write([&](Store& store) {
            wasLast = store.GetEMailContent(mailId)->RemoveLink(
                store.GetEMailLinkByFolderAndEMailId(folderId, mailId));
        });
        const auto sender = account.Read().GetPureEMailAddress(1);
        return std::tuple(wasLast, sender->m_latestemailId, int(sender->m_latestemail),
                          sender->m_unseencount);
    };
    account.Write([&](Store& store) {
        store.CreateFolderLinkItem(newer, kOther, 7);
        store.CreateFolderLinkItem(newer, kTrash, 7);
    });
    // The result is true once the mail has lost its last link. The sender keeps pointing at the
    // newer mail while it lies in kOther; when just the trash link is left, the sender falls back
    // to the older mail and the unseen count drops from 2 to 1. Removing the trash link then
    // changes nothing more, and without any mail all three values are 0.
    EXPECT_EQ(remove(newer, kInbox), std::tuple(false, newer, 200, 2));
    EXPECT_EQ(remove(newer, kOther), std::tuple(false, older, 100, 1));
    EXPECT_EQ(remove(newer, kTrash), std::tuple(true, older, 100, 1));
    EXPECT_EQ(remove(older, kInbox), std::tuple(true, 0, 0, 0));
}

TEST_F(Beans, AMoveLeavesOneLocalLink) {
    const int id = account.AddMail({.folderId = kInbox});
    account.Write([&](Store& store) {
        store.CreateFolderLinkItem(id, kOther, 7);
        const auto mail = store.GetEMailContent(id);
        // A move to the folder where the link already is reports false and changes nothing.
        EXPECT_FALSE(mail->MoveLocalLink(mail->GetLinks()[0], kInbox));
        EXPECT_TRUE(mail->MoveLocalLink(mail->GetLinks()[0], kTrash));
        // The other link now goes to the trash too, where one already lies, and the two become
        // one.
        EXPECT_TRUE(mail->MoveLocalLink(mail->GetLinks()[0], kTrash));
        EXPECT_EQ(mail->GetLinks().size(), 1u);
    });
    EXPECT_EQ(
        Sqlite3(account.Folder() / "emails.db", "select folderId, emailUID from emailFolderLinkBean_t;"),
        "2|0");
}

TEST_F(Beans, ThoseThatKnowEachOtherAreFreed) {
    const int id = account.AddMail({.folderId = kInbox});
    boost::weak_ptr<CEMailContentBean> watched;
    account.Write([&](Store& store) {
        const auto mail = store.GetEMailContent(id)->GetGroup()->GetEMails().at(0);
        // Going from mail to conversation or link and back must give the very same object, not a
        // second copy that could differ.
        EXPECT_EQ(mail->GetGroup()->GetEMails().at(0).GetBean(), mail.GetBean());
        EXPECT_EQ(mail->GetLinks().at(0)->GetEMail().GetBean(), mail.GetBean());
        watched = mail.GetBean();
    });
    // Mail, conversation and links refer to each other; if they owned each other in a circle, the
    // object would outlive the write.
    EXPECT_TRUE(watched.expired());
}

TEST_F(Beans, AMailOutlivesItsConversationAndTakesItsRowsAlong) {
    const int id = account.AddMail({.folderId = kInbox});
    account.Write([&](Store& store) {
        store.GetOrCreateEMailRefId("<a@x>", 1);
        store.GetOrCreateAttachmentPart("1_2", kAttachmentPart, id);
        store.QueryEMailGroupById(1).Delete();
        auto mail = store.GetEMailContent(id);
        // The mail stays in the store without its conversation, and its body parts can still be
        // built and saved.
        EXPECT_FALSE(mail->GetGroup().IsValid());
        mail->CheckBodyStruct();
        EXPECT_TRUE(mail->m_textPart.IsValid() && mail->m_partList->size() == 1);
        mail.Update();
        mail.Delete();
    });
    std::string counts;
    // Each row left over prints one line, so empty output means that all five tables are empty.
    for (const char* table : {"RefId", "AttachmentPart", "TextPart", "AddressLink", "FolderLink"})
        counts += std::string("select 'left in ") + table + "' from email" + table + "Bean_t;";
    EXPECT_EQ(Sqlite3(account.Folder() / "emails.db", counts), "");
}

TEST_F(Beans, GetOrCreateKeepsTheFirstRow) {
    const int mail = account.AddMail({.folderId = kInbox});
    account.Write([&](Store& store) {
        // The second pass asks for other values where it can, and the first row must win: the
        // reference stays with group 1 though 2 is asked for, and the part keeps type 1. Ids of 2
        // show that adding the mail had already made row 1.
        for (const int second : {0, 1}) {
            EXPECT_EQ(store.GetOrCreateGroupByThreadId("thread")->groupid, 2);
            EXPECT_EQ(store.GetOrCreateEMailRefId("<a@x>", 1 + second)->groupid, 1);
            // 0xF0000000 lies above the largest signed 32-bit number, so a value that turned
            // negative on its way would not find its row again.
            EXPECT_EQ(store.GetOrCreateLinkItem(mail, kInbox, 0xF0000000)->recordId, 2);
            EXPECT_EQ(store.GetOrCreateAttachmentPart("1_2", 1 + second, mail)->beantype, 1);
            EXPECT_EQ(store.GetOrCreatePureEMailAddress("ANN@example.org")->addressid, 2);
            EXPECT_EQ(store.GetOrCreateAccount("me")->m_email, "me");
        }
        EXPECT_EQ(store.QueryEMailGroupById(2)->m_fromServer, 1);
        EXPECT_NEAR(store.GetPureEMailAddress(2)->m_createdate, std::time(nullptr), 300);
    });
}

TEST_F(Beans, UpdateFolderTakesOnlyTheStateOfItsSynchronisation) {
    CEMailFolderBean folder;
    folder.SetFolderName("other", "other");
    folder.SetMsgCount(5);
    // The inbox exists and takes the count but keeps its name. Id 99 does not, so a new row is
    // added, and it gets the next free id, 5 after the fixture's four folders, instead of 99.
    for (const int id : {kInbox, 99}) {
        folder.recordid = id;
        account.Write([&](Store& store) { store.UpdateFolder(folder); });
    }
    EXPECT_EQ(Sqlite3(account.Folder() / "emails.db",
                      "select recordid, m_folderName from emailFolderBean_t where m_nMsgCount=5;"),
              "1|folder of type 1\n5|other");
}

} // namespace
