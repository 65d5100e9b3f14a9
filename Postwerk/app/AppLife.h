#pragma once

#include "platform/viewkit/Application.h"

#include <boost/shared_ptr.hpp>

namespace Varnu {

class CAtExitManager;

// Starts what needs the running program, and ends everything in order.
class CAppLifeImpl : public CBaseMiniComImplT<CAppLifeImpl, ZQ::UI::INativeApplicationLife> {
public:
    explicit CAppLifeImpl(const boost::shared_ptr<CAtExitManager>& atExit) : m_atExit(atExit) {}

    void OnApplicationDidFinishLaunching() override;
    void OnApplicationWillTerminate() override;

    // Asks about what is unsaved, and gives what is being sent some seconds.
    static bool MayQuit();
    // Lets the loops store what waits in them, then stops the accounts.
    static void FinishWork();

private:
    boost::shared_ptr<CAtExitManager> m_atExit;
};

} // namespace Varnu
