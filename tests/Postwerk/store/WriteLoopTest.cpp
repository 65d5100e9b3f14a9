/*
 * Checks the order, session lifetime and shutdown of the one loop that writes to the accounts'
 * databases. Several tests hold the loop at a gate, queue work behind it, open the gate and then
 * look at what was run or stored. Results are read after Settle, Finish or WaitFor, because many
 * tasks capture locals by reference and must be over before the test returns.
 */
#include "StoreAlone.h"

#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "platform/viewkit/Testing.h"

#include <future>
#include <thread>

using testing::ElementsAre;

namespace {

class WriteLoop : public StoreAlone {
protected:
    // Keeps the loop busy until the promise is kept.
    std::promise<void> Block() {
        std::promise<void> gate, entered;
        loop.SafePost([&entered, open = gate.get_future().share()] {
            entered.set_value();
            open.wait();
        });
        // Returning only once the task runs means that later posts, whatever their priority, find
        // it already under way. A gate dropped unkept also ends the wait, so a test that returns
        // early does not leave the loop stuck.
        entered.get_future().wait();
        return gate;
    }

    CEMailWriteDatabaseLoop& loop = *CEMailWriteDatabaseLoop::GetInstance();
    StoreAccount account;
    const boost::shared_ptr<Store> store = account.Services().EMailDatabaseWriteManager();
};

TEST_F(WriteLoop, RunsByPriorityThenInOrderAndOutlivesFailures) {
    std::string order;
    auto gate = Block();
    for (const char name : std::string("abcde"))
        loop.SafePost([&order, name] { order += name; });
    loop.SafePriorityPost(1, [this] { store->CreateFolderLinkItem(7, 7, 7); });
    loop.SafePriorityPost(1, [] { throw 1; });
    loop.SafePriorityPost(1, {});
    // With priority 1 this overtakes the five letters posted earlier, hence 1abcde. It adds
    // "session" instead if a failed task before it left its session current.
    loop.SafePriorityPost(1, [&] { order += ZQ::ORM::COrmSession::CurrentSession() ? "session" : "1"; });
    gate.set_value();
    account.Settle();
    EXPECT_EQ(order, "1abcde");
    EXPECT_THAT(told, ElementsAre()) << "a refused row is no trouble of the file";
}

TEST_F(WriteLoop, ASessionLastsForATaskAndItsListeners) {
    AddFolders(account);
    std::vector<boost::shared_ptr<CEMailFolderBean>> loaded;
    // The vector keeps each bean alive, so a different address really means a different object and
    // not reused memory. The expected order is first task, its listener, second task.
    const auto load = [&] { loaded.push_back(store->GetFolder(kInbox).GetBean()); };
    loop.SafePost([&] {
        load();
        loop.SafePriorityPost(loop.kListenerPriority, load);
    });
    loop.SafePost(load);
    account.Settle();
    EXPECT_EQ(loaded.at(1), loaded.at(0));
    EXPECT_NE(loaded.at(2), loaded.at(0));
}

TEST_F(WriteLoop, WhatWaitsIsWrittenAtQuit) {
    auto gate = Block();
    for (int i = 1; i <= 1000; ++i)
        loop.SafePost([this, i] {
            auto draft = store->GetOrCreateEmailDraft("draft");
            draft->m_body = "text " + std::to_string(i);
            draft.Update();
            DraftAttachmentBean attachment;
            attachment.guid = "draft";
            store->CreateDraftAttachment(attachment);
        });
    // A server that goes on sending must not hold the end back.
    std::jthread server([&](std::stop_token stop) {
        gate.set_value();
        while (!stop.stop_requested()) {
            // Each task takes 2 ms and a new one comes about every 1 ms, so the queue would hardly
            // run empty while this thread goes on.
            loop.SafePost([] { std::this_thread::sleep_for(std::chrono::milliseconds(2)); });
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    });
    const auto start = std::chrono::steady_clock::now();
    loop.Finish(std::chrono::seconds(100));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(100));
    store->Close();
    // Each of the 1000 tasks overwrites the one draft and adds one attachment, so the last body
    // shows the order and the count shows that none was lost.
    EXPECT_EQ(Sqlite3(account.Folder() / "emails.db",
                      "select m_body from emailDraftBean_t; select count(*) from draftAttachmentBean_t;"),
              "text 1000\n1000");
}

TEST(Quitting, LeavesTheLastSaveOfADraftThatTheWriterWasGiven) {
    StoreAccount account;
    auto& loop = *CEMailWriteDatabaseLoop::GetInstance();
    std::promise<void> gate;
    loop.SafePriorityPost(1000, [open = gate.get_future().share()] { open.wait(); });
    CEMailDraftBean draft;
    draft.m_guid = "draft";
    std::vector<DraftAttachmentBean> files;
    for (int i = 1; i <= 1000; ++i) {
        draft.m_body = "text " + std::to_string(i);
        // The list grows at 100, 200 and so on up to 1000, so the last save carries ten files.
        if (i % 100 == 0)
            files.emplace_back().guid = draft.m_guid;
        account.Services().EMailSyncToDbLoop()->AsyncSaveDraft(draft, files);
    }
    gate.set_value();
    loop.Finish(std::chrono::seconds(100));
    EXPECT_EQ(account.Read().GetEmailDraft("draft")->m_body, "text 1000");
    EXPECT_EQ(account.Read().GetAttachmentList("draft").size(), 10u);
}

TEST_F(WriteLoop, AfterTheLimitOnlyTheRunningTaskEnds) {
    std::atomic<bool> entered = false, ended = false, next = false;
    loop.SafePost([&] {
        entered = true;
        entered.notify_one();
        std::this_thread::sleep_for(std::chrono::milliseconds(1500)); // longer than a loop's Stop waits
        ended = true;
    });
    for (int i = 0; i < 100; ++i)
        loop.SafePost([] { std::this_thread::sleep_for(std::chrono::seconds(1)); });
    loop.SafePost([&] { next = true; });
    // Finish must find the first task running; its 1 ms then passes long before the 1500 ms sleep
    // ends, with the hundred sleepers still queued ahead of the last task.
    entered.wait(false);
    loop.Finish(std::chrono::milliseconds(1));
    EXPECT_TRUE(ended);
    EXPECT_FALSE(next);
}

TEST_F(WriteLoop, ADeletedAccountStopsAfterItsWrites) {
    auto gate = Block();
    bool written = false;
    loop.SafePost([&] { written = store->CreateFolderByName("late").IsValid(); });
    G::ContextManager()->Delete(account.Context());
    // The services must outlast the whole 1300 ms, as the gate still holds back the queued write.
    EXPECT_FALSE(ZQ::Testing::WaitFor([&] { return !account.Context()->AppRes(); }, 1300));
    gate.set_value();
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return !account.Context()->AppRes(); }));
    EXPECT_TRUE(written);
    EXPECT_FALSE(std::filesystem::exists(account.Folder() / "emails.db"));
}

} // namespace
