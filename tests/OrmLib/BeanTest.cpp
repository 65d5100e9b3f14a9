#include "Beans.h"

#include <boost/enable_shared_from_this.hpp>

using namespace OrmTest;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST_F(DatabaseTest, StoresEveryTypeOfColumn) {
    const int folder = AddFolder("Inbox")->recordId;
    const MailBean mail{
        "k", folder, 4294967295u, 0xFFFFFFFFFFFFFFFFull, std::string("caf\xC3\xA9\0!", 7), {0, 255, 7}};
    database.CopyBean(mail);
    const auto loaded = database.QueryForId<MailBean>("k");
    ASSERT_TRUE(loaded.IsValid());
    EXPECT_EQ(loaded->folderId, folder);
    EXPECT_EQ(loaded->uid, mail.uid);
    EXPECT_EQ(loaded->priority, mail.priority);
    EXPECT_EQ(loaded->subject, mail.subject);
    EXPECT_EQ(loaded->content, mail.content);
    // Other programs see unsigned numbers from the upper half as negative ones.
    EXPECT_EQ(database.Get<int>("select uid+display_priority value from mailBean_t"), -2);
}

TEST_F(DatabaseTest, WritesRowsByTheirKey) {
    const FolderBean source{0, "Inbox"};
    auto folder = database.CopyBean(source);
    EXPECT_EQ(source.recordId, 0);
    EXPECT_EQ(folder->recordId, 1);
    auto other = AddFolder("Sent");
    EXPECT_EQ(other->recordId, 2);

    folder->name = "Archive";
    folder.Update();
    EXPECT_EQ(database.QueryForId<FolderBean>(1)->name, "Archive");
    EXPECT_EQ(database.QueryForId<FolderBean>(2)->name, "Sent");
    folder.Delete();
    EXPECT_FALSE(database.QueryForId<FolderBean>(1).IsValid());
    EXPECT_EQ(database.QueryForId<FolderBean>(1)->name, "");
    EXPECT_TRUE(other.QueryForId(2));
    folder.Update(); // changes nothing, and is no error
    EXPECT_EQ(database.Get<int>("select count(*) value from folderBean_t"), 1);
}

TEST_F(DatabaseTest, TheFileKeepsRowsTogether) {
    auto folder = AddFolder("Inbox");
    database.CopyBean(MailBean{"a", folder->recordId, 1});
    EXPECT_EQ(ErrorOf([this] {
                  database.CopyBean(MailBean{"b", 99, 2});
              }),
              "database error: FOREIGN KEY constraint failed");
    EXPECT_EQ(ErrorOf([&] {
                  database.CopyBean(MailBean{"a", folder->recordId, 3});
              }),
              "database error: UNIQUE constraint failed: mailBean_t.m_key");
    folder.Delete();
    EXPECT_EQ(database.Get<int>("select count(*) value from mailBean_t"), 0);
}

TEST_F(DatabaseTest, ARowOutlivesTheRowThatItRefersTo) {
    struct NoteBean {
        int noteId = 0, folderId = 0;
        static const char* GetClassName() { return "noteBean_t"; }
        void TableMetaInfo(IColumnVisitor& visitor) {
            visitor& OrmFieldT("noteid", noteId, kPrimaryKey | kAutoIncrement) &
                OrmFieldT("folderid", folderId, 0, "folderBean_t", "recordid",
                          kDeleteSetNull | kUpdateCascade);
        }
    };
    database.RegisterBeanClass<NoteBean>();
    database.CreateModel();
    auto folder = AddFolder("Inbox");
    database.CopyBean(NoteBean{0, folder->recordId});
    folder.Delete();
    auto note = database.QueryForId<NoteBean>(1);
    EXPECT_EQ(note->folderId, 0);
    note.Update();
    database.CopyBean(NoteBean());
    EXPECT_EQ(database.Get<int>("select count(*) value from noteBean_t where folderid is null"), 2);
    note->folderId = 99;
    EXPECT_EQ(ErrorOf([&] { note.Update(); }), "database error: FOREIGN KEY constraint failed");
}

