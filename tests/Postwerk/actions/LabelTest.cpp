// At a server where folders are labels: one mail lies in the inbox, in "All Mail" and under its labels at
// once.
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/mailwire/servers/Provider.h"

#include <gmock/gmock.h>

#include <sstream>

namespace {

using namespace Varnu::PluginNS;
using Actions = CEMailActionManager;
using Ids = Actions::mail_ids_t;

struct provider_t {
    const Provider m_provider;
};

class CLabelMailbox : public provider_t, public CMailbox {
public:
    CLabelMailbox() : CMailbox("sam@example.org", m_provider.GetPort()) {}

    mailbox_t OnServer() const override {
        std::istringstream lines(m_provider.Ask("listing(account)"));
        mailbox_t mails;
        for (std::string line; std::getline(lines, line);)
            mails.insert(line);
        return mails;
    }
};

struct action_t {
    const char* name;
    const char* folder; // in which the person sees the mail
    void (*act)(Actions& actions, const Ids& ids, int folderId);
    mailbox_t expected;
};

void PrintTo(const action_t& action, std::ostream* out) {
    *out << action.name;
}

class Labels : public testing::TestWithParam<action_t> {};

TEST_P(Labels, OfAMailFollowWhatThePersonDoes) {
    CLabelMailbox me;
    me.m_provider.Ask("account.folders.update(Work=Folder('Work', ''))");
    me.m_provider.Ask("account.save('mail', also=['Work'], flags=[chr(92) + 'Flagged'])");
    me.Start();
    for (const char* folder :
         {"Work", "[Gmail]/All Mail", "[Gmail]/Starred", "[Gmail]/Trash", "[Gmail]/Spam"})
        me.Sync(folder);
    ASSERT_EQ(me.InStore(), me.OnServer());

    me.Do(GetParam().folder, "mail", GetParam().act);
    StoreAccount::Settle();
    EXPECT_TRUE(me.BecomesOnServer(GetParam().expected)) << testing::PrintToString(me.OnServer());
    for (const char* folder : {"[Gmail]/Trash", "[Gmail]/Spam", "[Gmail]/Starred"})
        me.Sync(folder);
    EXPECT_EQ(me.InStore(), me.OnServer());
}

INSTANTIATE_TEST_SUITE_P(
    , Labels,
    testing::Values(
        action_t{"DeletedForGood",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); },
                 {}},
        action_t{"LabelRemoved",
                 "Work",
                 [](Actions& a, const Ids& ids, int id) { a.RemoveLabel(ids[0], id); },
                 {"INBOX/mail starred", "[Gmail]/All Mail/mail starred", "[Gmail]/Starred/mail starred"}},
        action_t{"ArchivedFromStarred",
                 "[Gmail]/Starred",
                 [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_allmail, id, ids); },
                 {"Work/mail starred", "[Gmail]/All Mail/mail starred", "[Gmail]/Starred/mail starred"}},
        action_t{"ArchivedFromASearch",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int) { a.MoveToTypedFolder(folder_allmail, 0, ids); },
                 {"Work/mail starred", "[Gmail]/All Mail/mail starred", "[Gmail]/Starred/mail starred"}},
        action_t{"Trashed",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); },
                 {"[Gmail]/Trash/mail starred"}},
        action_t{"MarkedAsSpam",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_junk, id, ids); },
                 {"[Gmail]/Spam/mail starred"}}),
    [](const auto& info) { return info.param.name; });

} // namespace
