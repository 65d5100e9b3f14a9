#pragma once

#include <string>
#include <vector>

namespace ZQ::Services {
struct INativeImage;
}

namespace Varnu::UI {

// The looks of the program that are installed, each a package in the folder "theme" of the application's
// data, named by the file without its extension. The empty name is the built-in look. UI thread; GetThemeList
// and GetCurrent any thread.
class CThemeManager {
public:
    virtual ~CThemeManager() = default;

    // Shows the theme that was chosen last.
    virtual void Init() = 0;
    virtual void ChangeTheme(const std::string& id) = 0;
    virtual void AddTheme(const std::string& id) = 0; // its package has just been put into the folder
    // Puts the themes that come with the program into the folder, in place of older copies.
    virtual void InstallShippedThemes() = 0;
    virtual void GetThemeList(std::vector<std::string>& ids) = 0; // adds to the list
    virtual void DeleteTheme(const std::string& id) = 0;
    // A new image without a reference; null when the theme has none.
    virtual ZQ::Services::INativeImage* GetPreviewImg(const std::string& id) = 0;
    virtual void ResetDefault() = 0;
    virtual std::string GetCurrent() = 0;
};

} // namespace Varnu::UI

namespace G {
Varnu::UI::CThemeManager* ThemeManager();
} // namespace G
