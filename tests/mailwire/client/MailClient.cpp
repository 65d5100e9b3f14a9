/*
 * Turns the callbacks of the mail library into futures. An operation makes a promise, moves it
 * into a callback object and returns the future, which is set when the library reports. Sign-ins
 * belong to no single request, so a callback of their own collects them under its own mutex until
 * the test asks.
 */
#include "tests/mailwire/client/MailClient.h"

#include "platform/json11/Json.h"

#include <mutex>

using json11::Json;

// Gives an empty vector for null and for a record that is no list, so callers can loop without a
// check.
std::vector<Record> Items(IDllJsonData* list) {
    std::vector<Record> items;
    CMiniComPointerT<IDllList> all;
    if (!list || !list->GetList(all.Receive()))
        return items;
    // An item is received straight into a new Record at the end, so the order is that of the list.
    for (int i = 0; i < all->GetCount(); ++i)
        all->GetItem(i, items.emplace_back().ReceiveVoid());
    return items;
}

std::string Dump(IDllJsonData* record) {
    CMiniComPointerT<IDllStringA> text;
    return record && record->Dump(text.Receive()) ? text->GetCString() : "";
}

// Needs an error object for a success too, which is told by codes of 0.
Outcome::Outcome(IDllErrorCode* error) : code(error->GetCode()), response(error->GetResponseCode()) {
    error->GetData(detail.Receive());
}

// Both servers get the same user, password and kind of connection; only the address differs. With
// tls and without oauth, "sock" is "ssl" and "auth" is empty. The JSON library escapes quotes in a
// password.
std::string Settings::ToJson() const {
    const auto server = [this](const std::string& address) {
        return Json::object{{"address", address},
                            {"sock", tls ? "ssl" : ""},
                            {"auth", oauth ? "oauth2" : ""},
                            {"email", user},
                            {"pwd", password}};
    };
    return Json(Json::object{{"imap", server(imapAddress)}, {"smtp", server(smtpAddress)}}).dump();
}

// The mutex lets the library report while the test reads, which is also why Get returns a copy.
class MailClient::AuthCallback : public CBaseMiniComImplT<AuthCallback, IEMailAuthCb> {
public:
    void OnAuthError(IDllErrorCode* error) override {
        const std::lock_guard lock(m_mutex);
        m_signIns.failures.emplace_back(error);
    }
    void OnAuthed() override {
        const std::lock_guard lock(m_mutex);
        ++m_signIns.succeeded;
    }
    void OnSecureLine(const char*) override {}
    SignIns Get() const {
        const std::lock_guard lock(m_mutex);
        return m_signIns;
    }

private:
    mutable std::mutex m_mutex;
    SignIns m_signIns;
};

MailClient::MailClient(CMiniComPointerT<IEMailSolution> solution)
    : m_solution(std::move(solution))
    , m_auth(new AuthCallback) {
    // Set before the start, so that no sign-in goes uncounted.
    m_solution->SetAuthCallback(m_auth.Get());
    m_solution->Start();
    m_solution->GetMailLib(m_lib.Receive());
    m_solution->CreateSender(m_sender.Receive());
}

MailClient::~MailClient() {
    // Runs before the members are released, so the callback and the libraries still exist while
    // the solution stops.
    m_solution->Stop();
}

std::future<Outcome> MailClient::Start(const Request& request) {
    std::promise<Outcome> promise;
    // Taken before the promise is moved away, as the local one has no state afterwards. A callback
    // that is destroyed uncalled breaks the promise, and get() then throws.
    std::future<Outcome> outcome = promise.get_future();
    request(*m_lib, new Receiver(promise));
    return outcome;
}

namespace {

class BytesReceiver : public CBaseMiniComImplT<BytesReceiver, ICommonSyncBinaryCallback> {
public:
    explicit BytesReceiver(std::promise<Outcome>& promise) : m_promise(std::move(promise)) {}
    void OnSync(IDllErrorCode* error, IDllBuffer* data) override {
        Outcome outcome(error);
        // Copied by length, so zero bytes within an attachment are kept and the buffer is not
        // needed after the callback.
        outcome.bytes.assign(static_cast<const char*>(data->GetData()), data->GetLength());
        m_promise.set_value(outcome);
    }

private:
    std::promise<Outcome> m_promise;
};

} // namespace

std::future<Outcome> MailClient::StartDownload(const char* folder, unsigned uid, const char* partId,
                                               const char* charset, ICommonProgressCallback* progress,
                                               bool attachment) {
    std::promise<Outcome> promise;
    std::future<Outcome> outcome = promise.get_future();
    m_lib->Download(folder, uid, partId, "", charset, new BytesReceiver(promise), progress, attachment);
    return outcome;
}

CMiniComPointerT<ISenderEMail> MailClient::CreateMail() {
    CMiniComPointerT<ISenderEMail> mail;
    m_sender->CreateSenderEMail(mail.Receive());
    return mail;
}

std::future<Outcome> MailClient::StartSend(ISenderEMail& mail, ICommonProgressCallback* progress) {
    std::promise<Outcome> promise;
    std::future<Outcome> outcome = promise.get_future();
    m_sender->Send(&mail, new Receiver(promise), progress);
    return outcome;
}

MailClient::SignIns MailClient::GetSignIns() const {
    return m_auth->Get();
}
