#pragma once

#include "Postwerk/context/EMailContext.h"

#include <boost/weak_ptr.hpp>

#include <map>

namespace Varnu::UI {

// The open windows of one kind, of which an account has at most one for each id. It owns none. UI thread.
template <class Form>
class CAccountFormsT {
public:
    using context_t = boost::shared_ptr<CEMailContext>;

    // Null also for a form whose window has gone.
    boost::shared_ptr<Form> Find(const context_t& context, int id) {
        std::erase_if(m_forms, [](const auto& entry) { return !__IsOpen(entry.second.lock()); });
        const auto found = context ? m_forms.find({context->GetContextId(), id}) : m_forms.end();
        return found == m_forms.end() ? nullptr : found->second.lock();
    }

    // A new form, built but not shown.
    boost::shared_ptr<Form> Build(const context_t& context, int id) {
        const auto form = boost::make_shared<Form>(context);
        m_forms[{context->GetContextId(), id}] = form;
        form->BuildUI();
        return form;
    }

    // Raises the window that is open, or builds one and lets `fill` give it its content.
    template <class Fill>
    void Open(const context_t& context, int id, const Fill& fill) {
        if (!context)
            return;
        if (const auto open = Find(context, id))
            return open->BringWindowToTop();
        const auto form = Build(context, id);
        fill(*form);
        form->Show();
    }

    void Close(const context_t& context, int id) {
        if (const auto form = Find(context, id))
            form->Close();
    }

private:
    static bool __IsOpen(const boost::shared_ptr<Form>& form) { return form && form->GetNativeWindow(); }

    std::map<std::pair<int, int>, boost::weak_ptr<Form>> m_forms;
};

} // namespace Varnu::UI
