/*
 * Carries out sign-ins in the background and keeps the resulting token. `StartOAuth` starts a
 * thread whose `Run` obtains a token, saves it, publishes it under the mutex and then tells the
 * callback. `Obtain` prefers the stored refresh token and turns to the browser only when there is
 * none or the provider rejects it. Storage, callback and proxy have to be set before the start, as
 * the thread reads them without a lock.
 */
#include "platform/oauth/Client.h"

#include "platform/mailwire/record/DllJsonData.h"
#include "platform/mailwire/record/Result.h"
#include "platform/oauth/BrowserGrant.h"
#include "platform/oauth/Failure.h"
#include "platform/oauth/TokenRequest.h"

#include <condition_variable>

namespace OAuth {
namespace {

void Pause(std::chrono::milliseconds time, const std::stop_token& stop) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    // The predicate is never true, so only the time or a stop ends the wait.
    std::condition_variable_any().wait_for(lock, stop, time, [] { return false; });
}

} // namespace

Token Client::GetToken() {
    const std::lock_guard lock(m_mutex);
    return m_token;
}

void Client::GetTokenInfo(IDllJsonData** out) {
    if (const Token token = GetToken(); !token.access.empty())
        DllJsonData(json11::Json::object{{"name", token.name}, {"token", token.access}, {"uid", token.uid}})
            .GetJsonData(nullptr, out);
}

void Client::SetSerialization(ISerialization* storage) {
    m_storage = storage;
    Load();
}

void Client::Load() {
    CMiniComPointerT<IDllBuffer> bytes;
    if (!m_storage || !m_storage->Load(bytes.Receive()))
        return;
    const std::lock_guard lock(m_mutex);
    m_token = Token::Parse(std::string(static_cast<const char*>(bytes->GetData()), bytes->GetLength()));
}

void Client::StartOAuth(const char* address) {
    // Stops and joins the previous run. Assigning the new thread directly would start it before
    // the old one had ended, and both would use `m_hasFailed`.
    m_thread = {};
    m_thread =
        std::jthread([this, address = std::string(address)](std::stop_token stop) { Run(stop, address); });
}

void Client::Run(const std::stop_token& stop, const std::string& address) {
    if (m_hasFailed)
        Pause(m_settings.pauseAfterFailure, stop);
    if (stop.stop_requested())
        return;
    CMiniComPointerT<IDllErrorCode> error;
    try {
        const Token token = Obtain(stop, address);
        // Saved before it is published: if saving throws, the run counts as failed and `m_token`
        // stays as it was.
        if (std::string bytes = token.Serialize(); m_storage)
            m_storage->Save(token.name.c_str(), bytes.data(), static_cast<int>(bytes.size()));
        const std::lock_guard lock(m_mutex);
        m_token = token;
    } catch (const std::exception& failure) {
        error = MakeErrorCode(Failed(Mailwire::Fault::Stopped, failure.what()));
    }
    m_hasFailed = static_cast<bool>(error);
    // A stopped run stays silent, so a replaced sign-in doesn't report to the callback.
    if (m_callback && !stop.stop_requested())
        error ? m_callback->OnoAuthFailed(error.Get()) : m_callback->OnoAuthSuccess();
}

Token Client::Obtain(const std::stop_token& stop, const std::string& address) {
    Load(); // another sign-in may have stored a newer one
    if (const Token kept = GetToken(); !kept.refresh.empty()) {
        try {
            return kept.UpdatedBy(RequestToken(
                m_settings, {{"grant_type", "refresh_token"}, {"refresh_token", kept.refresh}}, stop));
        } catch (const InvalidGrant&) {
            // Only this needs the person; a network error must not open the browser.
        }
    }
    // Sets the flag and reads its old value in one step; a second need for the browser fails
    // instead of opening another page.
    if (m_hasOpenedBrowser.exchange(true))
        throw Failure("oauth_no_answer");
    // Starts from an empty token, so nothing of a former person's name or refresh token is carried
    // over.
    return Token().UpdatedBy(RequestToken(m_settings, AskInBrowser(m_settings, address, stop), stop));
}

} // namespace OAuth
