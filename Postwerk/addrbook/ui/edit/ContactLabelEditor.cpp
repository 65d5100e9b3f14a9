/*
 * Asks for a section's name in a small dialog and passes the confirmed name to the caller's
 * callback, then closes. The base editor passes on what it gets; the renaming one filters first
 * and calls it only for a real change.
 */
#include "Postwerk/addrbook/ui/edit/ContactLabelEditor.h"

#include "Postwerk/helper/NameForm.h"

#include <boost/algorithm/string/trim.hpp>

namespace Varnu::UI::ContactLabelAction {
namespace {

class CContactLabelEditor : public CNameForm {
public:
    CContactLabelEditor(const char* layout, const done_t& done) : CNameForm(layout, nullptr), m_done(done) {}

protected:
    void _OnConfirmed(const std::wstring& name) override {
        CallCopy(m_done, name, 0);
        Close();
    }

private:
    const done_t m_done;
};

class CContactLabelNameEditForm : public CContactLabelEditor {
public:
    CContactLabelNameEditForm(const std::wstring& oldName, const done_t& done)
        : CContactLabelEditor("addrbook/contact_label_rename_msg_form.xml", done)
        , m_oldName(oldName) {}

private:
    // " Team " with the old name "Team" is no change after trimming, so the window closes and the
    // callback isn't called. Blanks alone do nothing, and the dialog stays open.
    void _OnConfirmed(const std::wstring& typed) override {
        const std::wstring name = boost::trim_copy(typed);
        if (!name.empty())
            name == m_oldName ? Close() : CContactLabelEditor::_OnConfirmed(name);
    }

    const std::wstring m_oldName;
};

} // namespace

void CreateNewContactGroup(const done_t& done) {
    boost::make_shared<CContactLabelEditor>("addrbook/contact_label_create_msg_form.xml", done)
        ->Open("contact_label_name", L"");
}

void EditContactGroupName(int, const std::wstring& name, const done_t& done) {
    boost::make_shared<CContactLabelNameEditForm>(name, done)->Open("rename", name);
}

} // namespace Varnu::UI::ContactLabelAction
