#include "platform/viewkit/dialog/MessageBox.h"

#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/layout/LayoutFile.h"
#include "platform/viewkit/look/Look.h"

#include <QApplication>
#include <QLayout>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <vector>

namespace Viewkit {
namespace {

using namespace ZQ::UI;

constexpr int kMostLetters = 5000; // a server's endless answer would hold the window up

struct Choice {
    int answer;
    const char* text;
    QMessageBox::ButtonRole role;
};

// The first one is taken by Return, the last one by Escape and by closing.
std::vector<Choice> ChoicesOf(int buttons) {
    switch (buttons) {
    case ButtonsOKCancel:
        return {{AnswerOK, "OK", QMessageBox::AcceptRole}, {AnswerCancel, "Cancel", QMessageBox::RejectRole}};
    case ButtonsYesNoCancel:
        return {{AnswerYes, "Yes", QMessageBox::YesRole},
                {AnswerNo, "No", QMessageBox::NoRole},
                {AnswerCancel, "Cancel", QMessageBox::RejectRole}};
    default:
        return {{AnswerOK, "OK", QMessageBox::AcceptRole}};
    }
}

bool IsOnTop(const QWidget* window) {
    return window->isVisible() && window->windowFlags() & Qt::WindowStaysOnTopHint;
}

// The windows' own flags stay as they are: changing these would hide the windows for a moment.
void LetStayOnTop(const QWidget* window, bool onTop) {
    if (window->windowHandle())
        window->windowHandle()->setFlag(Qt::WindowStaysOnTopHint, onTop);
}

} // namespace

bool KeepQuestionInSight() {
    const auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
    if (!box)
        return false;
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (window == box || IsOnTop(window))
            LetStayOnTop(window, window == box);
    return true;
}

int AskPerson(QWidget* owner, const QString& text, const QString& caption, int buttons) {
    const QPointer<QMessageBox> box = new QMessageBox(owner); // which may go meanwhile and take it along
    box->setWindowTitle(caption);
    box->setTextFormat(Qt::PlainText);
    box->setText(text.left(kMostLetters));
    const char* const icon = buttons == ButtonsOK ? "icon_tips" : "icon_question";
    box->setIconPixmap(QPixmap::fromImage(Look::Picture(icon)));
    // The picture has brought a new layout. The labels have a padding of their own.
    box->layout()->setContentsMargins(12, 12, 20, 20);
    const auto choices = ChoicesOf(buttons);
    std::vector<const QAbstractButton*> shown;
    for (const Choice& choice : choices) {
        QPushButton* const button = box->addButton(TextOfId(choice.text), choice.role);
        if (shown.empty())
            box->setDefaultButton(button);
        box->setEscapeButton(button);
        shown.push_back(button);
    }
    const auto isOnTop = [&](const QWidget* window) { return window != box && IsOnTop(window); };
    if (std::ranges::any_of(QApplication::topLevelWidgets(), isOnTop))
        QTimer::singleShot(0, box, &KeepQuestionInSight); // once it is shown
    box->exec();
    if (!qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
        for (const QWidget* window : QApplication::topLevelWidgets())
            if (isOnTop(window))
                LetStayOnTop(window, true);
    const auto picked = box ? std::ranges::find(shown, box->clickedButton()) : shown.end();
    delete box;
    return picked == shown.end() ? choices.back().answer : choices[picked - shown.begin()].answer;
}

} // namespace Viewkit
