/*
 * Lets a Python script change a mailbox at random while the account is signed in, then checks that
 * store and badges end up equal to the server. OnServer and Stored turn both sides into sorted
 * lines of the same form, so a plain comparison decides. The test runs against Cyrus, Dovecot and
 * a Dovecot with a short capability list. A seed fixes the script's choices, but not how they fall
 * in time with the account's synchronisation.
 */
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/Postwerk/sync/Tables.h"
#include "tests/mailwire/servers/Cyrus.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <future>
#include <random>

// The same mailbox in another mail program, which does as it likes. DEVICES_CHANGES says how often, and the
// program then looks as rarely as it usually does.

namespace {

using namespace Varnu;
using PluginNS::CEMailFolderSyncManager;

struct Server {
    std::string name;
    int tlsPort;
};

// The parameter names the server, and just one of the two optionals is filled. Script needs only
// the port, so the rest of the test does not care which server it is.
class Devices : public testing::TestWithParam<std::string> {
protected:
    static constexpr const char* kAddress = "devices";

    Devices() {
        if (GetParam() == "Cyrus") {
            m_cyrus.emplace();
            m_cyrus->AddUser(kAddress);
            m_port = m_cyrus->GetTlsPort();
        } else {
            // The other Dovecot announces only these three capabilities, so the client has to do
            // without extensions such as CONDSTORE.
            const bool isModern = GetParam() == "Dovecot";
            m_dovecot.emplace(Dovecot::Options{
                .settings = isModern ? "" : "protocol imap {\n imap_capability = IMAP4rev1 UIDPLUS IDLE\n}"});
            m_port = m_dovecot->GetTlsPort();
        }
    }
    // The interval is static and would otherwise stay at 500 for the tests that follow in this
    // process.
    ~Devices() override { CEMailFolderSyncManager::SetLookInterval(15'000); }

    // Runs Python lines with the second program's connection as `imap`, and gives what they print.
    std::string Script(const std::string& lines) const {
        // Signs in and offers helpers to the lines that follow. A "." as separator in the folder
        // list means that folders lie below the inbox, so "Work" is created as "INBOX.Work";
        // otherwise the prefix is empty. fill gives each mail a random Message-ID, so mails with
        // equal subjects stay distinct.
        static const std::string start = R"py(import imaplib, random, re, sys
def connect():
    imap = imaplib.IMAP4_SSL('localhost', int(sys.argv[1]))
    imap.login(sys.argv[2], 'secret')
    return imap
imap = connect()
prefix = 'INBOX.' if b'"."' in imap.list('""', '*')[1][0] else ''
def folders():
    names = [re.match(rb'.* "?([^"]+)"?$', line).group(1).decode() for line in imap.list('""', '*')[1] if line]
    return sorted(names)
def fill(folder, count):
    for i in range(count):
        imap.append(folder, random.choice([None, '\\Seen', '\\Flagged']), None,
                    b'From: ann@example.org\r\nSubject: %d\r\nMessage-ID: <%d@example.org>\r\n\r\ntext\r\n'
                    % (i, random.getrandbits(60)))
)py";
        // With -c, Python's sys.argv[1] is the first argument after the script, here the port.
        return RunCommand({"python3", "-c", start + lines, std::to_string(m_port), kAddress});
    }

    // As "folder|uid|flags" lines, and a "folder: unread mails" line for its badge. The inbox stands under
    // its name and the others as the program shows them. What is marked as deleted is hidden here.
    std::vector<std::string> OnServer() const {
        // The folder is opened read-only so that looking changes nothing, and an empty one is not
        // asked for its mails. A read and flagged mail with UID 7 in "INBOX.Work" gives "Work|7|5"
        // and adds nothing to the unread count.
        const std::string text = Script(R"py(
for name in folders():
    shown = name[len(prefix):] if name.startswith(prefix) and name != 'INBOX' else name
    print(shown)
    count = int(imap.select('"%s"' % name, readonly=True)[1][0])
    lines = [line.decode() for line in imap.uid('fetch', '1:*', '(UID FLAGS)')[1]] if count else []
    lines = [line for line in lines if '\\Deleted' not in line]
    print('%s: %d' % (shown, sum('\\Seen' not in line for line in lines)))
    for line in lines:
        word = ('\\Seen' in line) + 2 * ('\\Answered' in line) + 4 * ('\\Flagged' in line)
        print('%s|%s|%d' % (shown, re.search('UID (\\d+)', line).group(1), word))
)py");
        return Sorted(text);
    }
    std::vector<std::string> Stored(const ServerAccount& me) const {
        const Tables sql(CGlobalPathManager::GetAppFolderFile(me->GetFolder()));
        // Folder names and mails come from the tables, but the unread counts below come from the
        // folder objects in memory. So a cache that has lost touch with the store fails the
        // comparison as well.
        std::vector<std::string> rows = sql("select m_folderName from emailFolderBean_t");
        for (const std::string& row :
             sql("select m_folderName, emailUID, c.m_flags from emailFolderLinkBean_t join emailFolderBean_t "
                 "f "
                 "on "
                 "f.recordid = folderId join emailContentBean_t c on contentid = emailRecordId"))
            rows.push_back(row);
        for (const auto& folder : me->AppRes()->EMailFolderManager()->GetAll())
            rows.push_back(folder->GetFolderName() + ": " + std::to_string(folder->GetUnseenCount()));
        std::ranges::sort(rows);
        return rows;
    }
    static std::vector<std::string> Sorted(const std::string& text) {
        std::vector<std::string> lines;
        std::istringstream in(text);
        for (std::string line; std::getline(in, line);)
            lines.push_back(line);
        std::ranges::sort(lines);
        return lines;
    }

    std::optional<Dovecot> m_dovecot;
    std::optional<Cyrus> m_cyrus;
    int m_port = 0;
};

// The empty prefix leaves names such as Devices.WhatIsDoneElsewhereShowsByItself/Cyrus.
INSTANTIATE_TEST_SUITE_P(, Devices, testing::Values("Dovecot", "DovecotWithoutCounts", "Cyrus"),
                         [](const auto& info) { return info.param; });

TEST_P(Devices, WhatIsDoneElsewhereShowsByItself) {
    // Without the variable there are 60 changes and a short interval; with it, the interval stays
    // as it is.
    const char* const wish = std::getenv("DEVICES_CHANGES");
    const std::string changes = wish ? wish : "60";
    if (!wish)
        CEMailFolderSyncManager::SetLookInterval(500);
    const char* const given = std::getenv("SEED");
    // SEED repeats the choices of an earlier run, whose seed the trace prints on a failure. The
    // filling uses the seed itself and the changes use seed + 1.
    const unsigned seed = given ? std::stoul(given) : std::random_device()();
    SCOPED_TRACE("seed " + std::to_string(seed));
    Script("random.seed(" + std::to_string(seed) + R"py()
for name in ['Work', 'Private']: imap.create(prefix + name)
for name in folders(): fill('"%s"' % name, 40)
)py");
    const std::string server = "localhost:" + std::to_string(m_port);
    const ServerAccount me(PluginNS::EMailDomainInfo{"", server, "localhost:1", "ssl", "ssl", ""}, kAddress);
    const auto isEqual = [&](const std::vector<std::string>& onServer) {
        return ZQ::Testing::WaitFor([&] { return Stored(me) == onServer; }, 60'000);
    };
    // The first synchronisation must be complete, or a later difference could stem from it and not
    // from the changes.
    ASSERT_TRUE(isEqual(OnServer()));

    // Runs on a thread of its own, so that this one can go on serving the UI and the changes fall
    // into running synchronisations.
    auto done = std::async(std::launch::async, [&] {
        // Of 20 kinds, 0 creates a folder and 1 renames one; on the inbox or Sent, 1 adds a mail
        // as 2 to 4 do. 5 to 11 change \Seen, 12 to 15 \Flagged. 16 takes \Deleted off the whole
        // folder, so hidden mails return. 17 copies, marks and expunges, as a move does; 18 does
        // so without the copy; 19 only marks, so the mails stay on the server but must be hidden
        // here.
        return Script("random.seed(" + std::to_string(seed + 1) + ")\ncount = " + changes + R"py(
def change(i):
    name = random.choice(folders())
    kind = random.randrange(20)
    if kind == 0: return imap.create('%sNew%d' % (prefix, i))
    if kind == 1 and name not in ('INBOX', prefix + 'Sent'):
        return imap.rename('"%s"' % name, '%sRenamed%d' % (prefix, i))
    if kind < 5: return fill('"%s"' % name, 1)
    if int(imap.select('"%s"' % name)[1][0]) == 0: return
    uids = imap.uid('search', None, 'ALL')[1][0].decode().split()
    some = ','.join(random.sample(uids, min(len(uids), random.choice([1, 1, 1, 5]))))
    if kind < 12: imap.uid('store', some, random.choice('+-') + 'FLAGS', '(\\Seen)')
    elif kind < 16: imap.uid('store', some, random.choice('+-') + 'FLAGS', '(\\Flagged)')
    elif kind == 16: imap.uid('store', '1:*', '-FLAGS', '(\\Deleted)')
    else:
        if kind == 17: imap.uid('copy', some, '"%s"' % random.choice(folders()))
        imap.uid('store', some, '+FLAGS', '(\\Deleted)')
        if kind < 19: imap.expunge()
    imap.unselect()
for i in range(count):
    try: change(i)
    except imaplib.IMAP4.abort: imap = connect() # where a folder went while it was open
print('done')
)py");
    });
    ASSERT_TRUE(ZQ::Testing::WaitFor(
        [&] { return done.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }, 600'000));
    // An error other than the caught abort ends the script before it prints this.
    ASSERT_EQ(done.get(), "done\n");
    const auto begin = std::chrono::steady_clock::now();
    // Taken once, as nothing changes on the server any more, so the store has to arrive at exactly
    // this state.
    const auto onServer = OnServer();
    EXPECT_TRUE(isEqual(onServer));
    if (wish)
        std::cout << GetParam() << ": equal "
                  << std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count()
                  << " s after the last of " << changes << " changes\n";
    // set_difference needs both lists sorted, which they are. A read mark that did not arrive
    // shows on both sides: "Work|7|1" is lacking and "Work|7|0" is surplus. The store is read
    // again here, so it may have moved on since the last comparison.
    if (HasFailure()) {
        const auto stored = Stored(me);
        std::vector<std::string> lacking, surplus;
        std::ranges::set_difference(onServer, stored, std::back_inserter(lacking));
        std::ranges::set_difference(stored, onServer, std::back_inserter(surplus));
        ADD_FAILURE() << "lacking " << testing::PrintToString(lacking) << "\nsurplus "
                      << testing::PrintToString(surplus);
    }
    // The tables are checked at rest, not between two writes that belong together.
    StoreAccount::Settle();
    Tables(CGlobalPathManager::GetAppFolderFile(me->GetFolder())).ExpectConsistent();
}

} // namespace
