#pragma once

#include "platform/viewkit/Browser.h"

#include <boost/function.hpp>

#include <string>

namespace Varnu {

// Serves one request of the browser: with a stream that it is given, or with bytes that it has fetched.
class CContentHandler : public CBaseMiniComImplT<CContentHandler, IUrlAsyncSchemeHandler> {
public:
    // To be called once, on any thread; no bytes cancel the request.
    using done_t = boost::function<void(std::string bytes)>;
    using fetch_t = boost::function<void(const done_t&)>;

    CContentHandler(std::string mimeType, std::string name, CMiniComPointerT<IMiniStream> stream);
    // `fetch` runs in a task of the UI loop.
    CContentHandler(std::string mimeType, std::string name, fetch_t fetch);

    void OnProcessRequest(IUrlAsyncSchemeHandlerResponse* response) override;
    void OnReadResponse(IUrlAsyncSchemeHandlerResponse* response, bool*) override { response->Ready(); }
    const char* GetMimeType() override { return m_mimeType.c_str(); }
    bool GetStream(IMiniStream** out) override;
    const char* GetFriendName() override { return m_name.c_str(); }

private:
    const std::string m_mimeType, m_name;
    const fetch_t m_fetch;
    CMiniComPointerT<IMiniStream> m_stream;
};

} // namespace Varnu
