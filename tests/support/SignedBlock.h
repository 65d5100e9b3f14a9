/*
 * Nests DER elements from the inside out and encodes the outermost one in base64.
 */
#pragma once

#include <boost/beast/core/detail/base64.hpp>

#include <string>

// What a mail of the type application/pkcs7-mime holds, in base64: the content with a signature by nobody.
inline std::string SignedBlock(const std::string& content, const std::string& algorithms = "") {
    const auto der = [](char tag, const std::string& bytes) {
        std::string length(1, static_cast<char>(bytes.size()));
        // Above 127 the byte 0x83 announces three length bytes: 300 becomes 83 00 01 2C. Sizes
        // must stay below 2^24.
        if (bytes.size() > 127)
            length = {'\x83', static_cast<char>(bytes.size() >> 16), static_cast<char>(bytes.size() >> 8),
                      static_cast<char>(bytes.size())};
        return tag + length + bytes;
    };
    // Tag, length 9 and eight of the nine bytes; the last, 1 for data or 2 for signed data, is
    // added below.
    const std::string pkcs7 = "\x06\x09\x2a\x86\x48\x86\xf7\x0d\x01\x07";
    const std::string data = der('\x30', pkcs7 + "\x01" + der('\xa0', der('\x04', content)));
    const std::string signedData =
        der('\x30', "\x02\x01\x01" + der('\x31', algorithms) + data + der('\x31', ""));
    const std::string block = der('\x30', pkcs7 + "\x02" + der('\xa0', signedData));
    std::string text(boost::beast::detail::base64::encoded_size(block.size()), '\0');
    boost::beast::detail::base64::encode(text.data(), block.data(), block.size());
    return text;
}
