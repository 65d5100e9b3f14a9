#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

class CEditView;

// Where a token's text is looked for.
enum search_token_t : int {
    token_keyword,
    token_from,
    token_to,
    token_cc,
    token_subject,
    token_attachment,
    token_person,
    token_label,
};

// The main window's search field, which turns what is typed into tokens. Every change of the tokens fires
// onSearchEMail or, on the address book's page, onSearchAddrBook. UI thread.
class ITokenEditViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<ITokenEditViewAction> CreateNew();

    // The idle frame is the field while it isn't used; the active one holds the edit box, the tokens and the
    // note.
    virtual void Attach(ZQ::UI::IUIObject* edit, ZQ::UI::IUIObject* tokenList, ZQ::UI::IUIObject* note,
                        ZQ::UI::IUIObject* idleFrame, ZQ::UI::IUIObject* activeFrame) = 0;
    virtual CEditView* GetEditor() = 0;
    // In the place of what is typed.
    virtual void AddToken(const std::wstring& text, int type) = 0;
    // Fires no mail search.
    virtual void Clear() = 0;
    virtual void SetFocus(bool focused) = 0;
    // What there is to say of this search, until the tokens change.
    virtual void SetNote(const std::wstring& text) = 0;
};

} // namespace Varnu::UI
