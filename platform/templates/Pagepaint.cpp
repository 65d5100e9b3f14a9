#include "platform/templates/IPagepaint.h"

#include "kernel/Extcore.h"

#include <ctemplate/template.h>

#include <memory>

namespace {

class Section : public CBaseMiniComImplT<Section, IHtmlRenderSection> {
public:
    using Values = std::shared_ptr<ctemplate::TemplateDictionary>;

    explicit Section(Values values) : m_values(std::move(values)) {}

    const ctemplate::TemplateDictionary* GetValues() const { return m_values.get(); }

    void SetValue(const char* name, const char* value) override { m_values->SetValue(name, value); }
    void ShowSection(const char* name) override { m_values->ShowSection(name); }
    void AddSection(const char* name, IHtmlRenderSection** out) override {
        const Values added(m_values, m_values->AddSectionDictionary(name)); // lies in the root, and holds it
        *out = CMiniComPointerT<IHtmlRenderSection>(new Section(added)).Detach();
    }

private:
    const Values m_values;
};

class Pagepaint : public CBaseMiniComImplT<Pagepaint, IPagepaint> {
public:
    void LoadTemplate(const char* text) override {
        m_cache = std::make_unique<ctemplate::TemplateCache>();
        if (m_cache->StringToTemplateCache(kName, text, ctemplate::DO_NOT_STRIP))
            m_cache->Freeze();
        else
            m_cache.reset();
    }

    void CreateRootSection(IHtmlRenderSection** out) override {
        const auto values = std::make_shared<ctemplate::TemplateDictionary>("root");
        *out = CMiniComPointerT<IHtmlRenderSection>(new Section(values)).Detach();
    }

    bool Render(IDllStringA** out, IHtmlRenderSection* section) override {
        const auto* const own = dynamic_cast<Section*>(section);
        std::string text;
        if (!m_cache || !own ||
            !m_cache->ExpandNoLoad(kName, ctemplate::DO_NOT_STRIP, own->GetValues(), nullptr, &text))
            return false;
        *out = static_cast<IDllStringA*>(CreateCommonData("IDllStringA"));
        (*out)->Set(text.data(), int(text.size()));
        return true;
    }

private:
    static constexpr const char* kName = "template";

    std::unique_ptr<ctemplate::TemplateCache> m_cache; // frozen, so it never looks for a file
};

} // namespace

EXTCORE_REGISTER(Pagepaint, kTemplateEngineId);
