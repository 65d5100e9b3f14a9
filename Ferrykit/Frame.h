#pragma once

#include <cstddef>
#include <google/protobuf/message_lite.h>
#include <optional>
#include <string>

// A frame is the 32-bit little-endian length of what follows, a type byte and a message. The type names the
// message together with the direction.
namespace FrameType {
enum : unsigned char {
    UploadEnd = 1,       // from the server
    DownloadRequest = 2, // to the server
    DownloadResult = 3,  // from the server
    UploadHeader = 3,    // to the server
    UploadPart = 4,      // to the server; its acknowledgement comes back with the same type
    UploadHeaderAck = 5, // from the server
    BatchHeader = 16,    // both ways, like the next
    BatchPart = 17,
};
}

// Writes the message as it is, also when it lacks required fields.
std::string MakeFrame(unsigned char type, const google::protobuf::MessageLite& message);

// False when the body is malformed or a required field is missing.
bool ReadMessage(const std::string& body, google::protobuf::MessageLite& message);

struct Frame {
    unsigned char type;
    std::string body;
};

// Puts frames together from what arrives.
class CFrameReader {
public:
    void Append(const char* data, int length) { m_bytes.append(data, length); }

    // The next frame as soon as all of it is there. One whose length leaves no room for a type comes with
    // type 0, which nobody uses.
    std::optional<Frame> Take();

    // How far the next frame's body has come; empty while its length or type is missing.
    struct Progress {
        std::size_t expected;
        std::size_t received;
    };
    std::optional<Progress> GetProgress() const;

private:
    std::size_t __GetLength() const;

    std::string m_bytes;
};
