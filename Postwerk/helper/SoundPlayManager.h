#pragma once

namespace Varnu {

// Keeps a burst of new mails from ringing for each of them. UI thread.
class ISoundPlayManager {
public:
    virtual ~ISoundPlayManager() = default;
    // False, without a sound, within six seconds of the last one.
    virtual bool PlaySoundFor(int type) = 0;
};

} // namespace Varnu

namespace G {
Varnu::ISoundPlayManager* SoundPlayManager();
} // namespace G
