#pragma once

#include "kernel/DataObjects.h"

inline constexpr const char* kFaceFetchId = "com.zorvan.plugin.avatar.gravatar";

struct ZORVAN_API IGotAvatarBufferCallback : IMiniComBase {
    // An image file's bytes, or null. On one of the plug-in's threads.
    virtual void OnGotAvatarBuffer(IDllBuffer* image) = 0;
};

// Finds the picture that shows the person behind a mail address. No call waits. A callback comes once, unless
// the component is destroyed first.
struct ZORVAN_API IFaceFetch : IMiniComBase {
    // The package that keeps what was found; without one nothing is kept. Before the first lookup.
    virtual void SetCacheFileFullPath(const wchar_t* fullPath) = 0;
    // What is kept, a company's logo or icon, the avatar service's picture, or else the name's first letter.
    virtual void GetGravatarAsync(const wchar_t* displayName, const char* email,
                                  IGotAvatarBufferCallback* callback) = 0;
    // Asks the avatar service alone.
    virtual void GetAvatarFromWebsite(const char* email, IGotAvatarBufferCallback* callback) = 0;
};

// Which of the look's colours, "avatar_1" to "avatar_6", a letter stands on. The packaged letters follow it
// too.
constexpr int AvatarColorOf(wchar_t letter) {
    return letter % 6 + 1;
}
