/*
 * Maps values to the children and attributes of one element in a Boost property tree. The
 * serializers hold plain pointers into the tree of their caller, which must outlive them.
 * Attributes take the same way as child elements, under a path of their own, and numbers go
 * through their text form.
 */
#include "DllUIWrapper/helper/format/XmlSerializer.h"

#include <boost/lexical_cast.hpp>
#include <boost/property_tree/xml_parser.hpp>
#include <sstream>

namespace XmlNS {

using boost::property_tree::ptree;

namespace {

// The key under which Boost's XML parser and writer keep the attributes of an element: "id" has
// the path "<xmlattr>.id".
constexpr char ATTRIBUTE_PREFIX[] = "<xmlattr>";

std::string AttributePath(const std::string& name) {
    return std::string(ATTRIBUTE_PREFIX) + "." + name;
}

} // namespace

CXmlSerializer::CXmlSerializer(ptree* tree, const std::string& path, bool addNew) : m_tree(tree) {
    const auto existing = addNew ? boost::none : tree->get_child_optional(path);
    m_current = existing ? &*existing : &tree->add_child(path, ptree());
}

// The child takes this element as its tree, so its OutputXml writes only what lies below here.
// Asking for a missing child adds it, even while reading.
boost::shared_ptr<CXmlSerializer> CXmlSerializer::GetChildNode(const std::string& name) {
    return boost::make_shared<CXmlSerializer>(m_current, name);
}

void CXmlSerializer::LoadElement(const std::string& name, std::string& value) const {
    // The empty default makes a missing element and an empty one look the same.
    if (const std::string text = m_current->get(name, ""); !text.empty())
        value = text;
}

void CXmlSerializer::SaveElement(const std::string& name, const std::string& value) {
    // Replaces the text of an element that exists already; for several of one name,
    // SaveElementList adds new ones.
    m_current->put(name, value);
}

void CXmlSerializer::LoadElementAttribte(const std::string& name, std::string& value) const {
    LoadElement(AttributePath(name), value);
}

void CXmlSerializer::LoadElementAttribte(const std::string& name, int& value) const {
    std::string text;
    LoadElementAttribte(name, text);
    // Without this test, a missing attribute would make the cast throw.
    if (!text.empty())
        value = boost::lexical_cast<int>(text);
}

void CXmlSerializer::SaveElementAttribte(const std::string& name, const std::string& value) {
    SaveElement(AttributePath(name), value);
}

void CXmlSerializer::SaveElementAttribte(const std::string& name, const int& value) {
    SaveElementAttribte(name, std::to_string(value));
}

std::string CXmlSerializer::OutputXml() const {
    std::ostringstream text;
    write_xml(text, *m_tree, boost::property_tree::xml_writer_settings<std::string>('\t', 1, "utf-8"));
    return text.str();
}

bool ParseXml(const std::string& text, ptree& tree) try {
    std::istringstream stream(text);
    read_xml(stream, tree);
    return !text.empty();
} catch (const boost::property_tree::xml_parser_error&) {
    return false;
}

} // namespace XmlNS
