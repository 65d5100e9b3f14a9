#include "DllUIWrapper/helper/FileContentHelper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "tests/Postwerk/send/Sender.h"

#include <filesystem>

using namespace Varnu;
using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

namespace {

enum class Server { FilesNothing, FilesACopy, FilesACopyThatIsNotSeenInTime };

class SentFolderTest : public SenderTest, public testing::WithParamInterface<Server> {
protected:
    ~SentFolderTest() override { TimeHelper::SetNow(0); }

    int CountStored() {
        return Services().EMailFolderLinkManager()->GetEMailLinkCountByFolder(SentFolderId());
    }
    bool IsOnServer(const draft_ptr& draft) {
        return Services().EMailFolderLinkManager()->GetEMailByUniqueIdAndFolder(
                   SentFolderId(), draft->GetEMailId()) != nullptr;
    }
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
    ASSERT_TRUE(WaitFor([&] {
        TimeHelper::SetNow(TimeHelper::Now() + 1);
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

} // namespace
