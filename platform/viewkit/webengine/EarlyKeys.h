#pragma once

#include <QWidget>

#include <memory>
#include <vector>

namespace Viewkit {

// Keeps what is typed into a view while its page is on the way, and types it again when the page is there.
class EarlyKeys : public QObject {
public:
    explicit EarlyKeys(QWidget& view);

    void Hold() { m_holding = true; }
    void Release();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget& m_view;
    bool m_holding = false;
    std::vector<std::unique_ptr<QEvent>> m_held;
};

} // namespace Viewkit
