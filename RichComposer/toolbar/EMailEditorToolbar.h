#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"
#include "RichComposer/control/PictureFiles.h"

#include <array>
#include <list>

namespace Varnu::UI {
class CRichComposer;
}

namespace Varnu::PluginNS {

// Gives the formatting controls of the editor's host their work, and shows the style at the caret in them. A
// control that the layout lacks is left out.
class CEMailEditorToolbar {
public:
    explicit CEMailEditorToolbar(UI::CRichComposer& view) : m_view(view) {}

    void Attach(ZQ::UI::IUIObject* host);
    void OnEditorSelectionStyleChanged(const std::string& text);
    void SetFontSize(int pixels);
    void SetFontNameByIndex(int index); // in the menu
    ZQ::UI::INativeWindow* GetNativeWindow() const;

private:
    // A colour button with the swatch in it.
    struct color_tool_t {
        void (UI::CRichComposer::*apply)(unsigned int);
        unsigned int plain; // what "no colour" stands for
        UI::CPlainViewWrapper swatch;
    };

    UI::CButton& __AddButton(const char* name, const boost::function<void()>& action);
    void __AttachButtons();
    void __AttachColor(color_tool_t& tool, const char* button, const char* swatch);
    void __ApplyColor(color_tool_t& tool, unsigned int color);
    void __InitSizeMenu();
    void __InitFontMenu();
    void __ShowFont(const std::wstring& name);
    void __OnFontNameSelect(const std::wstring& name);
    void __OnBtnInsertImage();

    UI::CRichComposer& m_view;
    UI::CPanelView m_host;
    std::list<UI::CButton> m_buttons;
    std::array<UI::CCheckbox, 4> m_styles;
    UI::CCheckbox m_spellCheck;
    color_tool_t m_foreColor{}, m_backColor{};
    UI::CPopupButtonWrapper m_size, m_font;
    std::vector<std::wstring> m_fonts; // of the menu
    std::wstring m_shownFont;
    ThirdP::CZQScreenCaptureTmpFileWrapper m_capture;
    CLifeToken m_life;
};

} // namespace Varnu::PluginNS
