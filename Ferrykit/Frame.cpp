#include "Ferrykit/Frame.h"

#include <boost/endian/conversion.hpp>

namespace {

constexpr std::size_t kLengthSize = 4;
constexpr std::size_t kHeadSize = 5; // with the type

unsigned char* Bytes(std::string& text) {
    return reinterpret_cast<unsigned char*>(text.data());
}

} // namespace

std::string MakeFrame(unsigned char type, const google::protobuf::MessageLite& message) {
    const std::size_t size = message.ByteSizeLong();
    std::string frame(kHeadSize + size, '\0');
    boost::endian::store_little_u32(Bytes(frame), static_cast<std::uint32_t>(size + 1));
    frame[kLengthSize] = static_cast<char>(type);
    message.SerializePartialToArray(frame.data() + kHeadSize, static_cast<int>(size));
    return frame;
}

bool ReadMessage(const std::string& body, google::protobuf::MessageLite& message) {
    return message.ParsePartialFromString(body) && message.IsInitialized();
}

std::optional<Frame> CFrameReader::Take() {
    if (m_bytes.size() < kHeadSize)
        return {};
    const std::size_t length = __GetLength();
    if (length == 0)
        return Frame{0, {}};
    if (m_bytes.size() < kLengthSize + length)
        return {};
    Frame frame{static_cast<unsigned char>(m_bytes[kLengthSize]), m_bytes.substr(kHeadSize, length - 1)};
    m_bytes.erase(0, kLengthSize + length);
    return frame;
}

std::optional<CFrameReader::Progress> CFrameReader::GetProgress() const {
    if (m_bytes.size() < kHeadSize)
        return {};
    return Progress{__GetLength() - 1, m_bytes.size() - kHeadSize};
}

// Servers don't keep to the fourth byte, so it doesn't count.
std::size_t CFrameReader::__GetLength() const {
    return boost::endian::load_little_u24(reinterpret_cast<const unsigned char*>(m_bytes.data()));
}
