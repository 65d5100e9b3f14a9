#include "Postwerk/helper/SoundPlayManager.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"

namespace Varnu {
namespace {

class SoundPlayManagerImpl : public ISoundPlayManager {
public:
    bool PlaySoundFor(int type) override {
        const int now = TimeHelper::Now();
        if (now - m_last < 6)
            return false;
        m_last = now;
        OSCallWrapper::PlayTypedSound(type);
        return true;
    }

private:
    int m_last = 0;
};

} // namespace
} // namespace Varnu

Varnu::ISoundPlayManager* G::SoundPlayManager() {
    static Varnu::SoundPlayManagerImpl manager;
    return &manager;
}
