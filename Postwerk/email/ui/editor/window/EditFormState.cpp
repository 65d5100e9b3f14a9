/*
 * Represents the four combinations of the two switches as four instances of one template, so that
 * no state holds a flag that could change. CreateNew picks the instance, layoutUI turns its
 * constants into settings of the recipient rows, and handle puts a new state into the form. The
 * form is held weakly, and once it is gone both methods do nothing.
 */
#include "Postwerk/email/ui/editor/window/EditFormState.h"

#include "Postwerk/email/ui/editor/window/EMailEditorForm.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

template <bool Meeting, bool Individually>
class CBaseEditFormState final : public IEditFormState {
public:
    explicit CBaseEditFormState(const boost::weak_ptr<CEMailEditorForm>& form) : m_form(form) {}

    void handle(bool meeting, bool individually) override {
        const auto form = m_form.lock();
        if (!form || (meeting == Meeting && individually == Individually))
            return;
        // The form may let go of this object here, so nothing may use its members afterwards.
        form->SetEditorState(CreateNew(form, meeting, individually));
    }

    void layoutUI() override {
        const auto form = m_form.lock();
        if (!form)
            return;
        CRecipientRows& rows = form->GetRecipientRows();
        // An invitation (true, false) names attendees, keeps Cc and loses Bcc. Sent individually
        // (true, true), it goes back to the plain labels and loses both.
        rows.CallThemAttendees(Meeting && !Individually);
        rows.UseCc(!Individually);
        rows.UseBcc(!Meeting && !Individually);
    }

private:
    const boost::weak_ptr<CEMailEditorForm> m_form;
};

using CEditFormM0F0State = CBaseEditFormState<false, false>;
using CEditFormM0F1State = CBaseEditFormState<false, true>;
using CEditFormM1F0State = CBaseEditFormState<true, false>;
using CEditFormM1F1State = CBaseEditFormState<true, true>;

} // namespace

boost::shared_ptr<IEditFormState> IEditFormState::CreateNew(const boost::weak_ptr<CEMailEditorForm>& form,
                                                            bool meeting, bool individually) {
    if (meeting && individually)
        return boost::make_shared<CEditFormM1F1State>(form);
    if (meeting)
        return boost::make_shared<CEditFormM1F0State>(form);
    if (individually)
        return boost::make_shared<CEditFormM0F1State>(form);
    return boost::make_shared<CEditFormM0F0State>(form);
}

} // namespace Varnu::PluginNS
