#pragma once

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/Forward.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

namespace Varnu::PluginNS {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// An account with an inbox.
struct ModelTest : testing::Test {
    using Store = StoreAccount::Store;

    CApplicationResource& Services() const { return account.Services(); }

    // Changes a stored mail as the writer would.
    void ChangeMail(int mailId, const std::function<void(EMailNS::CEMailContentBean&)>& change) const {
        account.Write([&](Store& store) {
            auto mail = store.GetEMailContent(mailId);
            change(*mail.GetBean());
            mail.Update();
        });
    }

    // An attachment "a.pdf", unless `shape` changes it.
    void AddPart(
        int mailId, const std::string& partId,
        const std::function<void(EMailNS::CEMailAttachmentPartBean&)>& shape = [](auto&) {}) const {
        EMailNS::CEMailAttachmentPartBean part;
        part.contentid = mailId;
        part.m_partId = partId;
        part.m_key = std::to_string(mailId) + "_" + partId;
        part.localpath = std::to_string(mailId) + "." + partId;
        part.m_mimeType = "application/pdf";
        part.m_fileName = "a.pdf";
        part.m_len = 10;
        shape(part);
        account.Write([&](Store& store) { store.CreateAttachmentPart(part); });
    }

    static std::string Text(const char* id) {
        return CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(id));
    }

    StoreAccount account;
    const int inbox = account.AddFolder("INBOX", 1);
};

// What this member gives for each object of a list.
template <class List, class Member>
auto Each(const List& objects, Member member) {
    std::vector<std::decay_t<std::invoke_result_t<Member, typename List::value_type>>> values;
    for (const auto& object : objects)
        values.push_back(std::invoke(member, object));
    return values;
}

// Takes the place of a service in the accounts that first ask for it while this lives.
template <class Service>
class ServiceInPlace {
public:
    explicit ServiceInPlace(AccountService id) : m_before(CAccountServices::Table()) {
        CAccountServices::Table()[id] = {CAccountServices::Construct<Service>, {}};
    }
    ~ServiceInPlace() { CAccountServices::Table() = m_before; }

private:
    const std::map<AccountService, account_service_t> m_before;
};

} // namespace Varnu::PluginNS
