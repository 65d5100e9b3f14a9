/*
 * Checks which forms close when an account is deleted. Two forms are shown, one with the context 7
 * and one with none, and onContextDeleted is fired with different ids: 3 closes neither as far as
 * the first form shows, 7 closes the first form only, and -1 closes the one without an account.
 */
#include "Postwerk/context/BaseAppXmlForm.h"
#include "platform/viewkit/Testing.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

using namespace Varnu;

namespace {

class CDraftForm : public UI::CBaseAppXmlFormT<CDraftForm> {
public:
    explicit CDraftForm(const boost::shared_ptr<CEMailContext>& context)
        : CBaseAppXmlFormT("test/draft.xml", context) {}
    // Refuses to close unless forced, so a form that goes away here was closed by force, past any
    // objection of its own.
    void Closing(bool& cancel) override { cancel = !m_forceClose; }
};

} // namespace

TEST(BaseAppXmlForm, ClosesWithItsAccountOnly) {
    ZQ::Testing::AddLayout("test/draft.xml", R"(<window width="100" height="100"/>)");
    const auto ofAccount = boost::make_shared<CDraftForm>(boost::make_shared<CEMailContext>(7));
    const auto ofNone = boost::make_shared<CDraftForm>(nullptr);
    for (const auto& form : {ofAccount, ofNone}) {
        form->BuildUI();
        form->Show();
    }
    const auto fire = [](int contextId) {
        G::GlobalNotificationManager()->onContextDeleted.Fire(contextId);
        ZQ::Testing::Settle();
    };
    fire(3);
    EXPECT_TRUE(ofAccount->GetNativeWindow());
    fire(7);
    EXPECT_FALSE(ofAccount->GetNativeWindow());
    EXPECT_TRUE(ofNone->GetNativeWindow());
    fire(-1);
    EXPECT_FALSE(ofNone->GetNativeWindow());
}
