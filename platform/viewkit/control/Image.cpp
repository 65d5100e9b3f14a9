/*
 * Draws a picture or, in its place, a letter on a coloured disc. The view takes either from the
 * layout or from callers, stores it in the widget and has it measured and painted anew. An empty
 * discColor means picture, so a new picture clears it, and a letter drops the picture first. Round
 * pictures and discs are kept in QPixmapCache under keys made of what they were drawn from.
 */
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/control/Icon.h"
#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Look.h"
#include "platform/viewkit/look/Resources.h"

#include <QFrame>
#include <QPainter>
#include <QPixmapCache>

#include <cstring>

namespace Viewkit {
namespace {

// Shows a picture in its own size, or smaller where the room is small, a round one as large as the room; or a
// letter on a disc.
class ImageWidget : public QFrame {
public:
    CMiniComPointerT<ZQ::UI::INativeDrawable> drawable;
    QString letter;
    std::string discColor; // empty while it shows no letter
    bool round = false;

    QSize sizeHint() const override {
        // Margins from a style sheet are known only after polishing, and a layout may ask for the
        // size before the widget is first shown.
        ensurePolished();
        const QSize size =
            discColor.empty() ? Pixels().deviceIndependentSize().toSize() : QSize(kDisc, kDisc);
        return size.grownBy(contentsMargins());
    }
    QSize minimumSizeHint() const override {
        const QSize whole = sizeHint();
        // What is up to 32 wide with its margins doesn't shrink. A picture of 200 may shrink down
        // to the margins, so it doesn't hold a window open.
        return whole.width() <= kLargestIcon ? whole : QSize(0, 0).grownBy(contentsMargins());
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        QFrame::paintEvent(event);
        QPainter painter(this);
        if (discColor.empty())
            PaintPicture(painter);
        else
            PaintLetter(painter);
    }

private:
    static constexpr int kDisc = 32, kLargestIcon = 32;

    QImage Pixels() const { return PixelsIn(*this, drawable.Get()); }

    QRect InMiddle(QSize size) const {
        const QRect room = contentsRect();
        return {room.topLeft() +
                    QPoint((room.width() - size.width()) / 2, (room.height() - size.height()) / 2),
                size};
    }

    void PaintPicture(QPainter& painter) const {
        const QImage pixels = Pixels();
        const QSize room = contentsRect().size();
        QSize size = pixels.deviceIndependentSize().toSize();
        // Only a round picture is ever enlarged. In a room of 50 x 50, one of 200 x 100 becomes 50
        // x 25, and one of 20 x 20 stays as it is, or grows to 50 x 50 if round.
        if (round || size.width() > room.width() || size.height() > room.height())
            size.scale(room, Qt::KeepAspectRatio);
        // Scaling an empty size gives the whole room, so the size alone wouldn't tell that there
        // is no picture.
        if (pixels.isNull() || size.isEmpty())
            return;
        // The pixels are made for the screen and the rectangle stays in logical units: 32 at a
        // ratio of 1.5 is drawn from 48 pixels and stays sharp.
        if (round)
            painter.drawPixmap(InMiddle(size), Rounded(pixels, size * devicePixelRatioF()));
        else
            painter.drawImage(InMiddle(size), Scaled(pixels, size * devicePixelRatioF()));
    }

    // Qt's painter alone would leave out pixels.
    static QImage Scaled(const QImage& pixels, QSize size) {
        // The caller has settled the proportions; keeping them here again could give a size other
        // than the one asked for.
        return pixels.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }

    // Kept, since a list that scrolls draws its avatars again and again.
    static QPixmap Rounded(const QImage& pixels, QSize size) {
        // QImage gets another cacheKey when its content changes, so a changed picture doesn't find
        // the old disc.
        const QString key =
            QString("round %1 %2 %3").arg(pixels.cacheKey()).arg(size.width()).arg(size.height());
        if (QPixmap kept; QPixmapCache::find(key, &kept))
            return kept;
        QImage scaled = Scaled(pixels, size);
        // The disc has a ratio of 1 too, so each pixel of the brush falls on one of the disc.
        scaled.setDevicePixelRatio(1);
        QPixmap disc(size);
        disc.fill(Qt::transparent);
        QPainter painter(&disc);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(scaled); // a clip would have steps
        painter.drawEllipse(disc.rect());
        // Ended by hand, since the cache and the caller take the disc while the painter object
        // still exists.
        painter.end();
        QPixmapCache::insert(key, disc);
        return disc;
    }

