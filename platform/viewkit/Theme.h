#pragma once

#include "kernel/MiniCom.h"
#include "platform/viewkit/Types.h"

namespace ZQ::Services {

struct INativeImage;

// Named colours and images that replace those of the built-in look.
struct ZORVAN_API INativeOneTheme : IMiniComBase {
    virtual void SetColor(const char* name, Types::ZQColor color) = 0;
    // Null: no image.
    virtual void SetImage(const char* name, INativeImage* image) = 0;
};

struct ZORVAN_API INativeThemeService {
    virtual ~INativeThemeService() = default;
    virtual bool CreateTheme(INativeOneTheme** out) = 0;
    // Changes open windows too. Null restores the built-in look.
    virtual void ApplyTheme(INativeOneTheme* theme) = 0;
    virtual bool IsDark() = 0; // what is shown now
};

} // namespace ZQ::Services
