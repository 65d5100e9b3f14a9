#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/send/sent/TimeoutCheckQueue.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "tests/Postwerk/send/Sender.h"

#include <filesystem>
#include <utime.h>

using namespace Varnu;
using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

namespace {

void SetFileTime(const std::string& path, std::time_t time) {
    const utimbuf times{time, time};
    utime(path.c_str(), &times);
}

enum class Server { FilesNothing, FilesACopy, FilesACopyThatIsNotSeenInTime };

class SentFolderTest : public SenderTest, public testing::WithParamInterface<Server> {
protected:
    using SenderTest::SenderTest;
    ~SentFolderTest() override { account.reset(); } // before the line that it uses

    // Without TLS. The first uploads into the Sent folder are spoilt.
    void SignInSpoiling(int uploadCount, void (*spoil)(std::string& command)) {
        m_line.emplace(
            imap.GetPort(),
            [this](std::string& reply) {
                boost::replace_all(reply, "STARTTLS", "XXXXXXXX");
                if (reply.find("Append completed") != reply.npos && losesAnswer.exchange(false))
                    reply.clear();
            },
            [=, this](std::string& command) {
                if (command.find(" APPEND ") != command.npos && ++uploads <= uploadCount)
                    spoil(command);
            });
        auto servers = RecordFor(imap, &smtp);
        servers.imapAddress = "127.0.0.1:" + std::to_string(m_line->GetPort());
        servers.imapFeature = "";
        SignIn(servers);
    }
    // The draft goes when the mail lies in the server's folder. Asking the server each time would slow the
    // clock down.
    static bool PassTimeUntilFiled(CApplicationResource& services, const draft_ptr& draft) {
        return PassTimeUntil([&] { return !services.EMailDraftManager()->GetExists(draft->GetEMailId()); });
    }
    bool PassTimeUntilFiled(const draft_ptr& draft) { return PassTimeUntilFiled(Services(), draft); }
    bool IsFiled(const draft_ptr& draft) {
        return !Services().EMailDraftManager()->GetExists(draft->GetEMailId());
    }
    int CountStored() {
        return Services().EMailFolderLinkManager()->GetEMailLinkCountByFolder(SentFolderId());
    }

