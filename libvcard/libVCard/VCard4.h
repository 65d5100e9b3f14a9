#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace lvc4 {

// A person's card as a list of lines, in vCard 4.0 form (RFC 6350). Reads older versions, too. A plain value,
// used by one thread at a time.
class VCard4 {
public:
    enum class PropertyType : std::uint8_t {
        CUSTOM, // has a name of its own
        SOURCE,
        KIND,
        FN,
        N,
        NICKNAME,
        PHOTO,
        BDAY,
        ANNIVERSARY,
        GENDER,
        ADR,
        TEL,
        EMAIL,
        IMPP,
        LANG,
        TZ,
        GEO,
        TITLE,
        ROLE,
        LOGO,
        ORG,
        MEMBER,
        RELATED,
        CATEGORIES,
        NOTE,
        PRODID,
        REV,
        SOUND,
        UID,
        CLIENTPIDMAP,
        URL,
        KEY,
        FBURL,
        CALADRURI,
        CALURI,
    };
    enum class ParameterType : std::uint8_t {
        LANGUAGE,
        VALUE,
        PREF,
        ALTID,
        PID,
        TYPE,
        MEDIATYPE,
        CALSCALE,
        SORT_AS,
        GEO,
        TZ,
        INVALID_PARAMETER, // no such name
    };

    class ContentLine;

    // Replaces all lines. One that doesn't pass the checks is only written back. False when there is no line.
    bool loadFromString(const std::string& text);
    // False, with the card as it was, when the file can't be read or is empty.
    bool loadFromFile(const std::string& path);

    std::string toString() const { return ToText(true); }   // the stored form
    std::vector<std::uint8_t> binaryRepresentation() const; // the form of a file

    // False when the line doesn't pass the checks.
    bool addContentLine(const ContentLine& line);
    // They take the place of the property's lines that passed the checks, at the end of the card.
    void replaceContentLines(PropertyType type, const std::vector<ContentLine>& lines);
    bool hasContentLine(PropertyType type) const; // also one that didn't pass
    void removeAllContentLines();
    // The name counts for custom properties only.
    void removeContentLinesWithProperty(PropertyType type, const std::string& name);
    std::vector<ContentLine> contentLinesForProperty(PropertyType type) const;
    std::vector<ContentLine> contentLinesForProperty(const std::string& name) const;

    // Whether each property occurs as often as it may.
    bool validate() const;
    // Takes over the other card's lines, in place of the own ones where there can be only one.
    virtual void synchronizeWith(const VCard4& other);

    static std::string stringFromPropertyType(PropertyType type);
    static PropertyType enumFromPropertyType(const std::string& name);
    static std::string stringFromParameterType(ParameterType type);
    static ParameterType enumFromParameterType(const std::string& name);

private:
    std::string ToText(bool stored) const;

    struct Line;
    std::vector<Line> m_lines;
};

// One property with its parameters. The value is held as written, on one line: escapes are the reader's
// business.
class VCard4::ContentLine {
public:
    explicit ContentLine(const std::string& text);
    ContentLine(PropertyType type, const std::string& value, const std::string& customName,
                bool customNameIsX);
    static ContentLine contentLineFromString(const std::string& text) { return ContentLine(text); }

    std::string toString() const { return ToText(true); }

    PropertyType property() const { return m_type; }
    std::string propertyName() const;
    const std::string& propertyValue() const { return m_value; }
    const std::string& groupName() const { return m_group; }

    // Empty when the parameter is absent.
    std::string valueForParameter(ParameterType type) const;
    bool hasParameter(ParameterType type) const { return !valueForParameter(type).empty(); }
    std::string valueForCustomParameter(const std::string& name) const;
    bool hasCustomParameter(const std::string& name) const;

    void addParameter(ParameterType type, const std::string& value);
    void addCustomParameter(const std::string& name, const std::string& value, bool isX);
    void setGroupName(const std::string& name) { m_group = name; }
    // False, with the old value, when the property can't have the new one.
    bool setPropertyValue(const std::string& value);

    bool validate() const;

private:
    friend class VCard4;

    struct CustomParameter {
        std::string name;
        std::string value;
        bool isX;
    };

    void ReadHead(const std::string& head);
    void ReadParameter(const std::string& text);
    void DecodeValue();
    // The stored form has a ";" behind every name, also without parameters.
    std::string ToText(bool stored) const;
    bool validateParameters() const;
    bool validatePropertyAndValueIfRequired() const;

    std::map<ParameterType, std::string> m_parameters;
    std::vector<CustomParameter> m_customParameters;
    std::vector<std::string> m_otherParameters; // as written: without a value, or given once more behind
    std::string m_group;
    std::string m_value;
    std::string m_customName;
    PropertyType m_type = PropertyType::CUSTOM;
    bool m_customNameIsX = true;
};

struct VCard4::Line {
    ContentLine content;
    std::string refused; // the text, when it didn't pass the checks
};

} // namespace lvc4
