/*
 * Runs the real program as a child process against a local IMAP server, with invitations coming in
 * all the while, and checks that each becomes a row in calendar.db. The fixture settles and stops
 * the account within the test before the program starts, and then looks at the account's folder
 * from outside. Between batches the test either cuts the connections or ends the program, politely
 * or at once, and starts it again.
 */
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/Postwerk/sync/Tables.h"
#include "tests/mailwire/servers/WaitUntil.h"

#include <gmock/gmock.h>

#include <csignal>
#include <random>

namespace {

using namespace std::chrono_literals;

// The number goes into both Message-ID and UID, so no two mails share a meeting and rows can be
// counted against mails.
std::string Invitation(int number) {
    const std::string id = std::to_string(number);
    return "From: ann@example.org\r\nSubject: " + id + "\r\nMessage-ID: <" + id +
           "@meet>\r\nMIME-Version: 1.0\r\nContent-Type: multipart/alternative; boundary=b\r\n\r\n"
           "--b\r\nContent-Type: text/plain\r\n\r\nCome\r\n"
           "--b\r\nContent-Type: text/calendar; method=REQUEST\r\n\r\n"
           "BEGIN:VCALENDAR\r\nVERSION:2.0\r\nMETHOD:REQUEST\r\nBEGIN:VEVENT\r\nUID:meeting-" +
           id +
           "\r\nDTSTAMP:20260301T090000Z\r\nDTSTART:20300317T100000Z\r\nDTEND:20300317T110000Z\r\n"
           "ORGANIZER:mailto:ann@example.org\r\nSUMMARY:" +
           id + "\r\nEND:VEVENT\r\nEND:VCALENDAR\r\n--b--\r\n";
}

// The program as a person starts it, with an empty inbox. The account is a listed one.
class Invitations : public testing::Test {
protected:
    static constexpr const char* kAddress = "invited@example.org";

    Invitations() {
        StoreAccount::Settle();
        (*m_account)->Stop();
        m_folder = Varnu::CGlobalPathManager::GetAppFolderFile((*m_account)->GetFolder());
        Start();
    }

    void Start() { m_program.emplace(std::vector<std::string>{PROGRAM}); }
    // Waits for the old process to end, so that the next Start doesn't run beside it.
    void End(int signal) {
        kill(m_program->GetId(), signal);
        m_program->Wait();
        m_program.reset();
    }
    void CutLines() const {
        try {
            m_imap.Admin({"kick", kAddress});
        } catch (const std::exception&) { // it has none
        }
    }
    int CountMeetings() const {
        return std::stoi(Tables(m_folder, "calendar.db")("select count(*) from emailMeetingBean_t").at(0));
    }

    Dovecot m_imap{{.settings = "ssl = no"}};
    // Members are initialised in this order: the port needs m_imap, and m_account needs this.
    const std::string m_server = "127.0.0.1:" + std::to_string(m_imap.GetPort());
    std::optional<ServerAccount> m_account{
        std::in_place, Varnu::PluginNS::EMailDomainInfo{"", m_server, m_server, "", "", ""}, kAddress};
    std::filesystem::path m_folder;
    std::optional<Process> m_program;
};

// INVITATION_MINUTES=10 spreads 500 invitations over that time.
TEST_F(Invitations, AreAllInTheCalendarAfterQuitsAndCutLines) {
    const char* const minutes = std::getenv("INVITATION_MINUTES");
    // Ten minutes for 500 mails make a pause of 1200 ms. Without the variable, 60 mails in batches
    // of 20 meet three disturbances.
    const int count = minutes ? 500 : 60, perDisturbance = minutes ? 10 : 20;
    const auto pause = minutes ? std::chrono::milliseconds(std::atoi(minutes) * 60'000 / count) : 0ms;
    const unsigned seed = std::random_device()();
    // A failure names the seed, from which the same disturbances follow.
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    for (int sent = 0; sent < count;) {
        for (int i = 0; i < perDisturbance; ++i, ++sent) {
            m_imap.Put(kAddress, "INBOX", Invitation(sent), "", std::time(nullptr));
            std::this_thread::sleep_for(pause);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(random() % 2000));
        if (const int kind = int(random() % 3); kind == 0) {
            CutLines();
        } else {
            End(kind == 1 ? SIGTERM : SIGKILL);
            Start();
        }
    }
    EXPECT_TRUE(WaitUntil([&] { return CountMeetings() == count; }, 60s)) << CountMeetings();
    End(SIGTERM);
    // Counted again after an orderly end, which may neither lose nor add a row.
    EXPECT_EQ(CountMeetings(), count);
}

} // namespace
