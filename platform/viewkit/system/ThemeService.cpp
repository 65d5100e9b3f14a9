/*
 * Collects named colours and images into a theme and passes it to Look. A caller gets an empty
 * OneTheme from CreateTheme, fills it through its setters and gives it to ApplyTheme; the setters
 * alone change only the values held in it.
 */
#include "platform/viewkit/Theme.h"

#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/look/Look.h"

namespace Viewkit {
namespace {

class OneTheme : public CBaseMiniComImplT<OneTheme, ZQ::Services::INativeOneTheme> {
public:
    const Look::Theme& Values() const { return m_values; }

    void SetColor(const char* name, ZQ::Types::ZQColor color) override {
        m_values.colors[name] = QColor(color.red, color.green, color.blue);
    }
    void SetImage(const char* name, ZQ::Services::INativeImage* image) override {
        // Null is stored as an empty picture, so it replaces an image set earlier under that name.
        m_values.images[name] = image ? PixelsOf(image) : QImage();
    }

private:
    Look::Theme m_values;
};

class ThemeService : public ZQ::Services::INativeThemeService {
public:
    bool CreateTheme(ZQ::Services::INativeOneTheme** out) override {
        *out = new OneTheme;
        (*out)->AddRef();
        return true;
    }
    void ApplyTheme(ZQ::Services::INativeOneTheme* theme) override {
        // Null applies a theme without any values. Any other theme must come from CreateTheme, as
        // the cast doesn't check.
        Look::SetTheme(theme ? static_cast<OneTheme*>(theme)->Values() : Look::Theme());
    }
    bool IsDark() override { return Look::IsDark(); }
};

const ProvidesService<ZQ::Services::INativeThemeService, ThemeService> provider;

} // namespace
} // namespace Viewkit
