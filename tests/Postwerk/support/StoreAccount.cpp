/*
 * Builds a mail account for tests straight in its on-disk stores. The constructor empties the
 * account's folder, starts a context on it and waits for rest. Rows are written by tasks on the
 * write loop, and Settle then waits for that loop first and the UI loop second, since a finished
 * write may still have news for the UI.
 */
#include "tests/Postwerk/support/StoreAccount.h"

#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

using namespace Varnu;
using namespace Varnu::PluginNS::EMailNS;

namespace {

// The flag is shared with the posted closure, so one that runs after the wait has given up still
// writes to live memory.
void RunOutUI() {
    const auto done = std::make_shared<bool>(false);
    UILoop::Post([done] { *done = true; });
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return *done; }));
}

} // namespace

StoreAccount::StoreAccount(const std::string& address,
                           const std::function<void(const std::filesystem::path&)>& prepare)
    : m_folder(PathUtils::Combine(CGlobalPathManager::GetAppDataFolder(), address)) {
    // Old rows would clash with m_lastUid, which starts at 0 again with each object.
    std::filesystem::remove_all(m_folder);
    std::filesystem::create_directories(m_folder);
    // Must stand between emptying the folder and creating the context: earlier the files would be
    // wiped, later the start would not see them.
    if (prepare)
        prepare(m_folder);
    m_context = G::ContextManager()->CreateTmpContext();
    m_context->EMailAccountManager()->SetInfo({address, "password", ""});
    G::ContextManager()->UpdateContext(m_context);
    RunOutUI();
    Settle();
}

StoreAccount::~StoreAccount() {
    Settle();
    G::ContextManager()->Delete(m_context);
    Settle();
    for (const auto& window : CDllApplication::GetWindows())
        if (std::string(window->GetId()) == "tray_error") // it puts off quitting, also in the next test
            window->Close(0);
    Settle();
    // The services may be gone after the deletion, hence the test.
    if (const auto services = m_context->AppRes())
        services->ContinueStop(); // without the second of grace
}

void StoreAccount::Write(const std::function<void(Store&)>& task) const {
    // The packaged task keeps an exception for the caller. It lives on this stack and is posted by
    // reference, so this function must not return before done.wait() has.
    std::packaged_task<void()> run([&] { task(*Services().EMailDatabaseWriteManager()); });
    auto done = run.get_future();
    CEMailWriteDatabaseLoop::GetInstance()->Check();
    CEMailWriteDatabaseLoop::GetInstance()->SafePost(std::ref(run));
    done.wait();
    Settle();
    // Rethrows only after Settle, so the account is at rest even when the task has failed.
    done.get();
}

void StoreAccount::Settle() {
    ASSERT_TRUE(CEMailWriteDatabaseLoop::GetInstance()->RunOut(std::chrono::minutes(2)));
    RunOutUI();
}

int StoreAccount::AddFolder(const std::string& name, int type) const {
    int id = 0;
    Write([&](Store& store) {
        auto folder = store.CreateFolderByName(name);
        folder->SetFolderName(name, name);
        folder->m_folderType = type;
        folder.Update();
        id = folder->recordid;
    });
    return id;
}

int StoreAccount::AddMail(const Mail& mail) {
    int id = 0;
    Write([&](Store& store) { id = AddMail(store, mail); });
    return id;
}

int StoreAccount::AddMail(Store& store, const Mail& mail) {
    const unsigned int uid = ++m_lastUid;
    const std::string me = m_context->EMailAccountManager()->GetAccount();
    auto group = mail.groupId ? store.QueryEMailGroupById(mail.groupId) : store.CreateEMailGroup();
    auto sender = store.GetOrCreatePureEMailAddress(mail.from);

    CEMailContentBean row;
    row.SetFlags(mail.flags);
    row.groupid = group->groupid;
    row.uniqueId = row.m_messageID = std::to_string(uid) + "@example.org";
    // Without a date, mails lie a minute apart in the order of adding: UID 1 gets 1700000060, UID
    // 2 gets 1700000120.
    row.m_createDate = row.m_date = row.serverdate = mail.date ? mail.date : 1'700'000'000 + 60 * uid;
    // Date in the upper 32 bits, UID in the lower, so equal dates are ordered by UID. The cast
    // comes before the shift, which would overflow 32 bits.
    row.display_priority = static_cast<unsigned long long>(row.serverdate) << 32 | uid;
    row.m_subject = mail.subject;
    // The account's own mails carry 0 here, though the sender's row is still linked below.
    row.fromaddressId = mail.from == me ? 0 : sender->addressid;
    EMailAddressMetaInfo(mail.from, "").GetBuffer(row.m_from);
    EMailAddressMetaInfoList to;
    to.Add(me, "");
    to.GetBuffer(row.m_to);
    const auto stored = store.CreateEMailContent(row);
    store.CreateFolderLinkItem(stored->contentid, mail.folderId, uid);
    group->AddEMail(stored);
    group.Update();

    auto text = store.GetOrCreateEMailTextPart(stored->contentid);
    text->m_partId = "1";
    text->m_mimeType = "text/html";
    text->m_text = mail.text;
    text.Update();

    CEMailAddressLinkBean link;
    link.addressid = sender->addressid;
    link.contentid = stored->contentid;
    store.CreateAddressLink(link);
    sender->m_latestemailId = stored->contentid;
    sender->m_latestemail = stored->serverdate;
    // Counted after the mail and its address link are stored, so the new mail can be in it.
    sender->m_unseencount = store.GetUnseenCountForFrom(sender->addressid);
    sender.Update();
    return stored->contentid;
}
