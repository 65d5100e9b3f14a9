#pragma once

#include <QCheckBox>
#include <QRadioButton>
#include <QStyleOptionButton>
#include <QStylePainter>

namespace Viewkit {

// A check box or radio button that can be narrower than its text, which then ends in dots.
template <class Button, QStyle::ControlElement kWhole, QStyle::SubElement kContents>
class ShortenedMark : public Button {
public:
    QSize minimumSizeHint() const override {
        constexpr int kLetters = 3;
        const QFontMetrics metrics = this->fontMetrics();
        const int text = metrics.boundingRect({}, Qt::TextShowMnemonic, this->text()).width();
        const QSize whole = this->sizeHint();
        return {whole.width() - std::max(text - kLetters * metrics.averageCharWidth(), 0), whole.height()};
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QStylePainter painter(this);
        QStyleOptionButton option;
        this->initStyleOption(&option);
        int room = this->style()->subElementRect(kContents, &option, this).width();
        if (!option.icon.isNull())
            room -= option.iconSize.width() + kBesideIcon;
        option.text = option.fontMetrics.elidedText(option.text, Qt::ElideRight, room, Qt::TextShowMnemonic);
        painter.drawControl(kWhole, option);
    }

private:
    static constexpr int kBesideIcon = 4; // Qt's space between icon and text
};

using CheckMark = ShortenedMark<QCheckBox, QStyle::CE_CheckBox, QStyle::SE_CheckBoxContents>;
using RadioMark = ShortenedMark<QRadioButton, QStyle::CE_RadioButton, QStyle::SE_RadioButtonContents>;

} // namespace Viewkit
