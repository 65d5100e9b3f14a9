/*
 * Checks which cache calls and notifications follow from a change to the mail store, and in what
 * order. Recording caches go into the service table before an account is made; they and the
 * followed notifications add a line per call to the shared list "heard". A test hands its task to
 * After, which empties that list, runs the task on the store and returns the lines for comparison.
 * The shared flag "cached" sets what the caches answer, and so which way the listeners go on. The
 * last tests do without the sample mailbox and look at a failed commit and at the batches of a
 * small listener.
 */
#include "StoreAlone.h"

#include "Postwerk/calendar/store/MeetingBeans.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/store/listener/BaseListener.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;

namespace {

// Lists and sets as "[1 2]", change records as "-[deleted] ~[modified] +[created]".
template <class T>
std::string Show(const T& value) {
    // The order of the branches counts: a string has begin() too, so it must be caught before the
    // lists, or it would be taken apart into characters.
    if constexpr (requires { value->deleteSet; }) {
        return "-" + Show(value->deleteSet) + " ~" + Show(value->updateSet) + " +" + Show(value->createSet);
    } else if constexpr (requires { std::string(value); }) {
        return value;
    } else if constexpr (requires { value.begin(); }) {
        std::string text;
        // Copying into a std::set sorts the items and drops duplicates, so an unordered set gives
        // one predictable text: {4, 3} becomes "[3 4]".
        for (const auto& item : std::set(value.begin(), value.end()))
            text += (text.empty() ? "" : " ") + Show(item);
        return "[" + text + "]";
    } else {
        return std::to_string(value);
    }
}

// What the caches were asked and what was fired. Caches hold everything, or nothing.
std::vector<std::string> heard;
// A global outlives a test. Some tests set it to false midway, and the constructor of WithCaches
// sets it back for the next one.
bool cached = true;

bool Hear(const std::string& what, const auto&... values) {
    // The fold puts a space before each value: the text "reset links of" with {3, 4} and 500
    // becomes "reset links of [3 4] 500". Without values the text stands alone.
    heard.push_back((what + ... + (" " + Show(values))));
    return cached;
}

// Joins a cache interface with the context object and takes over its constructors, so that the one
// factory template used in WithCaches::Use can build each of these caches.
template <class Cache>
struct Service : CBaseContextObject, Cache {
    using CBaseContextObject::CBaseContextObject;
};
using ids_t = const std::unordered_set<int>&;
using keys_t = const std::vector<std::string>&;
using meetings_t = const std::set<std::string>&;

struct Mails : Service<IEMailInfoCache> {
    using Service::Service;
    // An empty request is not recorded. With "cached" false the request is still heard but
    // "updated" stays as it was, which tells the caller that none of the mails was held.
    void UpdateIfExists(ids_t ids, std::unordered_set<int>& updated) override {
        if (!ids.empty() && Hear("reload mails", ids))
            updated = ids;
    }
    // The || stands for an if: nothing is recorded for an empty set, because the right side is
    // then not run.
    void RemoveFromCache(ids_t ids) override { ids.empty() || Hear("drop mails", ids); }
    void UpdatePartsIfExists(ids_t ids) override { Hear("reset parts of", ids); }
    // The upper 32 bits of a priority hold the date, so the shift turns 500 << 32 | 3 into the
    // readable 500.
    bool UpdateEMailLinkIfExists(ids_t ids, std::uint64_t top) override {
        return Hear("reset links of", ids, top >> 32);
    }
};
struct Groups : Service<IEMailGroupCache> {
    using Service::Service;
    int UpdateExists(ids_t ids) override { return Hear("reload groups", ids); }
    void RemoveFromCache(ids_t ids) override { Hear("drop groups", ids); }
    void NoteJoined(int, int) override {}
};
struct Folders : Service<IEMailFolderCache> {
    using Service::Service;
    // The answer is turned round: true means that a folder was not held, upon which the listener
    // is expected to load all folders.
    bool UpdateIfExists(ids_t ids) override { return !Hear("reload folders", ids); }
    void RemoveFromCache(ids_t ids) override { Hear("drop folders", ids); }
    void Reload() override { Hear("load all folders"); }
};
struct Links : Service<IEMailFolderLinkCache> {
    using Service::Service;
    void UpdateIfExists(ids_t ids) override { Hear("reload links", ids); }
    void RemoveFromCache(ids_t ids) override { Hear("drop links", ids); }
};
struct Parts : Service<IEMailPartCache> {
    using Service::Service;
    bool ClearCalendarCache(keys_t keys) override { return Hear("drop invitations", keys); }
    bool ClearAttachmentCache(keys_t keys) override { return Hear("drop attachments", keys); }
};
struct Addresses : Service<IEMailAddressCache> {
    using Service::Service;
    // Turned round like the answer of Folders, so true stands for an address that was not held.
    bool UpdateIfExists(ids_t ids) override { return !Hear("reload addresses", ids); }
    void Reload() override { Hear("load all addresses"); }
    void LoadCreated(ids_t ids) override { Hear("load addresses", ids); }
    void NoteNewMail() override {}
};
struct Categories : Service<IEMailContactGroupCache> {
    using Service::Service;
    void DoGroupChanged(ids_t ids) override { Hear("reset members of", ids); }
    void RemoveFromCache(ids_t ids) override { Hear("drop categories", ids); }
    void ReloadContactGroup() override { Hear("load all categories"); }
    void ReloadContactGroupsByIdList(ids_t ids) override { Hear("reload categories", ids); }
};
struct Meetings : Service<IMeetingCache> {
    using Service::Service;
    void UpdateIfExists(meetings_t ids) override { Hear("reload meetings", ids); }
    void UpdateRuleIfExists(meetings_t ids) override { Hear("reset rules of", ids); }
    void UpdateMembersIfExists(meetings_t ids) override { Hear("reset attendees of", ids); }
    void RemoveFromCache(meetings_t ids) override { Hear("drop meetings", ids); }
};
struct Index : CEMailFullTextSearchDatabase {
    using CEMailFullTextSearchDatabase::CEMailFullTextSearchDatabase;
    void AddItem(const std::string&, const std::string&) override {}
    void AddItemSubject(const std::string&, const boost::shared_ptr<FullTextContext_t>&) override {}
    void Query(const conditions_t&, int, const result_callback_t&, const names_t&) override {}
    void DeleteItem(keys_t ids) override { Hear("unindex", ids); }
    void CatchUp() override {}
    void Stop() override {}
};

class WithCaches : public StoreAlone {
protected:
    // Fills the table before a derived fixture or a test makes its StoreAccount, since an account
    // made earlier could already have built other services.
    WithCaches() {
        using enum AccountService;
        Use<Mails>(EMailInfoManager);
        Use<Groups>(EMailGroupManager);
        Use<Folders>(EMailFolderManager);
        Use<Links>(EMailFolderLinkManager);
        Use<Parts>(EMailPartManager);
        Use<Addresses>(EMailAddressManager);
        Use<Categories>(EmailContactGroupManager);
        Use<Meetings>(MeetingManager);
        Use<Index>(EMailFullTextSearchDatabase);
        // The table of actions is shared by the whole process, so this replacement has to be
        // undone in the destructor.
        CAppActions::Table().classifyAddresses = [](const auto&, const auto& addresses) {
            Hear("classify", addresses);
        };
        // Needed because an earlier test in the same process may have left the flag false.
        cached = true;
    }
    ~WithCaches() override { CAppActions::Table().classifyAddresses = m_actions.classifyAddresses; }

private:
    template <class Cache>
    static void Use(AccountService id) {
        CAccountServices::Table()[id] = {CAccountServices::Construct<Cache>, {}};
    }

