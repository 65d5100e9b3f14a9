/*
 * Lets callers ask one shared codec component for a better reading of a text; the component is
 * created with the instance, and without it Guess returns false.
 */
#include "Postwerk/email/protocol/TextCodecWrapper.h"

#include "kernel/Extcore.h"

namespace Varnu::PluginNS {

CTextCodecWrapper::CTextCodecWrapper()
    : m_codec(ExtcoreNS::CreateComponent<IDllTextCodec>("com.zorvan.codec.text")) {}

bool CTextCodecWrapper::Guess(const std::string& text, std::string& out) {
    const auto& codec = GetInstance()->m_codec;
    CMiniComPointerT<IDllStringA> better;
    // Success of the call is not enough, as the pointer is dereferenced below.
    if (!codec || !codec->Guess(text.c_str(), better.Receive()) || !better)
        return false;
    out.assign(better->GetCString(), static_cast<std::size_t>(better->GetLength()));
    return true;
}

} // namespace Varnu::PluginNS
