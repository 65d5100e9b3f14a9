#pragma once

#include "kernel/DataObjects.h"

// The template engine. All texts are UTF-8. A template knows these marks:
//     {{NAME}}                      the value as it is, for HTML that is known to be harmless
//     {{NAME:h}}  {{NAME:p}}        the value as text; "p" keeps its line ends
//     {{#NAME}} ... {{/NAME}}       a section: left out, shown, or repeated
//     {{#NAME_separator}} ... {{/NAME_separator}}    inside it: stands between its repetitions
// Marks inside a value stay as they are.
inline constexpr const char* kTemplateEngineId = "com.zorvan.lib.tpl.renderlib";

// The values of one rendering, or of one section in it. One thread at a time.
struct ZORVAN_API IHtmlRenderSection : IMiniComBase {
    virtual void SetValue(const char* name, const char* value) = 0;
    // Once, unless it has been added.
    virtual void ShowSection(const char* name) = 0;
    // One more repetition, with values of its own.
    virtual void AddSection(const char* name, IHtmlRenderSection** out) = 0;
};

// One template. Once it is loaded, any number of threads may render it.
struct ZORVAN_API IPagepaint : IMiniComBase {
    virtual void LoadTemplate(const char* text) = 0;
    virtual void CreateRootSection(IHtmlRenderSection** out) = 0;
    // False, without a text, when the template is missing or broken.
    virtual bool Render(IDllStringA** out, IHtmlRenderSection* section) = 0;
};
