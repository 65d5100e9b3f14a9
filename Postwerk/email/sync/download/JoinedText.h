#pragma once

#include <set>
#include <string>
#include <vector>

namespace Varnu::PluginNS {

// One text of all that a mail wants to be read one below the other. UTF-8, any thread.
class CJoinedText {
public:
    void AddText(const std::string& mimeType, const std::string& text);
    void AddPicture(const std::string& contentId); // nothing when a text before it shows it
    bool IsEmpty() const { return m_pieces.empty(); }
    // As long as there is nothing else, plain text stays so.
    bool IsHtml() const;
    std::string Get() const;
    // The content ids of the pictures that no text shows by itself.
    const std::set<std::string>& GetAddedPictures() const { return m_added; }

private:
    struct piece_t {
        std::string text;
        bool isHtml;
    };
    std::vector<piece_t> m_pieces;
    std::set<std::string> m_shown, m_added; // content ids
};

} // namespace Varnu::PluginNS