TEST_F(DatabaseTest, TellsTheDatabaseObjectAndThenTheBean) {
    auto folder = AddFolder("Inbox");
    EXPECT_THAT(database.TakeEvents(), ElementsAre("folderBean_t created", "bean created 1"));
    folder.Update();
    EXPECT_THAT(database.TakeEvents(), ElementsAre("folderBean_t before updating", "bean before updating",
                                                   "folderBean_t updated", "bean updated"));
    database.QueryForId<FolderBean>(1);
    EXPECT_THAT(database.TakeEvents(), ElementsAre("folderBean_t loaded", "bean loaded Inbox"));
    database.CopyBean(MailBean{"a", 1, 1}).Update();
    database.QueryForId<MailBean>("a").Delete();
    EXPECT_THAT(database.TakeEvents(), IsEmpty());
    folder.Delete();
    EXPECT_THAT(database.TakeEvents(), ElementsAre("folderBean_t deleting", "bean deleting"));
}

struct ContextObject {
    virtual ~ContextObject() = default;
    int account = 0;
};

struct Header {
    std::string from;
    void TableMetaInfo(IColumnVisitor& visitor) { visitor& OrmFieldT("m_from", from); }
};

struct LetterBean : boost::enable_shared_from_this<LetterBean>, ContextObject, Header {
    int letterId = 0;
    boost::weak_ptr<LetterBean> handedOut;

    static const char* GetClassName() { return "letterBean_t"; }
    void TableMetaInfo(IColumnVisitor& visitor) {
        visitor& OrmFieldT("letterid", letterId, kPrimaryKey | kAutoIncrement);
        Header::TableMetaInfo(visitor);
    }
    void OnCreated() { handedOut = shared_from_this(); }
    void OnBeanLoaded() { handedOut = shared_from_this(); }
};

TEST_F(DatabaseTest, HooksGiveABeanItsAccountAndHandItOut) {
    class AccountDatabase : public CDatabase {
        void OnBeanLoad(const std::string&, void* bean) override {
            static_cast<ContextObject*>(bean)->account = 7;
        }
    } accountDatabase;
    accountDatabase.Open(path, false);
    accountDatabase.RegisterBeanClass<LetterBean>();
    accountDatabase.CreateModel();
    LetterBean letter;
    letter.from = "ann@example.com";
    const auto created = accountDatabase.CopyBean(letter);
    EXPECT_EQ(created->handedOut.lock(), created.GetBean());
    const auto loaded = accountDatabase.QueryForId<LetterBean>(1);
    EXPECT_EQ(loaded->handedOut.lock(), loaded.GetBean());
    EXPECT_EQ(loaded->from, "ann@example.com");
    EXPECT_EQ(loaded->account, 7);
}

TEST_F(DatabaseTest, ABeanClassBelongsToTheDatabasesThatRegisteredIt) {
    AddFolder("Inbox");
    CDatabase other;
    other.Open(path, false);
    const std::string unknown = "No Such Bean Class.";
    EXPECT_EQ(ErrorOf([&] { other.CopyBean(FolderBean()); }), unknown);
    EXPECT_EQ(ErrorOf([&] { other.QueryForId<FolderBean>(1); }), unknown);
    EXPECT_EQ(ErrorOf([&] { other.PrepareQuery<FolderBean>()->Set(""); }), unknown);
}

TEST_F(DatabaseTest, SeesColumnsThatWereAddedMeanwhile) {
    struct NewFolderBean {
        int recordId = 0;
        std::string note;
        static const char* GetClassName() { return FolderBean::GetClassName(); }
        void TableMetaInfo(IColumnVisitor& visitor) {
            visitor& OrmFieldT("recordid", recordId, kPrimaryKey | kAutoIncrement) &
                OrmFieldT("m_note", note);
        }
    };
    AddFolder("Inbox");
    database.RegisterBeanClass<NewFolderBean>();
    EXPECT_EQ(database.QueryForId<NewFolderBean>(1)->note, "");
    database.ExecuteSql("alter table folderBean_t add column m_note TEXT default 'new'");
    EXPECT_EQ(database.QueryForId<NewFolderBean>(1)->note, "new");
}

TEST_F(DatabaseTest, LoadsOnlyByASingleKey) {
    struct LinkBean {
        int from = 0, to = 0;
        static const char* GetClassName() { return "linkBean_t"; }
        void TableMetaInfo(IColumnVisitor& visitor) {
            visitor& OrmFieldT("a", from, kPrimaryKey) & OrmFieldT("b", to, kPrimaryKey);
        }
    };
    database.RegisterBeanClass<LinkBean>();
    EXPECT_EQ(ErrorOf([this] { database.QueryForId<LinkBean>(1); }), "Table Key not =1");
}

} // namespace