    // Member initializers run before the constructor's body, so this copy still holds the action
    // that the body replaces, and the destructor can put it back.
    const app_actions_t m_actions = CAppActions::Table();
};

// Two unread mails of one sender in the inbox, dated 100 and 200; mails, links and conversations are 1 and 2.
class Listeners : public WithCaches {
protected:
    Listeners() {
        AddFolders(account);
        account.AddMail({.folderId = kInbox, .date = 100});
        account.AddMail({.folderId = kInbox, .date = 200});
        Follow(notify.onEMailContentDelete, notify.onEMailContentDbChange, notify.onEMailGroupDbChange,
               notify.onEMailLinkerDbChange, notify.onEMailFolderDbChanged, notify.onEMailDraftBeanDbChanged,
               notify.onEMailCalendarChanged, notify.onEMailInlineAttachmentChanged,
               notify.onEMailAddressChanged, notify.onAddressUseenChanged, notify.onEMailAddressGroupChanged,
               notify.onContactGroupChangeDbChanged, notify.onContactGroupTitleChangeDbChanged,
               notify.onMeetingInfoChanged);
    }

    // Subscribes to any number of notifications, whatever their arguments. The name is captured by
    // value, as the lambda outlives this call, and the returned wrappers are kept in
    // "subscriptions" for the life of the fixture.
    template <class... Signatures>
    void Follow(UI::CNotifyItemT<Signatures>&... items) {
        (subscriptions.push_back(
             items.Add([name = items.GetName()](const auto&... values) { Hear(name, values...); })),
         ...);
    }

