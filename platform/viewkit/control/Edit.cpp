/*
 * Makes a one-line text field out of QLineEdit and reports to an optional callback. Characters go
 * to OnChar before the field takes them, and OnTextChanged follows once the text has changed. Each
 * change also runs through KeepSigns, which gives signs a format of their own so that the font
 * doesn't join them.
 */
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/control/HintedField.h"
#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTextCharFormat>

#include <cstring>

namespace Viewkit {
namespace {

class LineEdit : public HintedField<QLineEdit> {
public:
    // Edit fills this in its constructor; an empty function would throw at the first key.
    std::function<void(const QString&)> typed; // characters on their way into the field
    int CaretX() const { return cursorRect().center().x(); }

    LineEdit() { connect(this, &QLineEdit::textChanged, this, &LineEdit::KeepSigns); }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        // With one of these held the key is a command: Ctrl+C carries a control character that is
        // no text. Arrows have an empty text, for which Typed makes no call.
        if (!(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)))
            typed(event->text());
        QLineEdit::keyPressEvent(event);
    }
    void inputMethodEvent(QInputMethodEvent* event) override {
        typed(event->commitString());
        // Set before the base class runs, since a change of text in there calls KeepSigns at once.
        m_isComposing = !event->preeditString().isEmpty();
        QLineEdit::inputMethodEvent(event);
    }

private:
    // Only what an input method tells can give a part of the text a format.
    void KeepSigns() {
        // The event below has an empty preedit and would wipe out a composition that is under way.
        if (m_isComposing || echoMode() != Normal)
            return;
        QList<QInputMethodEvent::Attribute> formats;
        // An input method counts from the cursor: with the cursor at 5, the sign at 2 is given as
        // -3.
        for (const int place : SignsToKeepApart(text()))
            formats.append({QInputMethodEvent::TextFormat, place - cursorPosition(), 1, QTextCharFormat()});
        QInputMethodEvent event({}, formats);
        // It neither commits nor replaces text, so it doesn't set off textChanged again.
        QLineEdit::inputMethodEvent(&event);
    }

    bool m_isComposing = false;
};

class Edit : public Control, public ZQ::UI::IEditViewAction {
public:
    Edit() : Control(new LineEdit) {
        Field().typed = [this](const QString& text) { Typed(text.toStdWString()); };
        QObject::connect(&Field(), &QLineEdit::textChanged, this, [this] {
            if (const auto callback = m_callback)
                Call([&] { callback->OnTextChanged(this); });
        });
    }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "hint")
            SetHint(TextOfId(value).toStdWString().c_str());
        else if (name == "password")
            Field().setEchoMode(value == "yes" ? QLineEdit::Password : QLineEdit::Normal);
        else
            return Control::SetAttribute(name, value);
        return true;
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IEditViewAction") == 0 ? static_cast<ZQ::UI::IEditViewAction*>(this)
                                                         : nullptr;
    }

    // A Backspace that is held to clear the text ends with it.
    bool OnKeyDown(int key, bool) override {
        // A fresh press at 0 still reaches the callback. With a selection the position is its end,
        // which is past 0, so that press goes on too.
        if (key == ZQ::Types::KeyBackspace && LastInput().held && GetCaretPos() == 0)
            return true;
        bool handled = false;
        if (const auto callback = m_callback)
            Call([&] { callback->OnKeyDown(key, &handled); });
        return handled;
    }
    // Who can't see what is there can't correct it: the next words take the place of a password.
    void SetFocus() override {
        Control::SetFocus();
        if (Field().echoMode() == QLineEdit::Password)
            Field().selectAll();
    }
    void OnMouse(MouseAction& action) override {
        Control::OnMouse(action);
        action.taken = true; // it uses the click, or shows its own menu
    }

    void SetCallback(ZQ::UI::ITextChangedCallback* callback) override { m_callback = callback; }
    int GetCaretX() override { return Field().CaretX(); }
    // With 2 to 5 selected this is 5, even if the selection was dragged leftwards and the cursor
    // stands at 2.
    int GetCaretPos() override { // behind what is selected, wherever that was begun
        return Field().hasSelectedText() ? Field().selectionEnd() : Field().cursorPosition();
    }
    void SetHint(const wchar_t* hint) override {
        Field().setPlaceholderText(FromWide(hint));
        // The hint is also one of the names that a screen reader can fall back on.
        SetSpokenName(NameFrom::Hint, FromWide(hint));
    }
    void SetReadOnly(bool readOnly) override { Field().setReadOnly(readOnly); }

private:
    // setText emits textChanged where the text differs, so this path can reach OnTextChanged, but
    // not OnChar.
    void ShowText(const QString& text) override { Field().setText(text); }
    QString ShownText() const override { return Field().text(); }

    void Typed(const std::wstring& text) {
        // An input method may commit several characters at once. All go to the callback that was
        // set when they came, even if one of the calls sets another.
        if (const auto callback = m_callback)
            for (const wchar_t character : text)
                Call([&] { callback->OnChar(character); });
    }
    LineEdit& Field() const { return *static_cast<LineEdit*>(Widget()); }

    CMiniComPointerT<ZQ::UI::ITextChangedCallback> m_callback;
};

const Element<Edit> edit("edit");

} // namespace
} // namespace Viewkit
