#include "RichComposer/toolbar/EMailEditorToolbar.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/dlg/StyleDialogs.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "RichComposer/EMailEditorJSonUtlis.h"
#include "RichComposer/control/PictureFiles.h"
#include "RichComposer/control/RichComposerView.h"
#include "RichComposer/toolbar/ColorPickerForm.h"
#include "RichComposer/toolbar/CommonFontManager.h"
#include "RichComposer/toolbar/JustifyForm.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::PluginNS {
namespace {

using UI::CRichComposer;

struct font_size_t {
    const wchar_t* points;
    int pixels;
};
constexpr font_size_t kFontSizeInfoArr[] = {{L"8", 11},  {L"9", 12},  {L"10", 13}, {L"10.5", 14},
                                            {L"11", 15}, {L"12", 16}, {L"14", 19}, {L"18", 24},
                                            {L"24", 32}, {L"36", 48}, {L"72", 96}};
constexpr std::string_view kStyleLetters = "bius";
constexpr int kFontPanelId = 65535;
constexpr unsigned int kBlack = 0, kSilver = 0xc0c0c0, kWhite = 0xffffff;

constexpr std::pair<const char*, void (CRichComposer::*)()> kPlainButtons[] = {
    {"tb_editor_undo", &CRichComposer::DoUndo},
    {"tb_editor_redo", &CRichComposer::DoRedo},
    {"tb_editor_order", &CRichComposer::DoOrderList},
    {"tb_editor_unorder", &CRichComposer::DoUnorderList},
    {"tb_editor_increaselineheight", &CRichComposer::WidenLines},
    {"tb_editor_decreaselineheight", &CRichComposer::NarrowLines},
    {"tb_editor_stylebrush", &CRichComposer::DoStyleBrush},
    {"tb_editor_link", &CRichComposer::DoLink},
    {"tb_editor_removeformat", &CRichComposer::RemoveFormat},
};

CCommonFontManager& Fonts() {
    return *CCommonFontManager::GetInstance();
}

} // namespace

void CEMailEditorToolbar::Attach(ZQ::UI::IUIObject* host) {
    m_host.Attach(host);
    __AttachButtons();
    for (std::size_t i = 0; i < m_styles.size(); ++i) {
        const std::string letter(1, kStyleLetters[i]);
        m_styles[i].Attach(m_host.FindControl("tb_editor_font_" + letter));
        m_styles[i].SetOnCheckChanged([this, letter](bool) {
            m_view.SetFocus();
            m_view.ChangeFontStyle(letter);
        });
    }
    m_spellCheck.Attach(m_host.FindControl("tb_editor_spellcheck"));
    m_spellCheck.SetOnCheckChanged([this](bool) {
        m_view.SetFocus();
        m_view.SetSpellCheck();
    });

    m_foreColor.apply = &CRichComposer::SetForeColor;
    m_foreColor.plain = kBlack;
    __AttachColor(m_foreColor, "btn_fore", "fore_color_view");
    m_backColor.apply = &CRichComposer::SetBgColor;
    m_backColor.plain = kWhite;
    __AttachColor(m_backColor, "btn_bg", "bg_color_view");

    m_size.Attach(m_host.FindControl("tb_editor_font_size_edit"));
    m_font.Attach(m_host.FindControl("tb_editor_font_type_edit"));
    __InitSizeMenu();
    __InitFontMenu();
    m_size.SetSelectedIndex(-1); // until the text tells
    m_font.SetSelectedIndex(-1);
}

// Whatever a button does, the person goes on typing after it.
UI::CButton& CEMailEditorToolbar::__AddButton(const char* name, const boost::function<void()>& action) {
    UI::CButton& button = m_buttons.emplace_back();
    button.Attach(m_host.FindControl(name), [this, action] {
        m_view.SetFocus();
        action();
    });
    return button;
}

void CEMailEditorToolbar::__AttachButtons() {
    for (const auto& [name, operation] : kPlainButtons)
        __AddButton(name, [this, operation] { (m_view.*operation)(); });
    __AddButton("tb_editor_font_align_edit", [this] { m_view.ChangeJustify("center"); });
    __AddButton("tb_editor_font_align_btn", [this] {
        CJustifyForm::Popup(m_host.FindControl("tb_editor_font_align_btn"), m_view.GetControl());
    });
    __AddButton("tb_image", [this] { __OnBtnInsertImage(); });

    m_capture.SetCallback(
        m_life.Guard(UI::Dlg::PathCallback([this](const std::wstring& path) { m_view.InsertImage(path); })));
    __AddButton("tb_screen", [this] {
        m_capture.StartCapture();
    }).SetVisible(ThirdP::CZQScreenCaptureWrapper::IsAvailable());
}

