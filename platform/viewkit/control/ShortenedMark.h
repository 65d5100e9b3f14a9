/*
 * Draws a check box or radio button whose text and picture are painted here, while Qt's style
 * draws only the mark. The text is kept twice: in m_text for measuring and painting, and in the
 * button itself for screen readers. Since Qt then does not know what is shown, size, painting and
 * the area for clicks are all worked out here. The measured width is kept until Changed throws it
 * away, so whatever alters text, font or picture has to call that.
 */
#pragma once

#include "platform/viewkit/control/Icon.h"
#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/look/Look.h"

#include <QCheckBox>
#include <QEvent>
#include <QRadioButton>
#include <QStyleOptionButton>
#include <QStylePainter>

namespace Viewkit {

// A check box or radio button on one line. It can be narrower than its text, which then ends in dots.
template <class Button, QStyle::ControlElement kWhole, QStyle::SubElement kContents,
          QStyle::ContentsType kKind>
class ShortenedMark : public Button {
public:
    Icon picture;

    void ShowText(const QString& text) {
        // exchange returns the old text, so this stores the new one and stops if the two are
        // equal.
        if (std::exchange(m_text, text) == text)
            return;
        // Qt takes a single & as the sign of a shortcut key: "R&D" has to be handed over as
        // "R&&D".
        this->setText(QString(text).replace('&', "&&")); // for screen readers
        Changed();
    }
    void Changed() {
        // Forgotten before updateGeometry, so that a layout asking for the size gets a new
        // measurement.
        m_textWidth = -1;
        this->updateGeometry();
        this->update();
    }

    QSize sizeHint() const override { return SizeWith(TextWidth()); }
    QSize minimumSizeHint() const override {
        constexpr int kLetters = 3;
        // A short text keeps its full width. One 80 wide, with letters of 7 on average, may shrink
        // to 21, plus the picture and the mark.
        return SizeWith(std::min(TextWidth(), kLetters * this->fontMetrics().averageCharWidth()));
    }

protected:
    // Qt knows neither the text nor the picture, and would take clicks on the mark alone.
    bool hitButton(const QPoint& place) const override { return this->rect().contains(place); }

    void changeEvent(QEvent* event) override {
        if (event->type() == QEvent::FontChange)
            Changed();
        Button::changeEvent(event);
    }

    void paintEvent(QPaintEvent*) override {
        QStylePainter painter(this);
        const QStyleOptionButton option = Bare();
        painter.drawControl(kWhole, option);
        QRect room = this->style()->subElementRect(kContents, &option, this);
        const QSize size = picture.Size();
        // A picture without text is centred: 16 wide in a room of 40, it starts 12 in. With text
        // it stands at the left.
        const int left = room.x() + (m_text.isEmpty() ? (room.width() - size.width()) / 2 : 0);
        painter.drawImage(left, room.y() + (room.height() - size.height()) / 2,
                          PixelsIn(*this, picture.picture.Get()));
        room.setLeft(room.x() + BeforeText());
        painter.setPen(this->palette().color(this->foregroundRole()));
        PaintLine(painter, room, m_text, this->font(), Qt::AlignLeft);
    }

private:
    // Qt's style draws the ground and the mark only.
    QStyleOptionButton Bare() const {
        QStyleOptionButton option;
        this->initStyleOption(&option);
        // With its text left in, the style would paint it as well, under the one drawn here.
        option.text.clear();
        return option;
    }
    int BeforeText() const {
        const int width = picture.Size().width();
        // The gap counts only between a picture and a text: 16 and a gap of 4 make 20, but 16
        // without text.
        return width > 0 && !m_text.isEmpty() ? width + picture.gap : width;
    }
    int TextWidth() const {
        // Must come before the check: polishing can change the font, which resets m_textWidth.
        this->ensurePolished();
        if (m_textWidth < 0)
            m_textWidth = LineWidth(m_text, this->font());
        return m_textWidth;
    }
    QSize SizeWith(int textWidth) const {
        const QStyleOptionButton option = Bare();
        const int height = std::max(Look::LineHeight(this->font()), picture.Size().height());
        // The style adds the room for the mark and its spacing to these contents.
        return this->style()->sizeFromContents(kKind, &option, QSize(BeforeText() + textWidth, height), this);
    }

    QString m_text;
    mutable int m_textWidth = -1;
};

using CheckMark =
    ShortenedMark<QCheckBox, QStyle::CE_CheckBox, QStyle::SE_CheckBoxContents, QStyle::CT_CheckBox>;
using RadioMark = ShortenedMark<QRadioButton, QStyle::CE_RadioButton, QStyle::SE_RadioButtonContents,
                                QStyle::CT_RadioButton>;

} // namespace Viewkit
