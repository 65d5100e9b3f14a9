/*
 * Serves a request in two steps: OnProcessRequest reports when the content is ready, then
 * GetStream hands it out. A handler made with a stream is ready at once; one made with a fetch
 * function must first turn the bytes into a stream.
 */
#include "Postwerk/email/page/scheme/ContentHandler.h"

#include "DllUIWrapper/helper/file/MemoryFileStream.h"
#include "DllUIWrapper/platform/UILoop.h"

#include <boost/make_shared.hpp>

namespace Varnu {

CContentHandler::CContentHandler(std::string mimeType, std::string name, CMiniComPointerT<IMiniStream> stream)
    : m_mimeType(std::move(mimeType))
    , m_name(std::move(name))
    , m_stream(std::move(stream)) {}

CContentHandler::CContentHandler(std::string mimeType, std::string name, fetch_t fetch)
    : m_mimeType(std::move(mimeType))
    , m_name(std::move(name))
    , m_fetch(std::move(fetch)) {}

void CContentHandler::OnProcessRequest(IUrlAsyncSchemeHandlerResponse* to) {
    const CMiniComPointerT<IUrlAsyncSchemeHandlerResponse> response = to;
    if (!response)
        return;
    if (!m_fetch)
        return response->Ready();
    // The task and the callback hold both objects, which may otherwise be gone before the bytes
    // arrive.
    UILoop::Post([self = CMiniComPointerT<CContentHandler>(this), response] {
        self->m_fetch([self, response](std::string bytes) {
            if (bytes.empty())
                return response->Cancel();
            // Set before Ready, after which the stream may be asked for.
            self->m_stream = new CMemoryFileStream(boost::make_shared<std::string>(std::move(bytes)));
            response->Ready();
        });
    });
}

// A copy is detached, so the handler keeps its own reference.
bool CContentHandler::GetStream(IMiniStream** out) {
    *out = CMiniComPointerT(m_stream).Detach();
    return *out != nullptr;
}

} // namespace Varnu
