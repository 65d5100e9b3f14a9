#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace Varnu {
class CApplicationResource;
}

namespace Varnu::PluginNS {

class CEMailUINotifyManager;

// What all listeners have, whatever their bean. Write loop.
class CBaseListener : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    // Names the present among the changes of all listeners.
    static std::uint64_t GetMark() { return s_changes; }

protected:
    using ui_task_t = std::function<void(CApplicationResource&, CEMailUINotifyManager&)>;

    // Has the batch run after the current task, unless it waits already.
    void __TryHandle();
    virtual void __BatchProcess() = 0;
    // The task is dropped when the account stops first.
    void _PostToUI(ui_task_t task) const;

    inline static std::uint64_t s_changes = 0;

private:
    bool m_pending = false;
};

// Notes the beans that a write task changes, and hands them to OnBeanPorcessing of the listener in one batch
// after that task. A bean is listed as often as it was written. A batch that throws comes again with the
// next.
template <class Listener, class Bean>
class CBaseListenerT : public CBaseListener {
public:
    using CBaseListener::CBaseListener;
    using bean_ptr = boost::shared_ptr<Bean>;

    void OnCreated(const bean_ptr& bean) { __Note(&CBaseListenerT::m_created, bean); }
    void OnModified(const bean_ptr& bean) { __Note(&CBaseListenerT::m_modified, bean); }
    void OnDelete(const bean_ptr& bean) {
        static_cast<Listener*>(this)->DoBeforeDelete(bean);
        __Note(&CBaseListenerT::m_deleted, bean);
    }
    // While the row and what refers to it are still there.
    void DoBeforeDelete(const bean_ptr&) {}

    // For changes that were rolled back.
    void ForgetSince(std::uint64_t mark) {
        while (!m_noted.empty() && m_noted.back().number > mark)
            m_noted.pop_back();
    }

protected:
    using list_t = std::vector<bean_ptr>;

    // Puts the keys of the batch into a change record.
    template <class Change, class Key>
    void _Fill(Change& change, Key key) const {
        for (const auto& [beans, keys] :
             {std::pair(&m_deleted, &change.deleteSet), std::pair(&m_modified, &change.updateSet),
              std::pair(&m_created, &change.createSet)})
            for (const bean_ptr& bean : *beans)
                keys->insert((*bean).*key);
    }

    // The batch. What changes while it runs goes into the next.
    list_t m_deleted;
    list_t m_created;
    list_t m_modified;

private:
    struct note_t {
        std::uint64_t number;
        list_t CBaseListenerT::*list;
        bean_ptr bean;
    };

    void __Note(list_t CBaseListenerT::*list, const bean_ptr& bean) {
        m_noted.push_back({++s_changes, list, bean});
        __TryHandle();
    }

    void __BatchProcess() override {
        for (note_t& note : m_noted)
            (this->*note.list).push_back(std::move(note.bean));
        m_noted.clear();
        if (m_deleted.empty() && m_created.empty() && m_modified.empty())
            return;
        static_cast<Listener*>(this)->OnBeanPorcessing();
        m_deleted.clear();
        m_created.clear();
        m_modified.clear();
    }

    std::vector<note_t> m_noted;
};

} // namespace Varnu::PluginNS
