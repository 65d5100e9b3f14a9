#pragma once

#include <map>
#include <string>
#include <vector>

// What is signed of a request to the object store.
struct httpMessage {
    std::string method;
    std::string uri;
    std::string query; // without the "?", not encoded
    std::map<std::string, std::string> headers;
    bool signDefaultHeaders = false; // a fixed set instead of all that are there
};

// The signing scheme "bce-auth-v1". Any thread.
class BceAuthentication {
public:
    static std::string getSignature(const httpMessage& message, const std::string& accessKey,
                                    const std::string& secretKey, const std::string& timestamp,
                                    const std::string& validity);

    // Leaves letters, digits and "-_.~".
    static std::string __UriEncode(const std::string& text);
    // Leaves "/" and "%" too, so that an encoded path stays as it is; begins with "/".
    static std::string __UriEncodeExceptSlash(const std::string& path);

private:
    static std::string __getCanonicalRequest(const httpMessage& message, std::string& signedHeaders);
    static void __EncodeAndSort(std::vector<std::string>& pieces, const std::string& separator);
    static std::string __hmac_sha256_hex(const std::string& key, const std::string& data);
};

// The authorization string, with the keys of the settings; valid from now or from the timestamp.
std::string GenerateSignature(const httpMessage& message, int validSeconds);
std::string GenerateSignature(const httpMessage& message, const std::string& timestamp, int validSeconds);

// Now, as signatures and the line "x-bce-date:" have it.
std::string ___GetUTCTime();
