#include "platform/mailwire/mime/Decoding.h"

#include <openssl/cms.h>
#include <openssl/err.h>

#include <memory>

namespace Mailwire {

namespace {

constexpr int kMostEntries = 200'000; // no honest block has so many, also where it holds its mail in pieces

// Reading each of them takes its time, and all other mail waits. What follows the block is none of it.
bool HasFewEntries(const std::string& bytes) {
    const auto* next = reinterpret_cast<const unsigned char*>(bytes.data());
    const auto* end = next + bytes.size();
    for (int count = 0; next < end; ++count) {
        long length = 0;
        int tag = 0, tagClass = 0;
        const int form = ASN1_get_object(&next, &length, &tag, &tagClass, end - next);
        const bool isDamaged = form & 0x80, isOpenEnded = form & 1;
        if (isDamaged || count == kMostEntries)
            return false;
        if (count == 0 && !isOpenEnded)
            end = next + length;
        if (!(form & V_ASN1_CONSTRUCTED))
            next += length;
    }
    return true;
}

} // namespace

std::optional<std::string> TakeSignedContent(const std::string& bytes) {
    if (!HasFewEntries(bytes)) {
        ERR_clear_error();
        return std::nullopt;
    }
    const auto* start = reinterpret_cast<const unsigned char*>(bytes.data());
    const std::unique_ptr<CMS_ContentInfo, decltype(&CMS_ContentInfo_free)> block(
        d2i_CMS_ContentInfo(nullptr, &start, static_cast<long>(bytes.size())), &CMS_ContentInfo_free);
    ERR_clear_error();
    if (!block || OBJ_obj2nid(CMS_get0_type(block.get())) != NID_pkcs7_signed)
        return std::nullopt;
    ASN1_OCTET_STRING** const content = CMS_get0_content(block.get());
    if (!content || !*content)
        return std::nullopt;
    return std::string(reinterpret_cast<const char*>(ASN1_STRING_get0_data(*content)),
                       static_cast<std::size_t>(ASN1_STRING_length(*content)));
}

} // namespace Mailwire
