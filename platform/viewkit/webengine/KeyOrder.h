#pragma once

#include <QDeadlineTimer>
#include <QTimer>
#include <QWidget>

#include <functional>
#include <map>
#include <memory>
#include <vector>

namespace Viewkit {

// What is typed into a view and the scripts that the program runs in its page travel on different roads. This
// tells where the last key stands: it sends a mark behind it, which the page counts. What is typed while a
// page is on its way is kept, and typed again when the page is there. So is what a page has not read when it
// ends, once a field has the focus again.
class KeyOrder : public QObject {
public:
    using Ask = std::function<void(std::function<void()> answered)>;

    // `ask` is answered when the page has read all that was typed, and never if it ends before.
    KeyOrder(QWidget& view, Ask ask);

    // A new page begins, and with it the count of its marks.
    void Hold();
    void Release();
    // An editing command reaches the page on the keys' road.
    void OnCommand() { m_isMarked = false; }
    // The number of the mark behind all that was typed so far; 0 when nothing was.
    int Mark();
    void Send(); // a mark that nobody counts
    // The page has ended. Answers whether somebody was writing there: what they type on is no command, until
    // a field has the focus again or they turn to the page anew.
    bool OnPageLost();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool Announce(QEvent& event);
    bool HasField() const;
    bool IsLostLetter(const QEvent& event);
    bool KeepKeyboard(const QEvent& event); // between the lost page and the next
    void KeepUntilRead(const QEvent& event);
    void GiveBack();

    QWidget& m_view;
    const Ask m_ask;
    bool m_holding = false;
    bool m_isMarked = true;
    int m_marks = 0;
    bool m_isWriting = false;
    bool m_hasLostField = false;
    std::vector<std::unique_ptr<QEvent>> m_held;
    std::unique_ptr<QEvent> m_announced; // the key that comes next, unless the program takes it
    int m_lastKey = 0;
    std::map<int, std::unique_ptr<QEvent>> m_unread; // as far as is known
    std::vector<std::unique_ptr<QEvent>> m_lost;     // that wait for a field
    QTimer m_lookForField;
    QDeadlineTimer m_patience;
};

} // namespace Viewkit
