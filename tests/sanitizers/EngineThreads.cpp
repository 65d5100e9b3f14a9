// Part of every program that is built with the thread sanitizer. The browser engine's threads hand each other
// strings through locks that the sanitizer can't see, and a suppression that fits those reports would also
// fit races on our own strings. So what these threads read and write is not watched; all other threads are.
#include <cstring>
#include <dlfcn.h>
#include <pthread.h>

extern "C" {
int __interceptor_pthread_create(pthread_t*, const pthread_attr_t*, void* (*)(void*), void*);
void AnnotateIgnoreWritesBegin(const char* file, int line); // and reads
void AnnotateIgnoreWritesEnd(const char* file, int line);
}

namespace {

struct Start {
    void* (*routine)(void*);
    void* argument;
};

void* RunUnwatched(void* given) {
    AnnotateIgnoreWritesBegin(__FILE__, __LINE__);
    const Start start = *static_cast<Start*>(given);
    delete static_cast<Start*>(given);
    void* const result = start.routine(start.argument);
    AnnotateIgnoreWritesEnd(__FILE__, __LINE__);
    return result;
}

// Its name stands in the suppressions.
[[gnu::noinline]] int CreateEngineThread(pthread_t* thread, const pthread_attr_t* attributes, Start* start) {
    return __interceptor_pthread_create(thread, attributes, RunUnwatched, start);
}

} // namespace

extern "C" [[gnu::visibility("default")]] int pthread_create(pthread_t* thread,
                                                             const pthread_attr_t* attributes,
                                                             void* (*routine)(void*),
                                                             void* argument) noexcept {
    Dl_info home{};
    if (dladdr(reinterpret_cast<void*>(routine), &home) && std::strstr(home.dli_fname, "libQt6WebEngineCore"))
        return CreateEngineThread(thread, attributes, new Start{routine, argument});
    return __interceptor_pthread_create(thread, attributes, routine, argument);
}