    // After SignInSpoiling.
    std::atomic<int> uploads = 0;
    std::atomic<bool> losesAnswer = false; // to the next upload, with the line

private:
    std::optional<Proxy> m_line;
};

TEST_P(SentFolderTest, HoldsTheMailOnce) {
    SignIn();
    FileContentHelper::Save("note.txt", "deleted right after sending");
    const auto draft = Write({"bob@example.org"}, "Hello");
    draft->SetAttachmentList({Drafts::File("note.txt", "1")});
    Start(draft);
    Finish(draft);
    std::filesystem::remove("note.txt");
    ASSERT_TRUE(WaitFor([&] { return CountStored() == 1; }));

    if (GetParam() != Server::FilesNothing)
        imap.Save(me, "Sent", WaitForMail("bob@example.org"));
    if (GetParam() == Server::FilesACopy) {
        Services().EMailFolderSyncManager()->ResyncSentbox();
        ASSERT_TRUE(WaitFor([&] { return IsOnServer(draft); }));
    }
    ASSERT_TRUE(PassTimeUntil([&] {
        return !Services().EMailDraftManager()->GetExists(draft->GetEMailId()) && IsOnServer(draft);
    }));
    EXPECT_EQ(Count(me, "Sent"), 1);
    EXPECT_EQ(CountStored(), 1);
    EXPECT_EQ(ReadWithPython(WaitForMail(me, "Sent"))["parts"][2]["hex"],
              ToHex("deleted right after sending"));
}

INSTANTIATE_TEST_SUITE_P(Servers, SentFolderTest,
                         testing::Values(Server::FilesNothing, Server::FilesACopy,
                                         Server::FilesACopyThatIsNotSeenInTime));

TEST_F(SentFolderTest, HoldsTheMailSoonAlthoughTheClockWasSetBack) {
    SignIn();
    const auto now = TimeHelper::Now();
    TimeHelper::SetNow(now + 30 * 86400);
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    ASSERT_TRUE(LoopNS::CDbLoop::GetInstance()->RunOut(std::chrono::minutes(1)));
    TimeHelper::SetNow(now);
    EXPECT_TRUE(PassTimeUntil([&] { return IsOnServer(draft); }));
}

// As many servers are set up, for the sake of different programs.
class TwoSentFolders : public SentFolderTest {
protected:
    TwoSentFolders()
        : SentFolderTest({.settings = "namespace inbox {\n mailbox \"Sent Messages\" {\n  auto = create\n"
                                      "  special_use = \\Sent\n }\n}"}) {}
};

TEST_F(TwoSentFolders, AreBothShownAndOneOfThemHoldsTheMail) {
    SignIn();
    const auto shown = Services().EMailFolderManager()->GetNormalFolderList();
    EXPECT_EQ(std::ranges::count(shown, "Sent Messages", &CEMailFolder::GetFolderName), 1);
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    EXPECT_TRUE(PassTimeUntil([&] { return IsOnServer(draft); }));
    EXPECT_EQ(Count(me, "Sent"), 1);
}

// Of a large file it is finished some time after the click.
TEST_F(SentFolderTest, IndividualCopiesWithTheProgramsOwnCopyOfAFileShowThere) {
    SignIn();
    FileContentHelper::Save("note.txt", "as attached");
    const std::wstring kept = CKeptFiles::Copy(std::filesystem::absolute("note.txt").wstring());
    const auto draft = Write({"bob@example.org"}, "Hello");
    draft->SetAttachmentList({Drafts::File(CCodecConvertHelper::UnicodeToUtf8(kept), "1")});
    draft->SetCreateTime(1'600'000'000);
    draft->SetDraftType(draft_type_individually);
    Services().EMailSendLoop()->SendEMail(draft);
    EXPECT_TRUE(WaitFor([&] { return CountStored() == 1; }));
}

TEST_F(SentFolderTest, TheNextStartFilesWhatWasSentAndSendsTheRest) {
    SignIn();
    std::vector<draft_ptr> drafts;
    for (const std::string name : {"removed", "changed", "filed", "kept"}) {
        FileContentHelper::Save(name, "as sent");
        const auto draft = drafts.emplace_back(Write({name + "@example.org"}, name));
        draft->SetAttachmentList({Drafts::File(name, "1")});
        draft->SetCreateTime(1'600'000'000);
        SetFileTime(name, 1'500'000'000);
        Start(draft);
        Finish(draft);
    }
    ASSERT_TRUE(WaitFor([&] { return CountStored() == 4; }));
    const std::string folder = (*account)->GetFolder();
    const auto unsent = Write({"bob@example.org"}, "was still waiting for its turn");
    Services().EMailDraftManager()->Store(unsent);
    ASSERT_TRUE(Services().EMailDraftManager()->AwaitWrites());
    (*account)->Stop();
    LoopNS::CDbLoop::GetInstance()->Post([drafts] { // these would have ended with the process
        for (const auto& draft : drafts)
            G::TimeoutCheckQueue()->Ack(draft->GetEMailId(), false);
    });
    std::filesystem::remove("removed");
    FileContentHelper::Save("changed", "never sent");
    imap.Save(me, "Sent", WaitForMail("filed@example.org"));

    const auto again = G::ContextManager()->CreateOne(folder);
    const auto isDone = [&](const draft_ptr& draft) {
        return !again->AppRes()->EMailDraftManager()->GetExists(draft->GetEMailId());
    };
    ZQ::Testing::Settle();
    EXPECT_TRUE(PassTimeUntil([&] { return isDone(drafts[2]) && isDone(drafts[3]); }));
    WaitForMail("bob@example.org");
    again->Stop();
    ASSERT_GE(Count(me, "Sent"), 2);
    const std::string printed = imap.Admin({"fetch", "-u", me, "text", "mailbox", "Sent", "subject", "kept"});
    EXPECT_NE(printed.find("13 Sep 2020"), printed.npos);
    EXPECT_EQ(ReadWithPython(printed.substr(printed.find('\n') + 1))["parts"][2]["hex"], ToHex("as sent"));
    WaitForMail("kept@example.org"); // the server delivers in its own time
    EXPECT_EQ(Count("kept@example.org"), 1);
}

// The program may have ended before it heard that its own copy is there.
TEST_F(SentFolderTest, ACopyOfAnEarlierRunDoesNotKeepTheNextMailsFromTheServer) {
    SignIn();
    const auto earlier = Write({"bob@example.org"}, "earlier");
    Start(earlier);
    Finish(earlier);
    ASSERT_TRUE(WaitFor([&] { return CountStored() == 1; }));
    const std::string folder = (*account)->GetFolder();
    (*account)->Stop();
    LoopNS::CDbLoop::GetInstance()->Post(
        [earlier] { G::TimeoutCheckQueue()->Ack(earlier->GetEMailId(), false); });
    imap.Save(me, "Sent", WaitForMail("bob@example.org"));

    const auto again = G::ContextManager()->CreateOne(folder);
    const auto services = again->AppRes();
    ASSERT_TRUE(WaitFor([&] {
        return services->EMailFolderLinkManager()->GetEMailByUniqueIdAndFolder(
                   services->EMailFolderMapping()->GetFolderId(folder_sent), earlier->GetEMailId()) !=
               nullptr;
    }));
    EXPECT_TRUE(PassTimeUntilFiled(*services, earlier));
    const auto next = Drafts::Make(again, me, {"carl@example.org"}, "next");
    services->EMailSendLoop()->SendEMail(next);
    EXPECT_TRUE(PassTimeUntilFiled(*services, next));
    EXPECT_EQ(Count(me, "Sent"), 2);
    again->Stop();
}

// Within the minute in which the server's folder was to show whether it had the first.
TEST_F(SentFolderTest, HoldsAMailThatWasSentAgainAsItWasNotKnownToBeSent) {
    std::atomic<bool> isLost = true;
    SignInThrough([&](std::string& reply) {
        if (isLost && reply.starts_with("250 2.0.0 Ok: queued"))
            reply.clear();
    });
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_failed);
    isLost = false;
    Start(draft);
    EXPECT_EQ(Finish(draft)->GetState(), send_state_sent);
    EXPECT_TRUE(PassTimeUntilFiled(draft));
    EXPECT_EQ(Count(me, "Sent"), 1);
}

// The network may be away during the first minute.
TEST_F(SentFolderTest, AnEarlierRunsMailThatIsMissingThereSaysNothingOfTheServer) {
    SignIn();
    const auto earlier = Write({"bob@example.org"}, "earlier"), next = Write({"carl@example.org"}, "next");
    Services().EMailSentCheckQueue()->Push(earlier, true);
    Services().EMailDraftManager()->Store(earlier);
    ASSERT_TRUE(PassTimeUntilFiled(earlier));
    Start(next);
    Finish(next);
    imap.Save(me, "Sent", WaitForMail("carl@example.org"));
    Services().EMailFolderSyncManager()->ResyncSentbox();
    EXPECT_TRUE(WaitFor([&] { return IsOnServer(next); }));
    ASSERT_TRUE(PassTimeUntilFiled(next));
    EXPECT_EQ(Count(me, "Sent"), 2);
}

// The program may look before the first synchronisation of that minute, as after a night with the lid closed.
TEST_F(SentFolderTest, HoldsTheNextMailsOnceAlthoughTheServersFirstCopyWasNotSeen) {
    SignIn();
    for (const std::string name : {"bob", "carl"}) {
        const auto draft = Write({name + "@example.org"}, "Hello");
        Start(draft);
        Finish(draft);
        imap.Save(me, "Sent", WaitForMail(name + "@example.org"));
        EXPECT_TRUE(PassTimeUntilFiled(draft));
    }
    EXPECT_EQ(Count(me, "Sent"), 2);
}

// Neither the program's own copy nor another program's tells that the server files what is sent.
TEST_F(SentFolderTest, HoldsTheNextMailAfterOneThatLayThereAlready) {
    SignInSpoiling(0, nullptr);
    for (const std::string name : {"uploaded", "answer-lost", "filed-by-another", "last"}) {
        const auto draft = Write({name + "@example.org"}, name);
        losesAnswer = name == "answer-lost";
        Start(draft);
        Finish(draft);
        if (name == "filed-by-another")
            imap.Save(me, "Sent", WaitForMail(name + "@example.org"));
        EXPECT_TRUE(PassTimeUntilFiled(draft)) << name;
        EXPECT_FALSE(losesAnswer) << name;
    }
    EXPECT_EQ(Count(me, "Sent"), 4);
}

TEST_F(SentFolderTest, HoldsNoMailThatThePersonHasMovedOnWithinTheMinute) {
    SignIn();
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    imap.Save(me, "Sent", WaitForMail("bob@example.org"));
    Services().EMailFolderSyncManager()->ResyncSentbox();
    ASSERT_TRUE(WaitFor([&] { return IsOnServer(draft); }));
    const int id = Services().EMailDatabaseManager()->GetEMailByUniqueId(draft->GetEMailId())->contentid;
    Services().EMailActionManager()->MoveToTrash(SentFolderId(), {EMailNS::CEMailContentBeanID(id)});
    ASSERT_TRUE(WaitFor([&] {
        const auto places = Services().EMailFolderLinkManager()->GetEMailLinkList(id);
        return places.size() == 1 && places[0]->GetFolderId() != SentFolderId() && places[0]->GetUID() != 0;
    }));
    EXPECT_TRUE(PassTimeUntilFiled(draft));
    EXPECT_EQ(Count(me, "Sent"), 0);
}

// As one does whose mailbox is full.
TEST_F(SentFolderTest, HoldsAMailThatTheServerHasFirstRefused) {
    SignInSpoiling(1, [](std::string& command) { boost::replace_first(command, "Sent", "None"); });
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    EXPECT_TRUE(PassTimeUntil([&] { return uploads == 1; }));
    for (int minutes = 0; minutes < 15 && !IsFiled(draft); minutes += 3) {
        TimeHelper::SetNow(TimeHelper::Now() + 180);
        WaitFor([&] { return IsFiled(draft); }, 3000); // the queue looks every two seconds
    }
    EXPECT_TRUE(IsFiled(draft));
    EXPECT_EQ(Count(me, "Sent"), 1);
}

TEST_F(SentFolderTest, HoldsARefusedMailAsSoonAsThePersonAsksForNewOnes) {
    SignInSpoiling(2, [](std::string& command) { boost::replace_first(command, "Sent", "None"); });
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    EXPECT_TRUE(PassTimeUntil([&] { return uploads == 1; }));
    EXPECT_TRUE(WaitFor([&] {
        (*account)->UINotifyManager()->onReceiveMail.Fire();
        return IsFiled(draft);
    }));
    EXPECT_EQ(Count(me, "Sent"), 1);
}

TEST_F(SentFolderTest, HoldsAMailDuringWhoseUploadTheLineBroke) {
    SignInSpoiling(2, [](std::string& command) { command.clear(); }); // the mail layer tries twice each time
    const auto draft = Write({"bob@example.org"}, "Hello");
    Start(draft);
    Finish(draft);
    EXPECT_TRUE(PassTimeUntil([&] { return uploads == 2; }));
    ZQ::Testing::Settle();
    TimeHelper::SetNow(TimeHelper::Now() + 90);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(3);
    EXPECT_TRUE(WaitFor([&] { return std::chrono::steady_clock::now() > end; }));
    EXPECT_EQ(uploads, 2) << "a large mail would keep a weak line busy";
    EXPECT_TRUE(PassTimeUntilFiled(draft));
    EXPECT_EQ(Count(me, "Sent"), 1);
}

} // namespace
