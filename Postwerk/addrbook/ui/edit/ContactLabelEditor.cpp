#include "Postwerk/addrbook/ui/edit/ContactLabelEditor.h"

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/XmlForm.h"

#include <boost/algorithm/string/trim.hpp>

namespace Varnu::UI::ContactLabelAction {
namespace {

class CContactLabelEditor : public CXmlForm {
public:
    CContactLabelEditor(const std::string& layout, const char* field, const done_t& done)
        : CXmlForm(layout)
        , m_done(done) {
        m_name.Attach(FindControl(field));
    }

    void BuildUI() override {
        CXmlForm::BuildUI();
        m_ok.Attach(FindControl("ok"), [this] { _Confirm(); });
        m_cancel.Attach(FindControl("cancel"), [this] { Close(); });
        m_name.SetFocus();
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = info.key == ZQ::Types::KeyEscape || info.key == ZQ::Types::KeyReturn;
        if (info.key == ZQ::Types::KeyEscape)
            Close();
        else if (info.key == ZQ::Types::KeyReturn)
            _Confirm();
    }

protected:
    virtual void _Confirm() { _Answer(m_name.GetText()); }

    void _Answer(const std::wstring& name) {
        CallCopy(m_done, name, 0);
        Close();
    }

    CEditView m_name;

private:
    CButton m_ok, m_cancel;
    const done_t m_done;
};

class CContactLabelNameEditForm : public CContactLabelEditor {
public:
    CContactLabelNameEditForm(const std::wstring& name, const done_t& done)
        : CContactLabelEditor("addrbook/contact_label_rename_msg_form.xml", "rename", done)
        , m_oldName(name) {
        m_name.SetText(name);
    }

private:
    void _Confirm() override {
        const std::wstring name = boost::trim_copy(m_name.GetText());
        if (!name.empty())
            name == m_oldName ? Close() : _Answer(name);
    }

    const std::wstring m_oldName;
};

void Open(CXmlForm* form) {
    form->BuildUI();
    form->Show();
}

} // namespace

void CreateNewContactGroup(const done_t& done) {
    Open(new CContactLabelEditor("addrbook/contact_label_create_msg_form.xml", "contact_label_name", done));
}

void EditContactGroupName(int, const std::wstring& name, const done_t& done) {
    Open(new CContactLabelNameEditForm(name, done));
}

} // namespace Varnu::UI::ContactLabelAction
