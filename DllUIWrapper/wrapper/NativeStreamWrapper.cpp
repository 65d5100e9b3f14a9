#include "DllUIWrapper/wrapper/NativeStreamWrapper.h"

namespace Varnu::Wrapper {

bool CNativeStreamWrapper::ReadToBuffer(std::vector<unsigned char>& out) {
    if (!m_stream)
        return false;
    m_stream->SetPosition(0);
    unsigned char chunk[10240];
    for (int read; (read = m_stream->Read(chunk, sizeof chunk)) > 0;)
        out.insert(out.end(), chunk, chunk + read);
    return true;
}

} // namespace Varnu::Wrapper