    void PaintLetter(QPainter& painter) const {
        // The shorter side, so that it stays a circle: a room of 40 x 32 gives a disc of 32.
        const int size = std::min(contentsRect().width(), contentsRect().height());
        if (size > 0)
            painter.drawPixmap(InMiddle({size, size}).topLeft(), Disc(size));
    }

    // Kept too.
    QPixmap Disc(int size) const {
        // Looked up at each painting and made part of the key, so a change of colours leads to a
        // new disc without clearing the cache.
        const QColor ground = Look::Color(discColor).value_or(Qt::gray),
                     ink = Look::Color("avatar_text").value_or(Qt::white);
        const qreal scale = devicePixelRatioF();
        const int pixels = qRound(size * scale);
        const QString key =
            QString::asprintf("disc %d %d %x %x ", size, pixels, ground.rgba(), ink.rgba()) + letter;
        if (QPixmap kept; QPixmapCache::find(key, &kept))
            return kept;
        QPixmap disc(pixels, pixels);
        // From here the painter counts in logical units: at a ratio of 1.5 a size of 32 covers 48
        // pixels.
        disc.setDevicePixelRatio(scale);
        disc.fill(Qt::transparent);
        QPainter painter(&disc);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ground);
        painter.drawEllipse(QRectF({}, disc.deviceIndependentSize()));
        QFont face = Look::Font("strong").value_or(font());
        // A disc of 32 gets letters of 12 pixels. At sizes below 3 the division gives 0, which Qt
        // doesn't accept.
        face.setPixelSize(std::max(size * 2 / 5, 1));
        painter.setPen(ink);
        PaintLine(painter, {0, 0, size, size}, letter, face, Qt::AlignHCenter);
        painter.end();
        QPixmapCache::insert(key, disc);
        return disc;
    }
};

class ImageView : public Control, public ZQ::UI::IImageViewAction {
public:
    ImageView() : Control(new ImageWidget) {}

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "image")
            SetDrawable(DrawableOf(value).Get());
        else if (name == "round")
            Shown().round = value == "yes";
        else
            return Control::SetAttribute(name, value);
        return true;
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IImageViewAction") == 0 ? static_cast<ZQ::UI::IImageViewAction*>(this)
                                                          : nullptr;
    }

    void SetImage(ZQ::Services::INativeImage* image) override {
        // The smart pointer lives to the end of the statement, so the new drawable is there while
        // SetDrawable stores it. A null image takes the picture away.
        SetDrawable(image ? CMiniComPointerT<ImageDrawable>(new ImageDrawable(image)).Get() : nullptr);
    }
    void SetDrawable(ZQ::UI::INativeDrawable* drawable) override {
        Shown().drawable = drawable;
        // Otherwise the widget would go on painting the letter.
        Shown().discColor.clear();
        OnLookChanged();
    }
    ZQ::UI::INativeDrawable* GetDrawable() override { return Shown().drawable.Get(); }
    void SetLetter(const wchar_t* letter, const char* color) override {
        // Must come first, as it clears the colour that is set below. The repaint it asks for
        // comes later, when letter and colour are in place.
        SetDrawable(nullptr);
        Shown().letter = FromWide(letter);
        // Must not be null, as a std::string can't be made from that; with an empty colour the
        // letter isn't shown.
        Shown().discColor = color;
    }
    void OnLookChanged() override {
        if (GetLayout().width <= 0 || GetLayout().height <= 0) // else no picture moves anything
            Shown().updateGeometry();
        Shown().update();
    }

private:
    ImageWidget& Shown() const { return *static_cast<ImageWidget*>(Widget()); }
};

const Element<ImageView> image("image");

} // namespace
} // namespace Viewkit
