/*
 * Checks how an account's folders are listed, how folder types map to folders, and how the system
 * folders are chosen from a server's list. The FolderTest cases work on a store and compare the
 * manager, the mapping and the rows after a change. The SystemFolders cases need no account: they
 * fill a list of EMailDllFolderInfo, run Build() on it and read the result from the same objects.
 * There boxType marks the folder chosen for a type, while kind tells what sort of mail a folder
 * holds and may be shared by several.
 */
#include "tests/Postwerk/model/ModelTest.h"

#include "DllUIWrapper/helper/format/XmlSerializer.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/folder/EMailSystemFolderBuilder.h"
#include "Postwerk/email/model/folder/EMailSystemFolderConfig.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {
namespace {

struct FolderTest : ModelTest {
    CEMailFolderManager& Folders() const { return *Services().EMailFolderManager(); }
    CEMailFolderMapping& Mapping() const { return *Services().EMailFolderMapping(); }
    static auto Ids(const email_folder_list_t& folders) { return Each(folders, &CEMailFolder::GetRecordId); }
};

TEST_F(FolderTest, ListsFollowTheStore) {
    // Two folders share the junk type on purpose. The manager's lookup by type gives the first of
    // them, the mapping the later one.
    const int junk = account.AddFolder("Junk", folder_junk), spam = account.AddFolder("Spam", folder_junk);
    const int work = account.AddFolder("Work"), parent = account.AddFolder("Parent");
    account.AddFolder("Hidden", folder_hidden);
    EXPECT_THAT(Ids(Folders().GetSystemFolderList()), ElementsAre(inbox, junk, spam));
    EXPECT_EQ(Folders().GetFolderByFolderType(folder_junk)->GetRecordId(), junk);
    // The second manager runs Init() over the same account, and the mapping is then asked through
    // the account's services.
    CEMailFolderManager::CreateOne(account.Context())->Init(); // as at a start
    EXPECT_EQ(Mapping().GetFolderId(folder_junk), spam);

    const auto folder = Folders().GetFolderByRecordId(parent);
    account.Write([&](Store& store) {
        auto row = store.GetFolder(parent);
        row->SetFolderName("Renamed", "Renamed");
        // A folder that can't be selected stays in GetList() but leaves GetNormalFolderList(), so
        // parent is expected in the first and not in the second.
        row->canSelected = 0;
        row.Update();
        store.GetFolder(junk).Delete();
    });
    // The object was fetched before the write, so it must be updated in place and not replaced by
    // a new one.
    EXPECT_EQ(folder->GetFolderName(), "Renamed");
    EXPECT_THAT(Ids(Folders().GetList()), ElementsAre(work, parent));
    EXPECT_THAT(Ids(Folders().GetNormalFolderList()), ElementsAre(work));
    EXPECT_EQ(Folders().GetFolderByRecordId(junk), nullptr);
}

TEST_F(FolderTest, MappingSeesChangesThatTheListenerHasNotToldYet) {
    const int sent = account.AddFolder("Sent"), trash = account.AddFolder("Trash", folder_trash);
    const auto folder = Folders().GetFolderByRecordId(sent);
    Mapping().SyncFromDb();
    // The rows are changed through a database handle of the test's own, past the store, so nobody
    // is told. Until the next SyncFromDb() the mapping goes on answering with the trash folder
    // that it knew.
    EMailNS::CEMailDatabase file(account.Context());
    file.OpenPrivateFile("emails.db");
    file.ExecuteSql("update emailFolderBean_t set m_folderType=2 where m_folderName='Sent';"
                    "delete from emailFolderBean_t where m_folderName='Trash'");
    EXPECT_EQ(Mapping().GetFolderType(trash), folder_trash);

    int told = 0;
    // The callback asks the mapping while the notice is being given. It gets the new sent folder
    // only if the mapping is brought up to date before it tells its listeners; told stays 0 if no
    // notice comes.
    const auto subscription = account.Context()->UINotifyManager()->onEMailSystemFolderChanged.Add(
        [&] { told = Mapping().GetSentFolderId(); });
    Mapping().SyncFromDb();
    EXPECT_EQ(told, sent);
    // The sync must also reach the manager, whose existing folder object takes on the new type. A
    // type whose folder is gone maps to 0.
    EXPECT_EQ(Folders().GetFolderByFolderType(folder_sent), folder);
    EXPECT_EQ(Mapping().GetFolderId(folder_trash), 0);
    EXPECT_TRUE(Mapping().IsInbox(inbox));
}

TEST_F(FolderTest, PagesThroughItsConversations) {
    account.Write([&](Store& store) {
        for (int i = 0; i < 60; ++i)
            account.AddMail(store, {inbox});
    });
    const auto folder = Folders().GetFolderByRecordId(inbox);
    std::vector<std::size_t> sizes;
    email_group_list_t groups;
    // The sizes are cumulative, as the list grows by pages of 30. With exactly 60 conversations
    // the second Loadmore() still returns true though nothing is left, so 60 comes twice before
    // the third returns false. The bound of 9 ends the loop should Loadmore() go on returning
    // true.
    do {
        folder->GetEmailGroupList(groups);
        sizes.push_back(groups.size());
    } while (folder->Loadmore() && sizes.size() < 9);
    EXPECT_THAT(sizes, ElementsAre(30, 60, 60));
}

TEST_F(FolderTest, KeepsHowItsSyncEnded) {
    const auto folder = Folders().GetFolderByRecordId(inbox);
    folder->SetNetworkError(true);
    EXPECT_FALSE(folder->HasSyncState());
    folder->SetNetworkError(false);
    EXPECT_TRUE(folder->HasSyncState());

    // A sync without network error gave the folder a sync state above, but not after
    // SetNothingOnServer().
    folder->SetNothingOnServer();
    folder->SetNetworkError(false);
    folder->SetInfo(12, 0, 3);
    account.Settle();
    EXPECT_FALSE(folder->HasSyncState());
    const auto row = account.Read().GetFolder(inbox);
    // Of SetInfo(12, 0, 3) the first number is stored as the message count and the last as the
    // version. The version is compared as unsigned, hence 3u.
    EXPECT_EQ(std::tuple(row->syncAll, row->m_nMsgCount, row->m_version), std::tuple(1, 12, 3u));
}

TEST(SystemFolders, EachTypeGoesToTheFirstFolderOfItsNameUnlessTheServerGaveIt) {
    std::vector<boost::shared_ptr<EMailDllFolderInfo>> folders;
    // A mark from the server beats a name: Out becomes the sent folder though Sent is listed
    // before it, and Archive becomes drafts. Among unmarked folders the first fitting name wins,
    // in any letter case, so JUNK is taken and Junk left. The folders below Others/Bob and Work
    // get nothing, even with a mark.
    for (const auto& [name, tag] : {std::pair{"Others/Bob/Out", "\\Sent"},
                                    {"Sent", ""},
                                    {"Out", "\\Sent"},
                                    {"JUNK", ""},
                                    {"Junk", ""},
                                    {"Deleted Messages", ""},
                                    {"Work/Deleted", ""},
                                    {"Archive", "\\Drafts"}})
        folders.push_back(boost::make_shared<EMailDllFolderInfo>(name, tag));
    CEMailSystemFolderBuilder builder;
    builder.SetEMailProvider("example.org");
    builder.Build(folders);
    EXPECT_THAT(Each(folders, &EMailDllFolderInfo::boxType),
                ElementsAre(0, 0, folder_sent, folder_junk, 0, folder_trash, 0, folder_drafts));
}

// Another program makes its own, and servers list folders in any order and may mark both, or the new one.
TEST_F(FolderTest, TheSentFolderStaysTheOneThatItWas) {
    account.AddFolder("Sent Messages", folder_sent);
    // The builder gets the account's context here, through which it can know that Sent Messages
    // has been the sent folder so far.
    CEMailSystemFolderBuilder builder(account.Context());
    builder.SetEMailProvider("");
    for (const auto& [newMark, oldMark] : {std::pair{"", ""}, {"\\Sent", "\\Sent"}, {"\\Sent", ""}})
        for (const bool isStillThere : {true, false}) {
            // Sent comes first in the list, so neither its place nor its mark may win over the
            // folder in use.
            std::vector folders{boost::make_shared<EMailDllFolderInfo>("Sent", newMark)};
            if (isStillThere)
                folders.push_back(boost::make_shared<EMailDllFolderInfo>("Sent Messages", oldMark));
            // One builder serves all six runs. A run in which Sent had to step in must not be
            // remembered, as the next one expects Sent Messages again.
            builder.Build(folders);
            EXPECT_EQ(folders.back()->boxType, folder_sent) << newMark << oldMark;
            // Without the old folder the list has one entry, so front and back are the same folder
            // and both lines expect it to be the sent folder.
            EXPECT_EQ(folders.front()->boxType, isStillThere ? folder_normal : folder_sent)
                << newMark << oldMark;
        }
    // What is left of a deleted folder with others below it takes no mail.
    const std::vector folders{boost::make_shared<EMailDllFolderInfo>("Sent", "\\Sent"),
                              boost::make_shared<EMailDllFolderInfo>("Sent Messages", "\\Noselect")};
    builder.Build(folders);
    EXPECT_THAT(Each(folders, &EMailDllFolderInfo::boxType), ElementsAre(folder_sent, 0));
}

// On a new computer.
TEST(SystemFolders, AreTheFullestOfThoseThatFit) {
    // Without a context there is no earlier choice to keep, so the number of mails decides among
    // folders that fit equally well.
    CEMailSystemFolderBuilder builder;
    builder.SetEMailProvider("");
    // The folders are all unmarked in one round and all marked in the other, so the mark can't
    // settle it. Sent Messages wins with 900 mails over 2 and 3, and Others/Bob/Sent stays out in
    // spite of its 5000.
    for (const char* mark : {"", "\\Sent"}) {
        std::vector<boost::shared_ptr<EMailDllFolderInfo>> folders;
        for (const auto& [name, count] :
             {std::pair{"Sent", 2}, {"Sent Messages", 900}, {"Sent Items", 3}, {"Others/Bob/Sent", 5000}}) {
            folders.push_back(boost::make_shared<EMailDllFolderInfo>(name, mark));
            folders.back()->delimiter = "/";
            folders.back()->mailCount = count;
        }
        EXPECT_TRUE(builder.Build(folders));
        EXPECT_THAT(Each(folders, &EMailDllFolderInfo::boxType), ElementsAre(0, folder_sent, 0, 0)) << mark;
    }
}

// The person's mail would go to a colleague, who has only shared a folder.
TEST(SystemFolders, AreNoneOfOthers) {
    std::vector<boost::shared_ptr<EMailDllFolderInfo>> folders;
    for (const auto& [name, tag] : {std::pair{"carol/Trash", "\\Trash"}, {"Trash", ""}, {"Sent", ""}})
        folders.push_back(boost::make_shared<EMailDllFolderInfo>(name, tag));
    // The marked trash folder belongs to somebody else, so the unmarked Trash is taken. Sent is
    // the one candidate for sent mail and belongs to others too, so that type is left without a
    // folder.
    folders[0]->isOfOthers = folders[2]->isOfOthers = true;
    CEMailSystemFolderBuilder builder;
    builder.SetEMailProvider("example.org");
    builder.Build(folders);
    EXPECT_THAT(Each(folders, &EMailDllFolderInfo::boxType), ElementsAre(0, folder_trash, 0));
}

// What lies there is nobody's word, whichever of them the person's own mail is thrown into.
TEST(SystemFolders, EveryOtherSpamAndTrashFolderIsOfTheSameKind) {
    // Filtered/2026 has its kind from the folder above it, INBOX/SPAM from its own last name, and
    // Work from the known name Deleted Items. A folder's own mark goes before its parent, so
    // Trash/Sent is sent mail. Being somebody else's doesn't change the kind, as carol/Bin 2
    // shows, and Junkyard merely begins like a known name.
    const std::tuple<const char*, const char*, int> cases[] = {{"INBOX", "", folder_inbox},
                                                               {"Junk", "\\Junk", folder_junk},
                                                               {"Filtered", "\\Junk", folder_junk},
                                                               {"Filtered/2026", "", folder_junk},
                                                               {"INBOX/SPAM", "", folder_junk},
                                                               {"Trash", "\\Trash", folder_trash},
                                                               {"carol/Bin 2", "\\Trash", folder_trash},
                                                               {"Deleted Items/Work", "", folder_trash},
                                                               {"Trash/Sent", "\\Sent", folder_sent},
                                                               {"Junkyard", "", folder_normal}};
    std::vector<boost::shared_ptr<EMailDllFolderInfo>> folders;
    for (const auto& [name, mark, kind] : cases) {
        folders.push_back(boost::make_shared<EMailDllFolderInfo>(name, mark));
        folders.back()->delimiter = "/";
        folders.back()->isOfOthers = std::string(name).starts_with("carol");
    }
    CEMailSystemFolderBuilder builder;
    builder.SetEMailProvider("");
    builder.Build(folders);
    // Folders were added in the order of the cases, so i walks both lists in step.
    for (std::size_t i = 0; const auto& [name, mark, kind] : cases)
        EXPECT_EQ(folders[i++]->kind, kind) << name;
    // Four folders are of the junk kind, but just one may be the folder that junk is moved to.
    EXPECT_EQ(std::ranges::count(folders, folder_junk, &EMailDllFolderInfo::boxType), 1);
}

// Mail can't be moved into a view of all folders.
TEST(SystemFolders, AnArchiveIsTakenBeforeAViewOfAllMail) {
    for (const bool hasArchive : {true, false}) {
        // The mark holds two flags, so \All has to be found among others and not by comparing the
        // whole text.
        std::vector folders{boost::make_shared<EMailDllFolderInfo>("All", "\\HasNoChildren \\All")};
        if (hasArchive)
            folders.push_back(boost::make_shared<EMailDllFolderInfo>("Old mail", "\\Archive"));
        CEMailSystemFolderBuilder().Build(folders);
        EXPECT_EQ(folders.back()->boxType, folder_allmail);
        // Without the archive the view is the sole entry, both front and back, and is taken for
        // want of anything better.
        EXPECT_EQ(folders.front()->boxType, hasArchive ? folder_normal : folder_allmail);
    }
}

TEST(SystemFolders, AreKnownInTheLanguagesOfTheirServers) {
    for (const auto& [name, type] : {std::pair{"Gesendete Objekte", folder_sent},
                                     {"Éléments envoyés", folder_sent},
                                     {"Elementos eliminados", folder_trash},
                                     {"Lixo Eletrônico", folder_junk},
                                     {"Posta inviata", folder_sent},
                                     {"Concepten", folder_drafts},
                                     {"Kosz", folder_trash},
                                     {"Отправленные", folder_sent},
                                     {"ごみ箱", folder_trash},
                                     {"보낸편지함", folder_sent},
                                     {"草稿箱", folder_drafts},
                                     {"Archiv", folder_allmail}}) {
        // The folder stands alone and unmarked, so nothing but its name can decide. Archiv gets
        // the type that the \Archive mark gives above.
        const std::vector folders{boost::make_shared<EMailDllFolderInfo>(name, "")};
        CEMailSystemFolderBuilder builder;
        builder.SetEMailProvider("");
        builder.Build(folders);
        EXPECT_EQ(folders[0]->boxType, type) << name;
    }
}

TEST(SystemFolders, ProviderChoosesItsSection) {
    CEMailSystemFolderSectionList list;
    ASSERT_TRUE(XmlNS::ReadDocument(
        R"(<emails><email/><email id="xmail"/><email id="mailbox"/><email/></emails>)", "emails", list));
    // MAIL is part of both xmail and mailbox, and the first section that contains it is taken,
    // whatever the letter case. The provider other fits no id and falls to the last section, not
    // to the first, though that has no id either.
    for (const auto& [provider, section] : {std::pair{"MAIL", 1}, {"box", 2}, {"", 1}, {"other", 3}})
        EXPECT_EQ(list.Find(provider), list.sections[section]) << provider;
}

} // namespace
} // namespace Varnu::PluginNS
