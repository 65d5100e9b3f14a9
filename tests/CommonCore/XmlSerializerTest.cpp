/*
 * Writes a property tree through the serializer and compares the XML, then parses XML and reads
 * values and lists back. Site stands for the objects in such lists: the serializer hands itself to
 * LoadFrom, which moves the attributes in the direction of the flag. Loading leaves a variable
 * alone when its value is missing, so defaults set beforehand survive.
 */
#include "DllUIWrapper/helper/format/XmlSerializer.h"

#include <boost/lexical_cast.hpp>
#include <boost/property_tree/xml_parser.hpp>
#include <gtest/gtest.h>

#include <sstream>

using boost::property_tree::ptree;
using XmlNS::CXmlSerializer;

namespace {

struct Site {
    std::string name;
    int port = 143;

    // Both directions use the same attribute names, and a name changed in one branch alone would
    // lose the value on the way back.
    void LoadFrom(CXmlSerializer* xml, bool load) {
        if (load) {
            xml->LoadElementAttribte("name", name);
            xml->LoadElementAttribte("port", port);
        } else {
            xml->SaveElementAttribte("name", name);
            xml->SaveElementAttribte("port", port);
        }
    }
};

ptree Parse(const std::string& text) {
    std::istringstream stream(text);
    ptree tree;
    read_xml(stream, tree);
    return tree;
}

TEST(XmlSerializer, WritesElementsAttributesAndLists) {
    ptree tree;
    CXmlSerializer xml(&tree, "config", true);
    xml.SaveElementAttribte("version", 2);
    // Saving again replaces the attribute, hence version 3.
    xml.SaveElementAttribte("version", 3);
    xml.SaveElement("name", "a < \"b\"");
    // A dot separates levels in a property tree path, so this makes "er" within "deep".
    xml.SaveElement("deep.er", "x");
    // Asking for a child that is missing creates it, which is where the empty "proxy" comes from.
    xml.GetChildNode("proxy");
    // Both places hold the same object, so the name set through the first appears twice in the
    // output.
    std::vector<boost::shared_ptr<Site>> sites(2, boost::make_shared<Site>());
    sites[0]->name = "one";
    xml.SaveElementList("site", sites);
    EXPECT_EQ(xml.OutputXml(), "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
                               "<config version=\"3\">\n"
                               "\t<name>a &lt; &quot;b&quot;</name>\n"
                               "\t<deep>\n\t\t<er>x</er>\n\t</deep>\n"
                               "\t<proxy/>\n"
                               "\t<site name=\"one\" port=\"143\"/>\n"
                               "\t<site name=\"one\" port=\"143\"/>\n"
                               "</config>\n");
}

TEST(XmlSerializer, ReadsListsInOrderAndKeepsValuesThatAreMissing) {
    ptree tree = Parse(
        "<config empty='' odd='x'><site name='a' port='1'/><note>n</note><site name='b'/><none/></config>");
    CXmlSerializer xml(&tree, "config");

    // Five empty pointers go in and are replaced by the two sites found, not added to. The "note"
    // between them does not end the list.
    std::vector<boost::shared_ptr<Site>> sites(5);
    xml.LoadElementList("site", sites);
    ASSERT_EQ(sites.size(), 2u);
    EXPECT_EQ(sites[0]->name + sites[1]->name, "ab");
    EXPECT_EQ(sites[0]->port, 1);
    EXPECT_EQ(sites[1]->port, 143);

    std::string note = "kept";
    // An element that is there but empty counts as missing.
    xml.LoadElement("none", note);
    xml.LoadElement("missing", note);
    EXPECT_EQ(note, "kept");
    xml.LoadElement("note", note);
    EXPECT_EQ(note, "n");

    int number = 7;
    // An empty attribute is skipped, but text that is no number throws and leaves the 7.
    xml.LoadElementAttribte("empty", number);
    EXPECT_THROW(xml.LoadElementAttribte("odd", number), boost::bad_lexical_cast);
    EXPECT_EQ(number, 7);
}

} // namespace
