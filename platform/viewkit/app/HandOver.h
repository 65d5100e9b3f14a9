#pragma once

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

// The thread sanitizer can't see the lock of Qt's event queue. These tell it that what one thread did before
// it posted an event comes before what the receiver does with it. Other builds get nothing.
namespace Viewkit::HandOver {

#ifdef __SANITIZE_THREAD__
inline void Give(void* thing) {
    __tsan_release(thing);
}
inline void Take(void* thing) {
    __tsan_acquire(thing);
}
#else
inline void Give(void*) {}
inline void Take(void*) {}
#endif

} // namespace Viewkit::HandOver
