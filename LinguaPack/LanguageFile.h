#pragma once

#include "DllUIWrapper/helper/format/XmlSerializer.h"

#include <boost/shared_ptr.hpp>
#include <string>
#include <vector>

// The XML documents of the language package. They are only ever read.
namespace Varnu {

// One text: <string id="..." value="..."/>
struct CLanguageConfigItem {
    virtual ~CLanguageConfigItem() = default;
    virtual void LoadFrom(XmlNS::CXmlSerializer* element, bool) {
        element->LoadElementAttribte("id", id);
        element->LoadElementAttribte("value", value);
    }
    std::string id, value;
};

struct CLanguageConfig {
    virtual ~CLanguageConfig() = default;
    virtual void LoadFrom(XmlNS::CXmlSerializer* element, bool) { element->LoadElementList("string", items); }
    std::vector<boost::shared_ptr<CLanguageConfigItem>> items;
};

// All texts of a language; the root element is "file".
struct CMultiLanguageFile {
    virtual ~CMultiLanguageFile() = default;
    virtual void LoadFrom(XmlNS::CXmlSerializer* element, bool load) {
        strings.LoadFrom(element->GetChildNode("strings").get(), load);
    }
    CLanguageConfig strings;
};

// One offered language: <language name="..." file="..."/>. The file is its code.
struct CLanguagItem {
    virtual ~CLanguagItem() = default;
    virtual void LoadFrom(XmlNS::CXmlSerializer* element, bool) {
        element->LoadElementAttribte("name", name);
        element->LoadElementAttribte("file", file);
    }
    std::string name, file;
};

// The root element is "languages".
struct CLanguageListConfig {
    virtual ~CLanguageListConfig() = default;
    virtual void LoadFrom(XmlNS::CXmlSerializer* element, bool) {
        element->LoadElementList("language", languages);
    }
    std::vector<boost::shared_ptr<CLanguagItem>> languages;
};

} // namespace Varnu
