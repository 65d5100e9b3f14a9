#pragma once

#include "DllUIWrapper/helper/LazyInstance.h"
#include "kernel/DataObjects.h"

#include <string>

// Recognises texts that arrive in an unknown character set. Created by the id "com.zorvan.codec.text", which
// may be absent.
struct ZORVAN_API IDllTextCodec : IMiniComBase {
    virtual bool Guess(const char* text, IDllStringA** out) = 0;
};

namespace Varnu::PluginNS {

// The process's one text codec. Any thread.
class CTextCodecWrapper : public CLazyInstanceT<CTextCodecWrapper> {
public:
    // True with a better text in `out`; without one the text is used as it is.
    static bool Guess(const std::string& text, std::string& out);

private:
    friend class CLazyInstanceT<CTextCodecWrapper>;
    CTextCodecWrapper();

    CMiniComPointerT<IDllTextCodec> m_codec;
};

} // namespace Varnu::PluginNS
