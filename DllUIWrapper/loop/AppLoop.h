#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/loop/LoopInstance.h"

namespace Varnu {

namespace LoopNS {

// The application loop: background work that is neither file work nor database writing. Posters call Check
// first.
class CDbLoop : public CSingletonSupportT<CDbLoop>, public CLoopInstance {
public:
    CDbLoop() : CLoopInstance("loop.app") {}
};

} // namespace LoopNS

// Begins and ends the application loop, for the shell.
class CAppLoop {
public:
    static void Init() { LoopNS::CDbLoop::GetInstance()->Init(); }
    static void Stop() { LoopNS::CDbLoop::GetInstance()->GetLoop()->End(); }
};

} // namespace Varnu
