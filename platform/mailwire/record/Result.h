#pragma once

#include "platform/json11/Json.h"
#include "platform/mailwire/Records.h"

#include <stdexcept>
#include <string>
#include <vector>

namespace Mailwire {

// What keeps an operation from getting the server's answer.
// Busy: it answered, but will do it only later; that is for the program to know, as inside the layer it is a
// refusal.
enum class Fault { Connect = 1, Certificate, Timeout, Lost, Stopped, Unreadable, Download, Busy };

enum class Refusal { No = 1, Bad, Layer }; // Layer: not sent, as it would do harm

// How an operation ended, as its callback is told.
struct Result {
    int code = 0;
    int response = 0;
    json11::Json detail;
    bool isTemporaryRefusal = false; // the server says that it is busy or unwell

    bool IsSuccess() const { return code == 0 && response == 0; }
    bool IsDeadLine() const { // though the server may have done what it was asked
        return code == static_cast<int>(Fault::Timeout) || code == static_cast<int>(Fault::Lost);
    }
};

// The text code of a refusal: the UIDs that were given are of an older numbering.
constexpr const char* kRenumberedCode = "UIDVALIDITY";

Result Succeeded(const json11::Json& data = nullptr);
Result Failed(Fault fault, const std::string& message);
// status: the server's words for people, textCode: the bare word it put in brackets.
Result Refused(Refusal refusal, const std::string& status, const std::string& textCode = {});
// Lines as the SMTP server sent them, without number and line end.
Result RefusedBySmtp(int reply, std::vector<std::string> lines);

CMiniComPointerT<IDllErrorCode> MakeErrorCode(const Result& result);

// Ends an operation inside this layer; whoever answers the request catches it.
class Failure : public std::runtime_error {
public:
    explicit Failure(Result result) : std::runtime_error(result.detail.dump()), m_result(std::move(result)) {}
    Failure(Fault fault, const std::string& message) : Failure(Failed(fault, message)) {}

    const Result& GetResult() const { return m_result; }

private:
    Result m_result;
};

} // namespace Mailwire
