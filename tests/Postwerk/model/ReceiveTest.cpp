/*
 * Takes one mail through the whole path of receiving: the server stores it, a command fetches it,
 * the model offers its summary and cleaned text, and the full-text search finds it by a word of
 * its quote. The stages finish in their own time, so the test waits for one before it asks about
 * the next.
 */
#include "tests/Postwerk/model/ModelTest.h"

#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/SyncedAccount.h"

#include <future>

namespace Varnu::PluginNS {
namespace {

using testing::HasSubstr;
using testing::Not;
using ZQ::Testing::WaitFor;

// Nobody watches the Sent folder: only the command fetches from there.
TEST(ReceiveAll, FetchesAMailThatIsThenCleanedAndFoundByItsQuote) {
    const Dovecot imap;
    const SyncedAccount me(imap, "me@example.org");
    imap.Save("me@example.org", "Sent",
              SimpleMail("answer",
                         "<p onclick=x()>Agreed</p><blockquote type=cite>明天在北京开会</blockquote>",
                         "MIME-Version: 1.0\r\nContent-Type: text/html; charset=utf-8\r\n"));
    CEMailAllNewEMail::GetAllNewEMails();
    ASSERT_TRUE(WaitFor([&] { return me.MailId("answer", "Sent") != 0; }));

    const auto mail = me.Services().EMailInfoManager()->GetEMail(me.MailId("answer", "Sent"));
    // The summary leaves the quote out: the body goes on after "Agreed", and the comparison is
    // exact.
    ASSERT_TRUE(WaitFor([&] { return mail->GetSummary() == "Agreed"; }));
    EXPECT_THAT(mail->GetTextPart()->GetText(),
                testing::AllOf(HasSubstr("data-quoted"), Not(HasSubstr("x()"))));
    // The index may lag behind the mail, so a query with another result is repeated. A promise can
    // be set once, hence a new one for each try, shared with the callback so that it lives until
    // the answer.
    EXPECT_TRUE(WaitFor([&] {
        const auto hits = std::make_shared<std::promise<std::vector<std::string>>>();
        me.Services().EMailFullTextSearchDatabase()->Query({{"keyword", "北京"}, {"from", "ann@example.org"}},
                                                           1,
                                                           [hits](const auto& ids) { hits->set_value(ids); });
        return hits->get_future().get() == std::vector{std::to_string(mail->GetRecordId())};
    }));
}

} // namespace
} // namespace Varnu::PluginNS
