/*
 * Hands out the look's pictures, fonts and colours as native objects, and turns such objects back
 * into Qt values. ResourceService checks the name and makes the object; pictures and colours then
 * ask Look again at each use, while a font is given its value at once. PixelsOf and FontOf know
 * the kit's own classes by a cast, and treat other objects through their interface.
 */
#include "platform/viewkit/look/Resources.h"

#include "platform/viewkit/Services.h"
#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/look/Look.h"

namespace Viewkit {
namespace {

// Both keep their name and look it up anew, so that they follow the theme.
class NamedDrawable : public CBaseMiniComImplT<NamedDrawable, ZQ::UI::INativeDrawable> {
public:
    explicit NamedDrawable(std::string name) : m_name(std::move(name)) {}

    ZQ::Services::INativeImage* GetImage() override {
        const QImage picture = Application::Get().HasQt() ? Look::Picture(m_name) : QImage();
        // The cache key changes with the picture, so the native image is made again only when Look
        // gives another one. The returned pointer stays owned by this object, until a later call
        // replaces the image.
        if (!m_image || m_shown != picture.cacheKey()) {
            m_image = Image::From(picture);
            m_shown = picture.cacheKey();
        }
        return m_image.Get();
    }
    const std::string& Name() const { return m_name; }

private:
    std::string m_name;
    CMiniComPointerT<ZQ::Services::INativeImage> m_image;
    qint64 m_shown = 0;
};

class NamedColor : public CBaseMiniComImplT<NamedColor, ZQ::UI::INativeColor> {
public:
    explicit NamedColor(std::string name) : m_name(std::move(name)) {}

    ZQ::Types::ZQColor GetColor() override {
        // The name was known when the object was made, but a later theme may lack it.
        const QColor color = Look::Color(m_name).value_or(Qt::black);
        return {static_cast<std::uint8_t>(color.red()), static_cast<std::uint8_t>(color.green()),
                static_cast<std::uint8_t>(color.blue()), static_cast<std::uint8_t>(color.alpha())};
    }

private:
    std::string m_name;
};

// Passes the reference to the new object on to the caller. It returns true so that it can end a
// chain of "&&": the object is made only if the checks before it held, and `out` is otherwise left
// untouched.
template <class Made, class Out>
bool Give(Made* made, Out** out) {
    *out = CMiniComPointerT<Out>(made).Detach();
    return true;
}

class ResourceService : public ZQ::UI::INativeResourceService {
public:
    bool LoadDrawable(const char* name, ZQ::UI::INativeDrawable** out) override {
        // Ready() comes first, for loading a drawing asks qApp for the pixel ratio.
        return Ready() && !Look::Picture(name).isNull() && Give(new NamedDrawable(name), out);
    }
    bool LoadFont(const char* name, ZQ::UI::INativeFont** out) override {
        const auto font = Ready() ? Look::Font(name) : std::nullopt;
        return font && Give(new Font(*font), out);
    }
    bool LoadColor(const char* name, ZQ::UI::INativeColor** out) override {
        return Ready() && Look::Color(name) && Give(new NamedColor(name), out);
    }

private:
    static bool Ready() { return Application::Get().HasQt(); }
};

const ProvidesService<ZQ::UI::INativeResourceService, ResourceService> provider;

} // namespace

CMiniComPointerT<ZQ::UI::INativeDrawable> DrawableOf(const QString& name) {
    CMiniComPointerT<ZQ::UI::INativeDrawable> drawable;
    if (!Eternal<ResourceService>()->LoadDrawable(name.toUtf8().constData(), drawable.Receive()))
        Log("no such picture", name.toUtf8().constData());
    return drawable;
}

QImage PixelsOf(ZQ::UI::INativeDrawable* drawable, const QColor& icon) {
    const auto* const named = dynamic_cast<NamedDrawable*>(drawable);
    // Other drawables, and null, go to the overload that takes no colour.
    return named ? Look::Picture(named->Name(), icon) : PixelsOf(drawable);
}

QColor ColorOf(ZQ::UI::INativeColor& color) {
    const auto value = color.GetColor();
    return QColor(value.red, value.green, value.blue, value.alpha);
}

QFont FontOf(ZQ::UI::INativeFont& font) {
    if (const auto* const own = dynamic_cast<Font*>(&font))
        return own->Value();
    // Rebuilt from what the interface tells, with the size taken as pixels.
    QFont result(FromWide(font.GetFamily()));
    result.setPixelSize(font.GetSize());
    result.setBold(font.IsBold());
    result.setItalic(font.IsItalic());
    return result;
}

} // namespace Viewkit
