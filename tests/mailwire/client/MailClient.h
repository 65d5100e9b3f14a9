/*
 * Lets tests use the mail library as if its calls returned values. A callback object holds a
 * promise and turns the error it is given into an Outcome; the caller waits on the future, or uses
 * Ask and Download, which wait themselves. The constructor already starts the solution, and
 * SetConfig then hands it the account as JSON.
 */
#pragma once

#include "platform/mailwire/Solution.h"

#include <atomic>
#include <functional>
#include <future>
#include <string>
#include <vector>

using Record = CMiniComPointerT<IDllJsonData>;

std::vector<Record> Items(IDllJsonData* list);
std::string Dump(IDllJsonData* record);

// What a callback was told.
struct Outcome {
    // Reads the codes at once, so an Outcome can be used after the callback has returned.
    explicit Outcome(IDllErrorCode* error);
    // Both must be 0: a request with code 0 but another response has failed.
    bool IsSuccess() const { return code == 0 && response == 0; }

    int code = 0;
    int response = 0;
    Record detail; // empty when there is none
    // Filled by downloads only.
    std::string bytes;
};

// Receives one result; a second one breaks the promise and fails the test.
class Receiver : public CBaseMiniComImplT<Receiver, ICommonSyncCallback> {
public:
    // Moves the promise out of the caller's variable, so the caller must have taken the future
    // before.
    explicit Receiver(std::promise<Outcome>& promise) : m_promise(std::move(promise)) {}
    void OnSync(IDllErrorCode* error) override { m_promise.set_value(Outcome(error)); }

private:
    std::promise<Outcome> m_promise;
};

// Adds up what the reports of a transfer tell.
class ProgressSum : public CBaseMiniComImplT<ProgressSum, ICommonProgressCallback> {
public:
    // Keeps a reference, so the sum must outlive the transfer. It is atomic because a test may
    // read it while reports come in.
    explicit ProgressSum(std::atomic<unsigned long>& sum) : m_sum(sum) {}
    // A report counts as a further amount: 100 and then 50 make 150.
    void OnProgress(unsigned long bytes) override { m_sum += bytes; }

private:
    std::atomic<unsigned long>& m_sum;
};

struct Settings {
    std::string imapAddress;
    std::string smtpAddress;
    std::string user;
    std::string password;
    bool tls = true;
    bool oauth = false;

    std::string ToJson() const;
};

// An account as the program uses it, with operations that wait for their result.
class MailClient {
public:
    explicit MailClient(CMiniComPointerT<IEMailSolution> solution);
    ~MailClient();

    // The JSON text lives only until this call returns.
    void SetConfig(const Settings& settings) { m_solution->SetConfig(settings.ToJson().c_str()); }
    IEMailSolution& GetSolution() { return *m_solution; }
    IEMailLib& GetLib() { return *m_lib; }

    using Request = std::function<void(IEMailLib&, ICommonSyncCallback*)>;
    std::future<Outcome> Start(const Request& request);
    // Waits without a time limit, so a request that is never answered, but whose callback is kept,
    // blocks the test.
    Outcome Ask(const Request& request) { return Start(request).get(); }

    std::future<Outcome> StartDownload(const char* folder, unsigned uid, const char* partId,
                                       const char* charset = nullptr,
                                       ICommonProgressCallback* progress = nullptr, bool attachment = false);
    Outcome Download(const char* folder, unsigned uid, const char* partId, const char* charset = nullptr) {
        return StartDownload(folder, uid, partId, charset).get();
    }

    CMiniComPointerT<ISenderEMail> CreateMail();
    std::future<Outcome> StartSend(ISenderEMail& mail, ICommonProgressCallback* progress = nullptr);

    struct SignIns {
        int succeeded = 0;
        std::vector<Outcome> failures;
    };
    SignIns GetSignIns() const;

private:
    class AuthCallback;

    CMiniComPointerT<IEMailSolution> m_solution;
    CMiniComPointerT<IEMailLib> m_lib;
    CMiniComPointerT<IEMailSenderLib> m_sender;
    CMiniComPointerT<AuthCallback> m_auth;
};
