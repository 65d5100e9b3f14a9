/*
 * Turns the engine's account of a click into the object that the program's menu asks. All answers
 * are worked out in the constructor, so nothing is read from the request later.
 */
#include "platform/viewkit/webengine/ContextMenu.h"

#include "platform/viewkit/webengine/OwnSchemes.h"

#include <QWebEngineContextMenuRequest>

namespace Viewkit {
namespace {

// Without text, `out` stays untouched, so callers must look at the result before they use it.
bool HandOut(const QByteArray& text, IDllStringA** out) {
    if (text.isEmpty())
        return false;
    *out = static_cast<IDllStringA*>(CreateCommonData("IDllStringA"));
    (*out)->Set(text, int(text.size()));
    return true;
}

class Click : public CBaseMiniComImplT<Click, IChromeContextMenuParam> {
public:
    explicit Click(const QWebEngineContextMenuRequest& request)
        : m_isImage(request.mediaType() == QWebEngineContextMenuRequest::MediaTypeImage)
        , m_hasText(!request.selectedText().isEmpty())
        , m_image(m_isImage ? WrittenAddress(request.mediaUrl()).toUtf8() : QByteArray())
        , m_link(WrittenAddress(request.linkUrl()).toUtf8()) {}

    bool IsImage() override { return m_isImage; }
    bool IsLink() override { return !m_link.isEmpty(); }
    bool IsSelectedText() override { return m_hasText; }
    bool GetImageUrl(IDllStringA** out) override { return HandOut(m_image, out); }
    bool GetLinkUrl(IDllStringA** out) override { return HandOut(m_link, out); }

private:
    // Must stay declared before m_image: members are initialised in this order, and m_image is
    // filled only if m_isImage is already true.
    const bool m_isImage, m_hasText;
    const QByteArray m_image, m_link;
};

} // namespace

CMiniComPointerT<IChromeContextMenuParam> DescribeClick(const QWebEngineContextMenuRequest& request) {
    return new Click(request);
}

} // namespace Viewkit
