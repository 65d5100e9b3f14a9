/*
 * Loads an address in a plain QWebEngineView of fixed size and notes when loading has ended,
 * whatever the outcome.
 */
#include "platform/viewkit/webengine/bench/BareView.h"

#include <QWebEngineView>

namespace Viewkit {

BareView::BareView(const char* url) : m_view(std::make_unique<QWebEngineView>()) {
    QObject::connect(m_view.get(), &QWebEngineView::loadFinished, [this] { m_loaded = true; });
    m_view->resize(400, 300);
    m_view->load(QUrl(url));
    m_view->show();
}

// Defined here, where QWebEngineView is a complete type, as unique_ptr needs that to delete it.
BareView::~BareView() = default;

} // namespace Viewkit
