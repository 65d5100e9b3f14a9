/*
 * Turns a theme package into a look for the view toolkit. The constructor opens the package and
 * reads its description; Apply then copies the described colours and images into a new theme
 * object and hands it to the theme service in one go. Images are read from the package only when
 * Apply or GetPreview needs them.
 */
#include "Postwerk/theme/ThemePackage.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/viewkit/Images.h"
#include "platform/viewkit/Theme.h"

#include <boost/algorithm/string.hpp>

#include <cstdlib>
#include <map>

namespace Varnu::UI {
namespace {

using ZQ::Services::INativeImage;
using ZQ::Types::ZQColor;

// "red,green,blue" in decimal. Larger parts run over into the next one.
ZQColor ToColor(const std::string& text) {
    // "255,128,0" is packed to 0x0080FF and gives {255, 128, 0}, while "300,0,0" gives {44, 1, 0},
    // as 300 is 256 + 44. Adjacent commas count as one, and any number of parts other than three
    // gives {0, 0, 0}.
    std::vector<std::string> parts;
    boost::split(parts, text, boost::is_any_of(","), boost::token_compress_on);
    if (parts.size() != 3)
        return {0, 0, 0};
    std::uint32_t value = 0;
    for (int i = 0; i < 3; ++i)
        value |= std::uint32_t(std::strtol(parts[i].c_str(), nullptr, 10)) << (8 * i);
    return {std::uint8_t(value), std::uint8_t(value >> 8), std::uint8_t(value >> 16)};
}

} // namespace

CThemePackage::CThemePackage(const std::wstring& path) {
    std::string text;
    m_package.Open(path, true);
    m_package.Read("theme.json", text);
    // If the text is empty or no JSON, the description is null, and its colours and images read as
    // empty lists.
    m_description = json11::ParseOrNull(text);
}

INativeImage* CThemePackage::__ReadImage(const std::string& entry) {
    std::string bytes;
    m_package.Read(entry, bytes);
    auto* const images = CDllApplication::GetServices()->GetImageService();
    return bytes.empty() || !images ? nullptr : images->Decode(bytes.data(), int(bytes.size()));
}

void CThemePackage::Apply() {
    auto* const themes = CDllApplication::GetServices()->GetThemeService();
    CMiniComPointerT<ZQ::Services::INativeOneTheme> theme;
    if (!themes || !themes->CreateTheme(theme.Receive()))
        return;
    for (const auto& color : m_description["colors"].array_items())
        theme->SetColor(color["colorid"].string_value().c_str(), ToColor(color["color"].string_value()));
    std::map<std::string, CMiniComPointerT<INativeImage>> pictures; // many ids may share one
    // The test is for the key and not for the picture, so an entry that can't be decoded is tried
    // once and not again for each id. The map holds the pictures until ApplyTheme has returned.
    for (const auto& image : m_description["images"].array_items()) {
        const std::string& entry = image["image"].string_value();
        if (!pictures.contains(entry))
            pictures[entry] = __ReadImage(entry);
        theme->SetImage(image["imageid"].string_value().c_str(), pictures[entry].Get());
    }
    themes->ApplyTheme(theme.Get());
}

void CThemePackage::ApplyBuiltIn() {
    // A null theme stands for the built-in look.
    if (auto* const themes = CDllApplication::GetServices()->GetThemeService())
        themes->ApplyTheme(nullptr);
}

INativeImage* CThemePackage::GetPreview() {
    return __ReadImage(m_description["preview"].string_value());
}

} // namespace Varnu::UI
