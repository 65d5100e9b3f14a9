/*
 * Tests the bean cache that lasts as long as a COrmSession on the current thread. Load fetches
 * folder 1 by its id and returns the bare address, so equal addresses mean a bean from the cache.
 * The tests then write, query, nest sessions and change connections to see when a cached bean must
 * give way.
 */
#include "Beans.h"

#include "OrmLib/session/OrmSession.h"

#include <thread>

using namespace OrmTest;

namespace {

class SessionTest : public DatabaseTest {
protected:
    SessionTest() { AddFolder("Inbox"); }

    FolderBean* Load(CDatabase& from) {
        m_handles.push_back(from.QueryForId<FolderBean>(1)); // so that no address is used twice
        return m_handles.back().GetBean().get();
    }

    std::vector<BeanPointerT<FolderBean>> m_handles;
};

TEST_F(SessionTest, GivesTheSameBeanUntilItIsWritten) {
    // Without a session each load makes a bean of its own.
    EXPECT_NE(Load(database), Load(database));
    COrmSession session;
    FolderBean* const bean = Load(database);
    // Empties the list, so that a loading hook in the next load would show.
    database.TakeEvents();
    EXPECT_EQ(Load(database), bean);
    EXPECT_TRUE(database.TakeEvents().empty());

    m_handles.back().Update();
    FolderBean* const fresh = Load(database);
    EXPECT_NE(fresh, bean);
    m_handles.back().Delete();
    // The cache must not bring back a bean whose row is deleted.
    EXPECT_FALSE(database.QueryForId<FolderBean>(1).IsValid());
}

TEST_F(SessionTest, AQueryReplacesTheBeanAndAWholeTableKeepsIt) {
    COrmSession session;
    FolderBean* const bean = Load(database);
    std::vector<BeanPointerT<FolderBean>> all;
    database.QueryAllBean(all);
    EXPECT_EQ(all.front().GetBean().get(), bean);
    const auto queried = database.PrepareQuery<FolderBean>()->Set("").QueryOne();
    EXPECT_NE(queried.GetBean().get(), bean);
    EXPECT_EQ(Load(database), queried.GetBean().get());
}

TEST_F(SessionTest, LastsAsLongAsTheOuterOne) {
    {
        COrmSession outer;
        FolderBean* const bean = Load(database);
        { COrmSession inner; }
        // The end of the inner session leaves the cache of the outer one as it was.
        EXPECT_EQ(Load(database), bean);
        std::thread([] { EXPECT_EQ(COrmSession::CurrentSession(), nullptr); }).join();
    }
    EXPECT_EQ(COrmSession::CurrentSession(), nullptr);
}

TEST_F(SessionTest, KnowsEachConnectionApart) {
    CRecordingDatabase other;
    Open(other);
    COrmSession session;
    FolderBean* const bean = Load(database);
    EXPECT_NE(Load(other), bean);

    // Not even a file that is opened in the place of another one gets its beans.
    other.Close();
    // Plain SQL goes past the beans, so a bean cached for the other connection before its close
    // would still say Inbox.
    database.ExecuteSql("update folderBean_t set m_name='Archive'");
    other.Open(path, false);
    EXPECT_EQ(Load(other)->name, "Archive");
}

TEST_F(SessionTest, ABeanWithoutSessionKeyIsAlwaysRead) {
    database.CopyBean(MailBean{"a", 1, 1});
    COrmSession session;
    const auto mail = database.QueryForId<MailBean>("a");
    // The first mail is still held, so its address can't be given to the second.
    EXPECT_NE(database.QueryForId<MailBean>("a").GetBean(), mail.GetBean());
}

} // namespace
