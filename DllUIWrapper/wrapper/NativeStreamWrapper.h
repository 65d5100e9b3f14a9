#pragma once

#include "platform/viewkit/Images.h"

#include <vector>

namespace Varnu::Wrapper {

class CNativeStreamWrapper {
public:
    void Attach(ZQ::UI::INativeStream* stream) { m_stream = stream; }
    // Adds the whole content to `out`; false when there is no stream.
    bool ReadToBuffer(std::vector<unsigned char>& out);

private:
    CMiniComPointerT<ZQ::UI::INativeStream> m_stream;
};

} // namespace Varnu::Wrapper
