#include "platform/mailwire/mime/Decoding.h"

#include <openssl/cms.h>
#include <openssl/err.h>

#include <memory>

namespace Mailwire {

constexpr std::size_t kLargestSignature = 1 << 20;

std::optional<std::string> TakeSignedContent(const std::string& bytes) {
    const auto* start = reinterpret_cast<const unsigned char*>(bytes.data());
    const std::unique_ptr<CMS_ContentInfo, decltype(&CMS_ContentInfo_free)> block(
        d2i_CMS_ContentInfo(nullptr, &start, static_cast<long>(bytes.size())), &CMS_ContentInfo_free);
    ERR_clear_error();
    if (!block || OBJ_obj2nid(CMS_get0_type(block.get())) != NID_pkcs7_signed)
        return std::nullopt;
    ASN1_OCTET_STRING** const content = CMS_get0_content(block.get());
    if (!content || !*content)
        return std::nullopt;
    // Its entries take their time, and all other mail waits.
    if (bytes.size() > static_cast<std::size_t>(ASN1_STRING_length(*content)) + kLargestSignature)
        return std::nullopt;
    return std::string(reinterpret_cast<const char*>(ASN1_STRING_get0_data(*content)),
                       static_cast<std::size_t>(ASN1_STRING_length(*content)));
}

} // namespace Mailwire
