#pragma once

#include <QApplication>

#include <cstdint>

namespace Viewkit {

// Qt's application object: every event passes here on its way to a widget.
class QtApplication : public QApplication {
public:
    QtApplication(int& argc, char** argv) : QApplication(argc, argv) {}
    bool notify(QObject* receiver, QEvent* event) override;
    // Handles what is pending, or waits for the next event when nothing is.
    void HandleOrWait();

private:
    bool event(QEvent* event) override;

    std::uint64_t m_delivered = 0; // events of the UI thread
};

} // namespace Viewkit
