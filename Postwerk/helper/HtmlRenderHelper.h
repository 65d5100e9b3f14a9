#pragma once

#include "platform/templates/IPagepaint.h"

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu::PluginNS {

// The values of one rendering, or of one section in it. They go in as they are: the template escapes them.
class CHtmlRenderSection {
public:
    explicit CHtmlRenderSection(CMiniComPointerT<IHtmlRenderSection> section)
        : m_section(std::move(section)) {}

    void SetValue(const std::string& name, const std::string& value);
    void ShowSection(const std::string& name);
    // One more repetition of that section; null without the engine.
    boost::shared_ptr<CHtmlRenderSection> AddSection(const std::string& name);

private:
    friend class CHtmlRenderHelper;

    const CMiniComPointerT<IHtmlRenderSection> m_section;
};

// Renders one template; copies share it. Without the engine's plug-in it renders nothing. Any thread, once
// the template is loaded.
class CHtmlRenderHelper {
public:
    CHtmlRenderHelper();
    explicit CHtmlRenderHelper(const std::string& templateText);

    void InitTemplate(const std::string& templateText);
    boost::shared_ptr<CHtmlRenderSection> CreateSection() const; // never null
    // On failure the result stays as it is.
    bool GetResult(std::string& result, const boost::shared_ptr<CHtmlRenderSection>& section) const;

private:
    CMiniComPointerT<IPagepaint> m_engine;
};

} // namespace Varnu::PluginNS
