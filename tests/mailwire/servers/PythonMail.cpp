/*
 * Lets Python's own mail parser read a mail, so that a test has a second opinion to compare with.
 * The mail goes to the script through its standard input, and one JSON object comes back through
 * its output. Bodies travel in it as hex, since JSON can't carry raw bytes; ToHex writes expected
 * bytes in the same form.
 */
#include "tests/mailwire/servers/PythonMail.h"

#include "platform/json11/ParseOrNull.h"
#include "tests/mailwire/servers/Command.h"

namespace {

constexpr const char* kScript = R"(
import email, email.policy, json, sys
from email.header import decode_header, make_header
message = sys.stdin.buffer.read()
mail = email.message_from_bytes(message, policy=email.policy.default)
defects = 0
parts = []
for part in mail.walk():
    defects += len(part.defects) + sum(len(value.defects) for value in part.values())
    known = {"type": part.get_content_type(), "file": part.get_filename(), "cid": part["Content-ID"],
             "method": part.get_param("method")}
    if not part.is_multipart():
        known["hex"] = part.get_payload(decode=True).hex()
    parts.append({key: str(value) for key, value in known.items() if value is not None})
# The newer interface puts a blank between the pieces of a long name.
plain = email.message_from_bytes(message)
people = [[str(make_header(decode_header(name))), address]
          for header in ("From", "To", "Cc", "Bcc")
          for name, address in email.utils.getaddresses(plain.get_all(header, []))]
print(json.dumps({"headers": {name: str(value) for name, value in mail.items()}, "people": people,
                  "defects": defects, "parts": parts}))
)";

} // namespace

json11::Json ReadWithPython(const std::string& mail) {
    return json11::ParseOrNull(RunCommand({"/usr/bin/python3", "-c", kScript}, mail));
}

// Two lowercase digits for each byte, the high half first, as Python's hex() writes them: the
// bytes 0A FF give "0aff".
std::string ToHex(const std::string& bytes) {
    std::string hex;
    // As a signed char, 0xFF would be -1 and give a negative index.
    for (const unsigned char byte : bytes)
        for (const int digit : {byte >> 4, byte & 15})
            hex += "0123456789abcdef"[digit];
    return hex;
}
