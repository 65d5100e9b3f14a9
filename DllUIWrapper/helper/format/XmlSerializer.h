#pragma once

#include <boost/make_shared.hpp>
#include <boost/property_tree/ptree.hpp>
#include <boost/shared_ptr.hpp>
#include <string>
#include <vector>

namespace XmlNS {

// Reads and writes one element of an XML document that its caller holds as a property tree. A document class
// has one operation, LoadFrom(CXmlSerializer*, bool load), for both directions. In an element's name a "."
// steps down. What is missing or empty leaves the caller's value as it is.
class CXmlSerializer {
public:
    // The element at the path, which is added when it is missing or when addNew asks for another one.
    CXmlSerializer(boost::property_tree::ptree* tree, const std::string& path, bool addNew = false);
    boost::shared_ptr<CXmlSerializer> GetChildNode(const std::string& name);

    void LoadElement(const std::string& name, std::string& value) const;
    void SaveElement(const std::string& name, const std::string& value);

    // A number that isn't one throws boost::bad_lexical_cast.
    void LoadElementAttribte(const std::string& name, std::string& value) const;
    void LoadElementAttribte(const std::string& name, int& value) const;
    void SaveElementAttribte(const std::string& name, const std::string& value);
    void SaveElementAttribte(const std::string& name, const int& value);
    void ExchangeAttribute(const std::string& name, std::string& value, bool load) {
        load ? LoadElementAttribte(name, value) : SaveElementAttribte(name, value);
    }

    template <class T>
    void LoadElementList(const std::string& name, std::vector<boost::shared_ptr<T>>& list) {
        list.clear();
        for (auto& [key, child] : *m_current) {
            if (key != name)
                continue;
            CXmlSerializer element(&child);
            list.push_back(boost::make_shared<T>());
            list.back()->LoadFrom(&element, true);
        }
    }

    template <class T>
    void SaveElementList(const std::string& name, const std::vector<boost::shared_ptr<T>>& list) {
        for (const auto& item : list) {
            CXmlSerializer element(m_current, name, true);
            item->LoadFrom(&element, false);
        }
    }

    // The whole tree that this serializer was built on.
    std::string OutputXml() const;

private:
    explicit CXmlSerializer(boost::property_tree::ptree* element) : m_current(element), m_tree(element) {}

    boost::property_tree::ptree* m_current;
    boost::property_tree::ptree* m_tree;
};

// False when the text is empty or not well-formed.
bool ParseXml(const std::string& text, boost::property_tree::ptree& tree);

template <class Document>
bool ReadDocument(const std::string& text, const std::string& rootName, Document& document) {
    boost::property_tree::ptree tree;
    if (!ParseXml(text, tree))
        return false;
    CXmlSerializer root(&tree, rootName);
    document.LoadFrom(&root, true);
    return true;
}

} // namespace XmlNS
