#include "RichComposer/toolbar/ColorPickerForm.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "RichComposer/toolbar/ToolPopup.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

struct named_color_t {
    const char* name;
    unsigned int rgb; // as a style sheet writes it

    unsigned int Color() const { return rgb >> 16 | (rgb & 0xff00) | (rgb & 0xff) << 16; }
};

constexpr int kColumns = 8;
constexpr named_color_t gColorTable[] = {
    {"Black", 0x000000},
    {"Brown", 0x993300},
    {"Olive Green", 0x333300},
    {"Dark Green", 0x003300},
    {"Dark Teal", 0x003366},
    {"Dark blue", 0x000080},
    {"Indigo", 0x333399},
    {"Gray-80%", 0x333333},
    {"Dark Red", 0x800000},
    {"Orange", 0xff6600},
    {"Dark Yellow", 0x808000},
    {"Green", 0x008000},
    {"Teal", 0x008080},
    {"Blue", 0x0000ff},
    {"Violet", 0x800080},
    {"Gray-50%", 0x808080},
    {"Red", 0xff0000},
    {"Light Orange", 0xff9900},
    {"Lime", 0x99cc00},
    {"Sea Green", 0x339966},
    {"Aqua", 0x33cccc},
    {"Light Blue", 0x3366ff},
    {"Plum", 0x993366},
    {"Gray-40%", 0x969696},
    {"Pink", 0xff00ff},
    {"Gold", 0xffcc00},
    {"Yellow", 0xffff00},
    {"Bright Green", 0x00ff00},
    {"Turquoise", 0x00ffff},
    {"Sky Blue", 0x00ccff},
    {"Blue-Gray", 0x666699},
    {"Gray-25%", 0xc0c0c0},
    {"Rose", 0xff99cc},
    {"Tan", 0xffcc99},
    {"Light Yellow", 0xffff99},
    {"Light Green", 0xccffcc},
    {"Light Turquoise", 0xccffff},
    {"Pale Blue", 0x99ccff},
    {"lavender", 0xcc99ff},
    {"White", 0xffffff},
};

class CColorPickerForm : public CToolPopupT<CColorPickerForm> {
public:
    CColorPickerForm(unsigned int plain, IColorPickerAction::Callback callback)
        : CToolPopupT("email/editor_color_picker.xml")
        , m_plain(plain)
        , m_callback(std::move(callback)) {}

    void BuildUI() override {
        CToolPopupT::BuildUI();
        _AddChoice(FindControl("systemc_color"), [this] { __Report(0, from_type_t::SystemButton); });
        _AddChoice(FindControl("btn_clear"), [this] { __Report(m_plain, from_type_t::Palette); });
        for (int index = 0; const named_color_t& entry : gColorTable) {
            ZQ::UI::IUIObject* const row = FindControl("row_" + std::to_string(index / kColumns + 1));
            const std::string name = "cell_" + std::to_string(index++ % kColumns + 1);
            auto& cell = _AddChoice(row ? row->FindChild(name.c_str()) : nullptr,
                                    [this, &entry] { __Report(entry.Color(), from_type_t::Palette); });
            cell.SetBackgroundColor(entry.Color());
            cell.SetToolTip(LangUtils::GetMText(entry.name));
            m_cells.push_back(cell.GetControl());
        }
        __Mark(0);
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        CToolPopupT::KeyDown(info, handled);
        if (handled)
            return;
        handled = true;
        switch (info.key) {
        case ZQ::Types::KeyLeft:
            return __Mark(m_marked - 1);
        case ZQ::Types::KeyRight:
            return __Mark(m_marked + 1);
        case ZQ::Types::KeyUp:
            return __Mark(m_marked - kColumns);
        case ZQ::Types::KeyDown:
            return __Mark(m_marked + kColumns);
        case ZQ::Types::KeyReturn:
            __Report(gColorTable[m_marked].Color(), from_type_t::Palette);
            return Close();
        default:
            handled = false;
        }
    }
    using CToolPopupT::_ShowBelow;

private:
    // The cell that Return picks.
    void __Mark(int index) {
        if (index < 0 || index >= std::ssize(m_cells))
            return;
        m_cells[m_marked]->SetSelected(false);
        m_marked = index;
        m_cells[m_marked]->SetSelected(true);
    }
    void __Report(unsigned int color, from_type_t from) {
        UILoop::Post([callback = m_callback, color, from] { CallCopy(callback, color, from); });
    }

    const unsigned int m_plain;
    const IColorPickerAction::Callback m_callback;
    std::vector<ZQ::UI::IUIObject*> m_cells;
    int m_marked = 0;
};

} // namespace

void IColorPickerAction::Popup(unsigned int plain, ZQ::UI::IUIObject* anchor, const Callback& callback) {
    const auto form = boost::make_shared<CColorPickerForm>(plain, callback);
    form->BuildUI();
    form->_ShowBelow(anchor, 0);
}

} // namespace Varnu::PluginNS
