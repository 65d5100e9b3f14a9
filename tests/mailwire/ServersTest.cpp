/*
 * Sends one mail with curl over TLS through Postfix, signed in with a token, and looks for its
 * text in the recipient's mailbox in Dovecot.
 */
#include "tests/mailwire/servers/Postfix.h"
#include "tests/mailwire/servers/WaitUntil.h"

#include <gtest/gtest.h>

// The two servers stand for the outside world in the other tests.
TEST(Servers, MailSentThroughPostfixArrivesInDovecot) {
    const Dovecot dovecot;
    const Postfix postfix(dovecot);
    RunCommand({"curl", "-sSg", "--cacert", Dovecot::GetTrustFile(),
                "smtps://127.0.0.1:" + std::to_string(postfix.GetTlsPort()) + "/[127.0.0.1]", "-u",
                "anna:", "--oauth2-bearer", Dovecot::MakeToken("anna"), "--mail-from", "anna@example.org",
                "--mail-rcpt", "bob@example.org", "-T", "-"},
               "Subject: hello\r\n\r\nfrom anna\r\n");
    // Postfix takes a mail before it delivers it, so the mailbox is asked again until the text
    // turns up.
    EXPECT_TRUE(WaitUntil([&] {
        return dovecot.Admin({"fetch", "-u", "bob@example.org", "text", "all"}).find("from anna") !=
               std::string::npos;
    }));
}
