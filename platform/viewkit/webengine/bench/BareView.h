#pragma once

#include <memory>

class QWebEngineView;

namespace Viewkit {

// One of Qt's own browser views on its way to a page. The benchmarks measure the toolkit's beside it.
class BareView {
public:
    explicit BareView(const char* url);
    ~BareView();
    bool IsLoaded() const { return m_loaded; }

private:
    std::unique_ptr<QWebEngineView> m_view;
    bool m_loaded = false;
};

} // namespace Viewkit
