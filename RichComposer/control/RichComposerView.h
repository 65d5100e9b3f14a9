#pragma once

#include "DllUIWrapper/wrapper/ChromeView.h"

namespace Varnu::UI {

// The editor's browser view: each operation is one call of the page's script. Colours have red in the lowest
// byte.
class CRichComposer : public CChromeView {
public:
    // Calls the function with one text, or with none.
    void Call(const char* function, const std::string& argument);
    void Call(const char* function) { CallJS(function + std::string("();")); }

    void InsertImage(const std::wstring& path);
    void InsertChosenImage(const std::wstring& path); // a copy of it
    void InsertHTML(const std::string& html, const std::string& options);
    void RemoveTplStr(const std::string& text) { Call("qzt_editor_remove_tpl", text); }
    void AdjustImageSize(int percent) { Call("qzt_editor_change_image_size", std::to_string(percent)); }

    void ChangeFontName(const std::wstring& name);
    void ChangeFontStyle(const std::string& letter) {
        Call("qzt_editor_change_font_style", letter);
    }                                                                                           // of "bius"
    void ChangeFontSize(const std::string& size) { Call("qzt_editor_change_font_size", size); } // "16px"
    void ChangeJustify(const std::string& where) { Call("qzt_editor_change_justify", where); }
    void SetForeColor(unsigned int color);
    void SetBgColor(unsigned int color);

    void DoOrderList() { Call("qzt_editor_make_order_list"); }
    void DoUnorderList() { Call("qzt_editor_make_unorder_list"); }
    void DoIndent() { Call("qzt_editor_make_indent"); }
    void DoOutdent() { Call("qzt_editor_make_outdent"); }
    void WidenLines() { CallJS("qzt_editor_modifyLineheight(2);"); }
    void NarrowLines() { CallJS("qzt_editor_modifyLineheight(-2);"); }
    void DoStyleBrush() { Call("qzt_style_brush"); }
    void DoLink() { Call("qzt_link_edit"); }
    void DoUndo() { Call("qzt_editor_undo"); }
    void DoRedo() { Call("qzt_editor_redo"); }
    void RemoveFormat() { Call("qzt_editor_removeFormat"); }
    void SetSpellCheck() { CallJS("qzt_editor_spellcheck()"); } // switches it on or off
};

} // namespace Varnu::UI
