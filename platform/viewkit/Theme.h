#pragma once

#include "kernel/MiniCom.h"

#include <cstdint>

namespace ZQ::Services {

struct INativeImage;

// Named colours and images that replace those of the built-in look.
struct ZORVAN_API INativeOneTheme : IMiniComBase {
    virtual void SetColor(const char* name, std::uint32_t color) = 0; // red in the lowest byte
    // Null: no image.
    virtual void SetImage(const char* name, INativeImage* image) = 0;
};

struct ZORVAN_API INativeThemeService {
    virtual ~INativeThemeService() = default;
    virtual bool CreateTheme(INativeOneTheme** out) = 0;
    // Changes open windows too. Null restores the built-in look.
    virtual void ApplyTheme(INativeOneTheme* theme) = 0;
};

} // namespace ZQ::Services