    // Gives what is heard of the task.
    std::vector<std::string> After(const std::function<void(Store&)>& task) {
        // Drops what the setup or an earlier task left behind. The result is a copy, so anything
        // reported after Write has returned shows up in "heard" but not in it.
        heard.clear();
        account.Write(task);
        return heard;
    }

    template <class Bean>
    static void Change(BeanPointerT<Bean> bean, const auto& change) {
        // Edits the bean in place and then stores it. Without Update the edit would stay in the
        // session, as in WorkThatIsTakenBack.
        change(*bean.GetBean());
        bean.Update();
    }

    // Reads the stored count of address 1, the sender of both sample mails; it starts at 2.
    int UnreadOfSender() { return account.Read().GetPureEMailAddress(1)->m_unseencount; }

    // The order of these members matters: "notify" is bound through the account, and the
    // subscriptions, declared last, are destroyed first, while the notifications they belong to
    // still exist.
    StoreAccount account;
    CEMailUINotifyManager& notify = *account.Context()->UINotifyManager();
    std::vector<UI::CTypedNotifyWrapper> subscriptions;
};

// Two mails written in one task must give one call per cache step and one notification per kind,
// not two. Address 2 is both created and modified in the same task, so it stands in both lists.
TEST_F(Listeners, TheMailsOfOneTaskAreOneBatch) {
    std::set<std::uint64_t> byLinks, byGroups;
    subscriptions.push_back(notify.onEMailLinkerDbChange.Add([&](const auto& change) {
        // The cast to a reference throws if the change is of another type, and at() throws if the
        // folder is missing, so neither mistake can pass as an empty result.
        byLinks = dynamic_cast<DbChangeInfoAndEMailSetInfo_t&>(*change).folderPriorityMap.at(kOther);
    }));
    subscriptions.push_back(notify.onEMailGroupDbChange.Add(
        [&](const auto& change) { byGroups = *change->folderPriorityMap.at(kOther); }));
    EXPECT_THAT(After([&](Store& store) {
                    // The later date comes first, so the 500 expected in "reset links of" proves
                    // that the highest date is passed on, not that of the last mail.
                    for (const unsigned int date : {500, 400})
                        account.AddMail(store, {.folderId = kOther, .from = "bob@example.org", .date = date});
                }),
                ElementsAre("reload groups [3 4]", "drop groups []", "onEMailGroupDbChange -[] ~[3 4] +[]",
                            "reload addresses [2]", "reset members of [0]", "load addresses [2]",
                            "onEMailAddressChanged -[] ~[2] +[2]", "onAddressUseenChanged [0]",
                            "classify [bob@example.org]", "reset links of [3 4] 500",
                            "onEMailLinkerDbChange -[] ~[] +[3 4]"));
    // A priority is the date in the upper half and the number in the lower one. The set sorts by
    // the whole value, so mail 4 with date 400 comes before mail 3 with date 500.
    EXPECT_THAT(byLinks, ElementsAre(400ULL << 32 | 4, 500ULL << 32 | 3));
    EXPECT_EQ(byGroups, byLinks);
}

// Marking one of two unread mails as read must bring the sender's count from 2 to 1 and announce
// the sender's category 0.
TEST_F(Listeners, ReadingAMailRecountsItsSender) {
    EXPECT_THAT(After([](Store& store) {
                    Change(store.GetEMailContent(1), [](auto& mail) { mail.SetReaded(true); });
                }),
                ElementsAre("reload mails [1]", "onEMailContentDbChange [1]", "reload addresses [1]",
                            "onEMailAddressChanged -[] ~[1] +[]", "onAddressUseenChanged [0]"));
    EXPECT_EQ(UnreadOfSender(), 1);
    // From here the cache reports no mail as held, so the request is heard but no
    // onEMailContentDbChange follows. A star leaves the unread count alone, so the address is not
    // touched either.
    cached = false;
    EXPECT_THAT(After([](Store& store) {
                    Change(store.GetEMailContent(2), [](auto& mail) { mail.SetStarred(true); });
                }),
                ElementsAre("reload mails [2]"));
}

// Two changes to one mail in one task end as the stronger one. The count must fall from 2 to 1
// once: reading has already taken the mail off, and the deletion must not do it again. Deleting
// the unread mail 2 then brings it to 0.
TEST_F(Listeners, AMailThatIsReadAndDeletedIsOnlyDeleted) {
    const auto events = After([](Store& store) {
        Change(store.GetEMailContent(1), [](auto& mail) { mail.SetReaded(true); });
        store.GetEMailContent(1).Delete(); // another bean, which was read all along
    });
    EXPECT_THAT(events, IsSupersetOf({"unindex [1]", "drop mails [1]", "onEMailContentDelete [1]"}));
    EXPECT_THAT(events, Not(Contains(StartsWith("onEMailContentDbChange"))));
    EXPECT_EQ(UnreadOfSender(), 1);
    After([](Store& store) { store.GetEMailContent(2).Delete(); });
    EXPECT_EQ(UnreadOfSender(), 0);
}

TEST_F(Listeners, ADeletedLinkNamesThePlaceThatItsConversationHad) {
    std::set<std::uint64_t> priorities;
    subscriptions.push_back(notify.onEMailLinkerDbChange.Add([&](const auto& change) {
        priorities = dynamic_cast<DbChangeInfoAndEMailSetInfo_t&>(*change).folderPriorityMap.at(kInbox);
    }));
    EXPECT_THAT(After([](Store& store) {
                    // The conversation is deleted in the same task, so its priority can no longer
                    // be looked up when the link is announced; it must have been noted before.
                    store.GetEMailLink(2).Delete();
                    store.GetEMailLink(1).Update();
                    store.QueryEMailGroupById(2).Delete();
                }),
                ElementsAre("drop links [2]", "reload links [1]", "reset links of [1 2] 0",
                            "onEMailLinkerDbChange -[2] ~[1] +[]", "reload groups []", "drop groups [2]",
                            "onEMailGroupDbChange -[2] ~[] +[]"));
    // Holds the old place of conversation 2 alone, date 200 over number 2. The merely updated link
    // 1 adds no entry.
    EXPECT_THAT(priorities, ElementsAre(200ULL << 32 | 2));
    // When no link is held, the update is passed to the cache but fires no notification at all.
    cached = false;
    EXPECT_THAT(After([](Store& store) { store.GetEMailLink(1).Update(); }), Not(Contains(StartsWith("on"))));
}

// Mail 1 gets three attachments and two of them become inline, so its attach_count must end at 3 -
// 2 = 1. Mail 2 carries an invitation, whose change has a notification of its own.
TEST_F(Listeners, PartsThatBecomeInlineAreRecounted) {
    EXPECT_THAT(After([](Store& store) {
                    for (const char* key : {"1_2", "1_3", "1_4"})
                        store.GetOrCreateAttachmentPart(key, kAttachmentPart, 1);
                    store.GetOrCreateAttachmentPart("2_2", kCalendarPart, 2);
                }),
                ElementsAre("reset parts of [1 2]"));
    EXPECT_THAT(After([](Store& store) {
                    for (const char* key : {"1_2", "1_3"})
                        Change(store.GetAttachmentPart(key), [](auto& part) { part.m_inline = 1; });
                    store.GetAttachmentPart("2_2").Update();
                }),
                IsSupersetOf({"drop invitations [2_2]", "drop attachments [1_2 1_3]", "reset parts of [1 2]",
                              "onEMailCalendarChanged [2]", "onEMailContentDbChange [1]"}));
    // The recount runs after the task that caused it, so the test waits for it and then looks into
    // "heard" itself, not into the copy that After gave.
    account.Settle();
    EXPECT_THAT(heard, Contains("onEMailInlineAttachmentChanged 1 [1_2 1_3]"));
    EXPECT_EQ(account.Read().GetEMailContent(1)->attach_count, 1);
}

// Changing a held folder reloads just that one. A new folder cannot be held yet, and with "cached"
// false no folder is, so both lead to loading the whole list.
TEST_F(Listeners, FoldersAreLoadedAnewOnlyWhenOneIsMissing) {
    const auto update = [](Store& store) { store.GetFolder(kInbox).Update(); };
    EXPECT_THAT(After(update),
                ElementsAre("reload folders [1]", "drop folders []", "onEMailFolderDbChanged -[] ~[1] +[]"));
    EXPECT_THAT(After([](Store& store) {
                    store.GetFolder(kOther).Delete();
                    store.CreateFolderByName("new");
                }),
                ElementsAre("reload folders []", "drop folders [4]", "load all folders",
                            "onEMailFolderDbChanged -[4] ~[] +[5]"));
    cached = false;
    EXPECT_THAT(After(update), Contains("load all folders"));
}

// A draft that is not ready still fires the notification, but with empty lists. Making it ready
// counts as a modification, not as a creation.
TEST_F(Listeners, OnlyReadyDraftsAreNamed) {
    EXPECT_THAT(After([](Store& store) { store.GetOrCreateEmailDraft("a"); }),
                ElementsAre("onEMailDraftBeanDbChanged -[] ~[] +[]"));
    EXPECT_THAT(
        After([](Store& store) { Change(store.GetEmailDraft("a"), [](auto& draft) { draft.bReady = 1; }); }),
        ElementsAre("onEMailDraftBeanDbChanged -[] ~[a] +[]"));
    EXPECT_THAT(After([](Store& store) { store.GetEmailDraft("a").Delete(); }),
                ElementsAre("onEMailDraftBeanDbChanged -[a] ~[] +[]"));
}

// Moving address 1 from category 0 to 5 must name both, the one it left and the one it joined,
// while a new name concerns no category.
TEST_F(Listeners, AnAddressTellsItsCategories) {
    const auto after = [&](const auto& change) {
        return After([&](Store& store) { Change(store.GetPureEMailAddress(1), change); });
    };
    const std::string changed = "onEMailAddressChanged -[] ~[1] +[]";
    EXPECT_THAT(after([](auto& address) { address.m_name = "Ann"; }),
                ElementsAre("reload addresses [1]", changed));
    EXPECT_THAT(after([](auto& address) { address.m_type = 5; }),
                ElementsAre("reload addresses [1]", "reset members of [0 5]", changed,
                            "onAddressUseenChanged [0 5]", "onEMailAddressGroupChanged [1]"));
    // Without unread mails, hiding the address changes no category's unread count, so
    // onAddressUseenChanged is missing from the next list.
    after([](auto& address) { address.m_unseencount = 0; });
    EXPECT_THAT(after([](auto& address) { address.hidden = 1; }),
                ElementsAre("reload addresses [1]", "reset members of [5]", changed,
                            "onEMailAddressGroupChanged [1]"));
}

// A new title gives a second round after the general change: the category is loaded again and then
// announced by its own notification. Creating a category gives no such round.
TEST_F(Listeners, ARenamedCategoryIsAnnouncedApart) {
    EXPECT_THAT(After([](Store& store) { store.CreateContactGroup({}); }),
                ElementsAre("drop categories []", "load all categories",
                            "onContactGroupChangeDbChanged -[] ~[] +[1]"));
    EXPECT_THAT(After([](Store& store) {
                    Change(store.GetContactGroupById(1), [](auto& group) { group.title = "Club"; });
                }),
                ElementsAre("drop categories []", "onContactGroupChangeDbChanged -[] ~[1] +[]",
                            "reload categories [1]", "onContactGroupTitleChangeDbChanged [1]"));
}

// Meetings live in a second database, but share the account's context and so its notifications.
// The classes must be registered before CreateModel makes their tables.
TEST_F(Listeners, MeetingsNameTheMailsThatCarryThem) {
    CEMailDatabase calendar(account.Context());
    calendar.Open(":memory:", false);
    calendar.RegisterBeanClass<CEMailMeetingBean>();
    calendar.RegisterBeanClass<CEMailMeetingRuleBean>();
    calendar.RegisterBeanClass<CEMailMeetingResponseBean>();
    calendar.CreateModel();
    // This part ties meeting "m" to mail 2 and is how the listener finds the mail to name.
    // Creating or deleting the meeting itself is expected to name no mail.
    account.Write([](Store& store) {
        Change(store.GetOrCreateAttachmentPart("2_2", kCalendarPart, 2),
               [](auto& part) { part.meetingid = "m"; });
    });
    // Takes the bean by value to set its meetingid, and inserts it within a task of the account,
    // so that After can collect what follows. A new rule or response counts as a change of the
    // meeting.
    const auto create = [&](auto bean) {
        bean.meetingid = "m";
        return After([&](Store&) { calendar.CopyBean(bean); });
    };
    const std::string modified = "onMeetingInfoChanged -[] ~[m] +[]", mails = "onEMailCalendarChanged [2]";
    EXPECT_THAT(create(CEMailMeetingBean()), ElementsAre("onMeetingInfoChanged -[] ~[] +[m]"));
    EXPECT_THAT(create(CEMailMeetingRuleBean()), ElementsAre("reset rules of [m]", modified, mails));
    EXPECT_THAT(create(CEMailMeetingResponseBean()), ElementsAre("reset attendees of [m]", modified, mails));
    EXPECT_THAT(After([&](Store&) { calendar.QueryForId<CEMailMeetingBean>("m").Update(); }),
                ElementsAre("reload meetings [m]", modified, mails));
    EXPECT_THAT(After([&](Store&) { calendar.QueryForId<CEMailMeetingBean>("m").Delete(); }),
                ElementsAre("drop meetings [m]", "onMeetingInfoChanged -[m] ~[] +[]"));
}

TEST_F(Listeners, WorkThatIsTakenBackIsNeverHeardOf) {
    const auto events = After([](Store& store) {
        // Leaves three traces that must vanish: an edit that was not stored, a deleted mail and a
        // new folder. The exception then makes Atomically take them back.
        const auto fail = [&] {
            store.GetFolder(kSent)->m_folderName = "only in the session";
            store.GetEMailContent(1).Delete();
            store.CreateFolderByName("lost");
            throw std::runtime_error("bad record");
        };
        store.GetFolder(kInbox).Update();
        // Fails once outside a transaction and, below, once inside an open one. The second failure
        // may undo its own part alone: the update of the trash before it has to survive to the
        // commit.
        EXPECT_THROW(store.Atomically(fail), std::runtime_error);
        store.BeginTransaction();
        store.GetFolder(kTrash).Update();
        EXPECT_THROW(store.Atomically(fail), std::runtime_error);
        // The bean is read again from the table, which shows that the unsaved name was dropped
        // from the session too.
        EXPECT_EQ(store.GetFolder(kSent)->m_folderName, "folder of type 2");
        store.Atomically([&] { store.GetFolder(kOther).Delete(); });
        EXPECT_TRUE(store.CommitTransaction());
    });
    // What was kept before and after the failures arrives as one batch. Of the four folders, three
    // remain: kOther is deleted and "lost" was never stored.
    EXPECT_THAT(events, ElementsAre("reload folders [1 2]", "drop folders [4]",
                                    "onEMailFolderDbChanged -[4] ~[1 2] +[]"));
    EXPECT_TRUE(account.Read().GetEMailContent(1).IsValid());
    EXPECT_EQ(account.Read().GetFolderList().size(), 3u);
}

struct DeferringStore : Store {
    using Store::Store;
    void DeferChecks() { m_database.ExecuteSql("pragma defer_foreign_keys=on"); }
};

TEST_F(WithCaches, AFailedCommitIsNeverHeardOfAndHoldsNothingUp) {
    // Must happen before the account is made, as the cast to DeferringStore below relies on the
    // store being built by this factory.
    CAccountServices::Table()[AccountService::EMailDatabaseWriteManager].create =
        CAccountServices::Construct<DeferringStore>;
    StoreAccount account;
    heard.clear();
    account.Write([](Store& store) {
        store.BeginTransaction();
        // SQLite switches this setting off at the end of a transaction, so it is set after
        // BeginTransaction.
        static_cast<DeferringStore&>(store).DeferChecks();
        // There is no mail 99, so the link breaks a foreign key. The insert passes, and the commit
        // is what fails.
        store.CreateFolderLinkItem(99, store.CreateFolderByName("lost")->recordid, 1);
        EXPECT_FALSE(store.CommitTransaction());
    });
    EXPECT_THAT(heard, ElementsAre());
    // The store must work on after the failure. "kept" stands first in the list because "lost" was
    // rolled back.
    account.AddFolder("kept");
    EXPECT_EQ(account.Read().GetFolderList().at(0)->m_folderName, "kept");
}

// Records its batches as strings of digits. The batch "11" reports a further change while it is
// running, and the batch "2" fails.
struct NumberListener : CBaseListenerT<NumberListener, int> {
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing() {
        std::string& batch = batches.emplace_back();
        for (const auto& number : m_modified)
            batch += std::to_string(*number);
        if (batch == "11")
            OnModified(boost::make_shared<int>(2));
        if (batch == "2")
            throw std::runtime_error("busy");
    }
    std::vector<std::string> batches;
};

TEST_F(WithCaches, NoChangeIsLostToARunningOrFailingBatch) {
    StoreAccount account;
    NumberListener listener(account.Context());
    for (const auto& numbers : {std::vector{1, 1}, {3}, {4}})
        account.Write([&](Store&) {
            for (const int number : numbers)
                listener.OnModified(boost::make_shared<int>(number));
        });
    // The two changes to 1 are not merged. The 2 reported during "11" gets a batch of its own,
    // which throws, so it is tried again together with the 3 of the next task, giving "23". By "4"
    // nothing is left over.
    EXPECT_THAT(listener.batches, ElementsAre("11", "2", "23", "4"));
}

} // namespace
