/*
 * Opens database files in the account's private folder, gives beans the account's context as they
 * are loaded or created, and reports file failures to CEMailDatabaseLifeCycle. m_troubled ties the
 * two failure hooks together, so that a failed opening adds no second report.
 */
#include "Postwerk/email/store/EMailDatabase.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/email/store/EMailDatabaseLifeCycle.h"

namespace Varnu::PluginNS::EMailNS {

namespace {

std::string PathOf(CEMailContext& context, const std::string& name) {
    const auto services = context.AppRes();
    // As a database error, a stopped account takes the same way as a file that won't open.
    if (!services)
        throw ZQ::ORM::CDatabaseError("database error: the account has stopped");
    return CCodecConvertHelper::UnicodeToUtf8(services->PathManager()->GetFileInPrivateFolder(name));
}

} // namespace

void CEMailDatabase::OpenPrivateFile(const std::string& name) {
    Open(PathOf(*GetContext(), name), false);
}

void CEMailDatabase::OpenPrivateFileOrEmpty(const std::string& name, int version) {
    for (const bool readOnly : {false, true}) {
        GuardedCall([&] { Open(PathOf(*GetContext(), name), readOnly); });
        // The version decides, not the opening itself. If 4 is asked for, a file of version 3 is
        // passed over and one of version 5 is taken.
        if (int found = 0; QueryDatabaseVersion(&found) && found >= version)
            return;
    }
    // An in-memory database starts without tables, so the model is created from the registered
    // beans.
    Open(":memory:", false);
    CreateModel();
}

void CEMailDatabase::OnBeanLoad(const std::string&, void* bean) {
    // A cast from void* doesn't adjust the address, so this base has to lie at the very start of
    // the bean.
    if (bean)
        static_cast<CBaseContextObject*>(bean)->SetContext(GetContext());
}

void CEMailDatabase::OnBeanCreated(const std::string& table, void* bean) {
    OnBeanLoad(table, bean);
}

void CEMailDatabase::OnOpeningFailed() {
    // OnFileFailure may already have reported the more exact cause.
    if (!m_troubled)
        OnFileFailure(ZQ::ORM::FileFailure::Unwritable);
}

void CEMailDatabase::OnFileFailure(ZQ::ORM::FileFailure failure) {
    m_troubled = true;
    using enum ZQ::ORM::FileFailure;
    CEMailDatabaseLifeCycle::OnTrouble(GetContext(), failure == Damaged ? DatabaseTrouble::Damaged
                                                     : failure == Full  ? DatabaseTrouble::Full
                                                                        : DatabaseTrouble::Unwritable);
}

} // namespace Varnu::PluginNS::EMailNS
