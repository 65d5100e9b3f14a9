#pragma once

#include <QApplication>
#include <QDeadlineTimer>

#include <optional>

#include <cstdint>

namespace Viewkit {

// Qt's application object: every event passes here on its way to a widget.
class QtApplication : public QApplication {
public:
    QtApplication(int& argc, char** argv) : QApplication(argc, argv) {}
    bool notify(QObject* receiver, QEvent* event) override;
    // Handles what is pending, or waits for the next event when nothing is.
    bool HandleOrWait(); // false when nothing will come any more
    // Posted events are still handled for a moment, so that a page can hand over what was typed into it.
    void StopListeningToTheDisplay() { m_withoutDisplay.emplace(2000); }

private:
    bool event(QEvent* event) override;

    std::uint64_t m_delivered = 0; // events of the UI thread
    std::optional<QDeadlineTimer> m_withoutDisplay;
};

} // namespace Viewkit
