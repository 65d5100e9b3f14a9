#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

// The page's answer to the question for its content. Texts are UTF-8.
struct editor_content_t {
    std::string source, handled, plain;
    std::map<std::string, std::string> cidPaths;
    std::vector<std::string> ignore;
    std::set<std::string> exists;
    bool asLoaded = false;
    std::string seen; // empty unless it was asked for
};

// The style at the caret. Colours have red in the lowest byte.
struct EditorConfig_t {
    int FontSize = 0; // pixels
    std::string FontName;
    unsigned int ForeColor = 0, BackColor = 0;
    std::string styles; // of the letters "bius"
};

// Reads what the editor's page sends. False, with nothing written, for a text that is no JSON or lacks a
// member.
class EMailEditorJSonUtlis {
public:
    static bool Parse(const std::string& text, editor_content_t& content);
    static bool ParseEditorStyle(const std::string& text, EditorConfig_t& config);
    // One JSON object of texts.
    static bool Combine(const std::map<std::wstring, std::wstring>& values, std::wstring& text);
};