void CEMailEditorToolbar::__AttachColor(color_tool_t& tool, const char* button, const char* swatch) {
    tool.swatch.Attach(m_host.FindControl(swatch));
    tool.swatch.SetBackgroundColor(kSilver);
    const auto fromDialog =
        m_life.Guard(UI::Dlg::CColorChoseDialog::Callback([this, &tool](bool chosen, unsigned int color) {
            if (chosen)
                __ApplyColor(tool, color);
        }));
    const auto picked =
        m_life.Guard(IColorPickerAction::Callback([=, this, &tool](unsigned int color, from_type_t from) {
            if (from == from_type_t::Palette)
                __ApplyColor(tool, color);
            else
                UI::Dlg::CColorChoseDialog::Open(GetNativeWindow(), kBlack, fromDialog);
        }));
    __AddButton(button, [=, this, &tool] {
        IColorPickerAction::Popup(tool.plain, m_host.FindControl(button), picked);
    });
}

void CEMailEditorToolbar::__ApplyColor(color_tool_t& tool, unsigned int color) {
    (m_view.*tool.apply)(color);
    tool.swatch.SetBackgroundColor(color);
}

void CEMailEditorToolbar::__InitSizeMenu() {
    std::vector<std::wstring> titles;
    for (const font_size_t& size : kFontSizeInfoArr)
        titles.push_back(size.points);
    m_size.SetChoices(titles, m_life.Guard(boost::function<void(int)>(
                                  [this](int index) { SetFontSize(kFontSizeInfoArr[index].pixels); })));
}

void CEMailEditorToolbar::__InitFontMenu() {
    UI::CPopupMenuWrapper menu;
    menu.Create();
    Fonts().GetDisplayFontList(m_fonts);
    for (int id = 0; const std::wstring& name : m_fonts)
        menu.AddItem(LangUtils::GetMText(CCodecConvertHelper::UnicodeToUtf8(name)), id++);
    menu.AddSeparator();
    menu.AddItem(LangUtils::GetMText("font panel"), kFontPanelId);
    const auto fromDialog =
        m_life.Guard(UI::Dlg::CFontChooseDialog::Callback([this](bool, const std::wstring& name) {
            name.empty() ? __ShowFont(m_shownFont) : __OnFontNameSelect(name);
        }));
    menu.SetCallback(new UI::CMenuFunction(m_life.Guard(boost::function<void(int)>([=, this](int id) {
        if (id == kFontPanelId)
            UI::Dlg::CFontChooseDialog::OpenForFontName(GetNativeWindow(), L"", fromDialog);
        else
            SetFontNameByIndex(id);
    }))));
    m_font.SetMenu(&menu);
}

void CEMailEditorToolbar::SetFontSize(int pixels) {
    m_view.SetFocus();
    m_view.ChangeFontSize(std::to_string(pixels) + "px");
}

void CEMailEditorToolbar::SetFontNameByIndex(int index) {
    __OnFontNameSelect(std::wstring(m_fonts.at(index)));
}

void CEMailEditorToolbar::__OnFontNameSelect(const std::wstring& name) {
    __ShowFont(name);
    m_view.SetFocus();
    m_view.ChangeFontName(name);
}

// An installed font that the menu lacks comes into it. Any other one is still what the text asks for.
void CEMailEditorToolbar::__ShowFont(const std::wstring& name) {
    m_shownFont = name;
    if (std::ranges::find(m_fonts, name) == m_fonts.end()) {
        Fonts().DoUserSelect(name);
        __InitFontMenu();
    }
    if (const auto found = std::ranges::find(m_fonts, name); found != m_fonts.end())
        m_font.SetSelectedIndex(int(found - m_fonts.begin()));
    else
        m_font.SetText(name);
}

void CEMailEditorToolbar::__OnBtnInsertImage() {
    UI::Dlg::COpenFileDialog::Open(
        GetNativeWindow(),
        LangUtils::GetMText("image file filter *.jpg*.bmp*.png*.jpeg*.gif|*.jpg;*.bmp;*.png;*.jpeg;*.gif"),
        m_life.Guard(UI::Dlg::PathCallback([this](const std::wstring& path) {
            if (!path.empty())
                m_view.InsertChosenImage(path);
        })));
}

// The controls report only what the person does, so nothing of this goes back to the page.
void CEMailEditorToolbar::OnEditorSelectionStyleChanged(const std::string& text) {
    EditorConfig_t style;
    if (!EMailEditorJSonUtlis::ParseEditorStyle(text, style))
        return;
    for (std::size_t i = 0; i < m_styles.size(); ++i)
        m_styles[i].SetChecked(style.styles.find(kStyleLetters[i]) != std::string::npos);
    const auto size = std::ranges::find(kFontSizeInfoArr, style.FontSize, &font_size_t::pixels);
    if (size != std::end(kFontSizeInfoArr))
        m_size.SetSelectedIndex(int(size - kFontSizeInfoArr));
    const std::string name = boost::trim_copy_if(style.FontName, boost::is_any_of("' "));
    if (!name.empty())
        __ShowFont(CCodecConvertHelper::Utf8ToUnicode(name));
    m_foreColor.swatch.SetBackgroundColor(style.ForeColor);
    m_backColor.swatch.SetBackgroundColor(style.BackColor);
}

ZQ::UI::INativeWindow* CEMailEditorToolbar::GetNativeWindow() const {
    return m_host.GetControl() ? m_host.GetControl()->GetWindow() : nullptr;
}

} // namespace Varnu::PluginNS
