/*
 * Lays its children over each other and shows the current one. The first child becomes current,
 * and ShowPage swaps it for another by name or by pointer. When the current page is removed, none
 * is current until one is chosen or added.
 */
#include "platform/viewkit/control/Panel.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <algorithm>
#include <cstring>

namespace Viewkit {
namespace {

// Shows one of its controls at a time, the first one until told otherwise.
class Pages : public Panel, public ZQ::UI::IPageContainer {
public:
    Pages() { Area()->arrangement.direction = Direction::Stack; }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IPageContainer") == 0 ? static_cast<ZQ::UI::IPageContainer*>(this)
                                                        : Panel::GetAction(name);
    }

    void AddChild(ZQ::UI::IUIObject* child) override {
        if (!child)
            return;
        if (!m_current)
            m_current = static_cast<Control*>(child);
        // Done before the panel takes the child, so a page that isn't current comes in hidden.
        static_cast<Control*>(child)->SetShownByContainer(child == m_current);
        Panel::AddChild(child);
    }

    void RemoveChild(ZQ::UI::IUIObject* child) override {
        Panel::RemoveChild(child);
        // A pointer left here would keep the next page that is added hidden.
        if (m_current == child)
            m_current = nullptr;
    }

    void ShowPage(const char* name) override {
        // The first page of that name wins; an unknown name changes nothing.
        for (Control* const page : Children())
            if (std::strcmp(page->GetName(), name) == 0)
                return ShowPage(page);
    }

    void ShowPage(ZQ::UI::IUIObject* wanted) override {
        const auto pages = Children();
        const auto found = std::ranges::find(pages, wanted);
        // Ignores what is no child, and spares a new layout for the page already shown.
        if (found == pages.end() || *found == m_current)
            return;
        if (m_current)
            m_current->SetShownByContainer(false);
        m_current = *found;
        m_current->SetShownByContainer(true);
        Relayout();
    }

    const char* GetCurrentPage() override { return m_current ? m_current->GetName() : ""; }

private:
    Control* m_current = nullptr;
};

const Element<Pages> pages("pages");

} // namespace
} // namespace Viewkit
