/*
 * Checks that mail which arrives later still gets into the store after the text of another mail
 * has made the server end the connection.
 */
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"

#include <gtest/gtest.h>

namespace {

// Such a server allows one connection only, over which all the rest has to go as well.
TEST(ATextThatMakesTheServerHangUp, KeepsNoNewMailAway) {
    CProviderMailbox me(CProviderMailbox::kPlainFolders);
    me.m_provider.Ask("account.save('poison')");
    me.m_provider.Ask("setattr(account, 'max', 1)");
    // Only the fetch of body part 1 is answered with BYE; other commands go through.
    me.m_provider.Ask("setattr(account, 'on_command', lambda s, name, args: "
                      "'BYE Internal error' if name == 'UID FETCH' and 'PEEK[1]' in args else None)");
    me.Start();
    // Do serves to find the mail's id and folder here; the text is requested directly from the
    // queue.
    me.Do("INBOX", "poison", [&](Actions&, const Ids& ids, int folderId) {
        me.Context()->AppRes()->EMailTextRequestQueue()->Push(*ids.begin(), folderId);
    });
    me.m_provider.Ask("account.save('later')");
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return me.InStore().contains("INBOX/later"); }, 90'000));
}

} // namespace
