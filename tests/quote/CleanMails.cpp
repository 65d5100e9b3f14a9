// Reads HTML texts, each a JSON string on a line of its own, and writes the results in the same way.
#include "platform/json11/Json.h"
#include "platform/quote/CleanMail.h"

#include <iostream>

int main() {
    for (std::string line, error; std::getline(std::cin, line);) {
        const Quote::CleanMail mail = Quote::ProcessMail(json11::Json::parse(line, error).string_value(), 7);
        const json11::Json::object result{
            {"body", mail.body}, {"plain", mail.plainText}, {"summary", mail.summary}};
        std::cout << json11::Json(result).dump() << '\n';
    }
}
