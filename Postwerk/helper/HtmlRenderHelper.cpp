/*
 * Wraps the template engine so that callers needn't check whether it is there. A template is
 * loaded first, then CreateSection gives the root, which is filled with values and nested
 * sections, and GetResult renders that tree. Without the engine the same calls run through and
 * GetResult returns false.
 */
#include "Postwerk/helper/HtmlRenderHelper.h"

#include "kernel/Extcore.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

void CHtmlRenderSection::SetValue(const std::string& name, const std::string& value) {
    if (m_section)
        m_section->SetValue(name.c_str(), value.c_str());
}

void CHtmlRenderSection::ShowSection(const std::string& name) {
    if (m_section)
        m_section->ShowSection(name.c_str());
}

boost::shared_ptr<CHtmlRenderSection> CHtmlRenderSection::AddSection(const std::string& name) {
    CMiniComPointerT<IHtmlRenderSection> added;
    // `added` stays null when there is no section to ask, which is how the caller learns of it.
    if (m_section)
        m_section->AddSection(name.c_str(), added.Receive());
    return added ? boost::make_shared<CHtmlRenderSection>(added) : nullptr;
}

CHtmlRenderHelper::CHtmlRenderHelper()
    : m_engine(ExtcoreNS::CreateComponent<IPagepaint>(kTemplateEngineId)) {}

// The delegated constructor has to make the engine before a template can be loaded into it.
CHtmlRenderHelper::CHtmlRenderHelper(const std::string& templateText) : CHtmlRenderHelper() {
    InitTemplate(templateText);
}

void CHtmlRenderHelper::InitTemplate(const std::string& templateText) {
    if (m_engine)
        m_engine->LoadTemplate(templateText.c_str());
}

boost::shared_ptr<CHtmlRenderSection> CHtmlRenderHelper::CreateSection() const {
    CMiniComPointerT<IHtmlRenderSection> root;
    if (m_engine)
        m_engine->CreateRootSection(root.Receive());
    // The root may be null inside its wrapper; the wrapper's methods then do nothing.
    return boost::make_shared<CHtmlRenderSection>(root);
}

bool CHtmlRenderHelper::GetResult(std::string& result,
                                  const boost::shared_ptr<CHtmlRenderSection>& section) const {
    if (!m_engine || !section || !section->m_section)
        return false;
    CMiniComPointerT<IDllStringA> text;
    const bool rendered = m_engine->Render(text.Receive(), section->m_section.Get());
    // Copied by length, so that a zero byte doesn't cut the text short.
    if (text)
        result.assign(text->GetCString(), text->GetLength());
    return rendered;
}

} // namespace Varnu::PluginNS
