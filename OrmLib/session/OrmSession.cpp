/*
 * Keeps one bean container per thread: the outermost COrmSession creates and removes it, while
 * inner ones leave m_owned null and change nothing.
 */
#include "OrmLib/session/OrmSession.h"

#include <memory>

namespace ZQ::ORM {

namespace {

thread_local std::unique_ptr<COrmSessionContainer> s_session_tls_instance;

} // namespace

COrmSession::COrmSession() {
    if (s_session_tls_instance)
        return;
    s_session_tls_instance = std::make_unique<COrmSessionContainer>();
    m_owned = s_session_tls_instance.get();
}

COrmSession::~COrmSession() {
    // On another thread the pointers differ, so that thread's container stays.
    if (m_owned && m_owned == s_session_tls_instance.get())
        s_session_tls_instance.reset();
}

COrmSessionContainer* COrmSession::CurrentSession() {
    return s_session_tls_instance.get();
}

} // namespace ZQ::ORM
