#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "OrmLib/orm/Database.h"

namespace Varnu::PluginNS::EMailNS {

// A database of an account. It gives its beans the account's context, and tells the person when the file
// fails. Every bean class with hooks has CBaseContextObject as its first base.
class CEMailDatabase : public ZQ::ORM::CDatabase, public CBaseContextObject {
public:
    explicit CEMailDatabase(const boost::shared_ptr<CEMailContext>& context) : CBaseContextObject(context) {}

    // Opens or makes the file of that name in the account's private folder.
    void OpenPrivateFile(const std::string& name);

    // For a reader whose writer may have failed, with its beans registered. Without a file of at least that
    // version it stands for an empty one, so that the windows work on and lead to the other accounts.
    void OpenPrivateFileOrEmpty(const std::string& name, int version);

    void OnBeanLoad(const std::string& table, void* bean) override;
    void OnBeanCreated(const std::string& table, void* bean) override;
    void OnFileFailure(ZQ::ORM::FileFailure failure) override;
    // For an opening that has failed, perhaps for another reason than those: the account won't work.
    void OnOpeningFailed();

private:
    bool m_troubled = false;
};

} // namespace Varnu::PluginNS::EMailNS
