#pragma once

#include "platform/viewkit/Browser.h"

#include <boost/weak_ptr.hpp>

namespace Varnu::UI {

class CChromeView;

// The menus for a picture, a link and selected text in a view that belongs to an account. UI thread.
class ChromeContextMenuHandlerImpl
    : public CBaseMiniComImplT<ChromeContextMenuHandlerImpl, IChromeContextMenuHandler> {
public:
    explicit ChromeContextMenuHandlerImpl(const boost::weak_ptr<CChromeView>& view) : m_view(view) {}

    void OnContextMenu(IChromeContextMenuParam* click) override;

private:
    const boost::weak_ptr<CChromeView> m_view;
};

} // namespace Varnu::UI
