#pragma once

#include "kernel/DataObjects.h"

#include <string>

// The installed themes for other plug-ins: the component "com.zorvan.theme.shop", one object for all. Any
// thread. What changes something returns before it is done.
struct ZORVAN_API IThemeShop : IMiniComBase {
    virtual void GetInstalledThemeList(IDllList** out) = 0; // IDllStringA objects
    virtual void DeleteTheme(const char* id) = 0;
    virtual void AddTheme(const char* id) = 0;
    virtual void ApplyTheme(const char* id) = 0;
    virtual const char* GetCurrentTheme() = 0; // valid until the next call
};

namespace Varnu::UI {

class ThemeShopImpl : public CBaseMiniComImplT<ThemeShopImpl, IThemeShop> {
public:
    static ThemeShopImpl* CreateInstance();

    void GetInstalledThemeList(IDllList** out) override;
    void DeleteTheme(const char* id) override;
    void AddTheme(const char* id) override;
    void ApplyTheme(const char* id) override;
    const char* GetCurrentTheme() override;

private:
    std::string m_current;
};

} // namespace Varnu::UI
