#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu::PluginNS {

class IEMailContentPart;

struct emailContentPartInfo_t {
    boost::shared_ptr<IEMailContentPart> part;
    std::string type;       // in lower case
    bool isRelated = false; // it lies in a "multipart/related", or between the texts
    bool isInvitation = false;
    bool isFurtherText = false;
};

// Tells a mail's text from its other parts. HTML goes before plain text. A text can go on in further parts.
class CEMailBodyParser {
public:
    explicit CEMailBodyParser(boost::shared_ptr<IEMailContentPart> root) : m_root(std::move(root)) {}

    void Process();
    // Without a part when the mail has no text.
    const emailContentPartInfo_t& GetBody() const { return m_body; }
    // In the order of the tree, without containers, the text and its other form. An invitation that has a
    // name, or is attached, comes again as a file: there may be more in it than a meeting.
    const std::vector<emailContentPartInfo_t>& GetParts() const { return m_parts; }
    // The plain text of a mail whose HTML is so short that it may hold no words; without a part otherwise.
    const emailContentPartInfo_t& GetOtherForm() const { return m_otherForm; }

private:
    void __Remove(const boost::shared_ptr<IEMailContentPart>& chosen); // may be null
    void __FindFurtherTexts();

    const boost::shared_ptr<IEMailContentPart> m_root; // may be null
    emailContentPartInfo_t m_body, m_otherForm;
    std::vector<emailContentPartInfo_t> m_parts;
};

} // namespace Varnu::PluginNS
