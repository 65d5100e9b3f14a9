/*
 * Keeps one rectangle that callers write and read through two action interfaces, and is otherwise
 * a plain panel. Position and size can be set apart or together, and both ways end in the same
 * rectangle.
 */
#include "platform/viewkit/control/Panel.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <cstring>

namespace Viewkit {
namespace {

// Remembers the part of a picture that is marked; nothing draws or moves it.
class Crop : public Panel, public ZQ::UI::IRectCropViewAction, public ZQ::UI::IRectCropBoundAction {
public:
    void* GetAction(const char* name) override {
        // The cast matters: each base lies at an address of its own, and a void pointer keeps no
        // type to correct it by.
        if (std::strcmp(name, "IRectCropViewAction") == 0)
            return static_cast<ZQ::UI::IRectCropViewAction*>(this);
        if (std::strcmp(name, "IRectCropBoundAction") == 0)
            return static_cast<ZQ::UI::IRectCropBoundAction*>(this);
        // Other names go on, so the panel's own actions stay within reach.
        return Panel::GetAction(name);
    }
    void SetHighlightRect(const ZQ::Types::ZQRect& rect) override { m_rect = rect; }
    ZQ::Types::ZQRect GetHighlightRect() override { return m_rect; }
    void SetLimitSize(const ZQ::Types::ZQSize&) override {}
    void SetSize(const ZQ::Types::ZQSize& size) override {
        m_rect.width = size.width;
        m_rect.height = size.height;
    }
    void SetPosition(int x, int y) override {
        m_rect.x = x;
        m_rect.y = y;
    }

private:
    ZQ::Types::ZQRect m_rect;
};

const Element<Crop> crop("crop");

} // namespace
} // namespace Viewkit
