#pragma once

#include "DllUIWrapper/wrapper/ChromeView.h"

#include <memory>

namespace Varnu::PluginNS {

// What was typed last into a page's quick reply may still be in the page only. UI thread.
class CLastKeys {
public:
    void Attach(const boost::shared_ptr<UI::CChromeView>& view);
    // Returns when the page has told of it. Events are handled meanwhile.
    void Await() const;

private:
    boost::shared_ptr<UI::CChromeView> m_view;
    const std::shared_ptr<bool> m_told = std::make_shared<bool>(true), m_ended = std::make_shared<bool>();
};

} // namespace Varnu::PluginNS
