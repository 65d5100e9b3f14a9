// The program is killed right after a click, and the next start carries out what the server hasn't been told.
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/mailwire/servers/Command.h"

#include <gmock/gmock.h>

#include <csignal>
#include <fstream>
#include <iostream>
#include <random>

namespace {

using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

constexpr const char* kSign = "killed.folder"; // appears when the list shows what was done
const char* const kFolders[] = {"INBOX", "Work", "Archive", "Trash", "Junk"};

// One click with the state of its mail before and after. The act is null where the target's id is
// known just once the program runs.
struct deed_t {
    std::string subject;
    const char* folder;
    const char* marks; // before
    CMailbox::Action act;
    std::string result; // nothing: the mail is gone
};

// Copies the type into the lambda, which is called long after this function has returned.
CMailbox::Action To(int folderType) {
    return [=](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folderType, id, ids); };
}

CMailbox::Action MarkRead(bool isOn) {
    return [=](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, isOn); };
}

void Delete(Actions& actions, const Ids& ids, int folderId) {
    actions.DeleteEMailList(ids, folderId);
}

const deed_t kDeeds[] = {
    {"read", "INBOX", "", MarkRead(true), "INBOX/read read"},
    {"unread", "INBOX", "\\Seen", MarkRead(false), "INBOX/unread"},
    {"star", "INBOX", "", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); },
     "INBOX/star starred"},
    {"move", "INBOX", "", nullptr, "Work/move"},
    {"trash", "INBOX", "", To(folder_trash), "Trash/trash"},
    {"archive", "INBOX", "", To(folder_allmail), "Archive/archive"},
    {"spam", "INBOX", "", To(folder_junk), "Junk/spam"},
    {"delete", "INBOX", "", Delete, ""},
    {"empty", "Trash", "", Delete, ""},
};

// The program that is killed. It runs in a process of its own.
TEST(Killed, DISABLED_Program) {
    class CMailboxHere : public CMailbox {
    public:
        // Has no server of its own: it connects to the port of the parent's line, and the parent
        // is the one that looks at the server.
        CMailboxHere() : CMailbox(CDovecotMailbox::kAddress, 1) {}
        mailbox_t OnServer() const override { return {}; }
    } me;
    const std::string wanted = std::getenv("KILLED_DEED");
    me.Start(std::stoi(std::getenv("KILLED_LINE")));
    // All mails must be in the store before the first click, also the one that is deleted from
    // Trash.
    for (const char* folder : kFolders)
        me.Sync(folder);
    for (const deed_t& deed : kDeeds) {
        if (wanted != "all" && wanted != deed.subject)
            continue;
        me.Do(
            deed.folder, deed.subject,
            deed.act ? deed.act : [work = me.FolderId("Work")](Actions& a, const Ids& ids, int id) {
                a.MoveToFolder(id, ids, work);
            });
    }
    StoreAccount::Settle();
    // Written under another name and then renamed, which happens in one step. The parent therefore
    // can't find the sign without the folder's name in it.
    std::ofstream("killed.part") << me.Context()->GetFolder() << std::endl;
    std::filesystem::rename("killed.part", kSign);
    // Stays alive to be killed, but ends by itself after a minute if that doesn't happen.
    WaitFor([] { return false; }, 60'000);
}

void KillAfter(const std::string& wanted, std::chrono::milliseconds delay) {
    SCOPED_TRACE(wanted + " " + std::to_string(delay.count()));
    CDovecotMailbox me;
    mailbox_t expected{"INBOX/keep"};
    me.Save("INBOX", "keep");
    for (const deed_t& deed : kDeeds) {
        me.Save(deed.folder, deed.subject, deed.marks);
        const bool isDone = wanted == "all" || wanted == deed.subject;
        // A mail whose deed isn't wanted stays as it was saved. The one mark in the table is
        // \Seen, so a mark here means read: "unread" is then expected as "INBOX/unread read".
        if (!isDone)
            expected.insert(deed.folder + ("/" + deed.subject) + (*deed.marks ? " read" : ""));
        else if (!deed.result.empty())
            expected.insert(deed.result);
    }
    // A sign left by an earlier round would end the wait at once, and the program would be killed
    // before its click.
    std::filesystem::remove(kSign);
    setenv("KILLED_DEED", wanted.c_str(), 1);
    setenv("KILLED_LINE", std::to_string(me.GetLine().GetPort()).c_str(), 1);
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    // With the shard variables of a divided run the child might leave its single test to another
    // shard and do nothing.
    Process program({"env", "-u", "GTEST_TOTAL_SHARDS", "-u", "GTEST_SHARD_INDEX", self,
                     "--gtest_also_run_disabled_tests", "--gtest_filter=Killed.DISABLED_Program"});
    ASSERT_TRUE(WaitFor([] { return std::filesystem::exists(kSign); }, 120'000));
    std::this_thread::sleep_for(delay);
    // SIGKILL can't be caught, so the program gets no chance to finish or tidy up. Wait makes sure
    // it is gone before its folder is opened again.
    kill(program.GetId(), SIGKILL);
    program.Wait();

    std::string folder;
    std::getline(std::ifstream(kSign), folder);
    // Starts on the folder of the killed program, where the clicks are noted that the server may
    // not know yet.
    me.StartAgain(folder);
    EXPECT_TRUE(me.BecomesOnServer(expected)) << testing::PrintToString(me.OnServer());
    for (const char* name : kFolders)
        me.Sync(name);
    EXPECT_EQ(me.InStore(), expected);
}

TEST(Killed, TheNextStartDoesTheRest) {
    KillAfter("all", {});
    if (!std::getenv("LONG_TESTS"))
        return;
    for (int round = 0; round < 5 && !HasFailure(); ++round)
        for (const deed_t& deed : kDeeds) {
            // The delays are 0, 1, 4, 9 and 16 milliseconds, so the kill falls at different points
            // of the delivery, 45 times in all for nine deeds.
            KillAfter(deed.subject, std::chrono::milliseconds(round * round));
            std::clog << "killed after " << deed.subject << "\n";
        }
}

} // namespace
