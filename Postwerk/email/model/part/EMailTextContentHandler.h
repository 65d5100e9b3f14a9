#pragma once

#include <boost/shared_ptr.hpp>

#include <set>
#include <string>

// Turns a downloaded body into what is stored of it. UTF-8, any thread.
namespace Varnu::PluginNS {

class EMailTextContentHandler {
public:
    // `text` becomes HTML that is safe to show. Summary, content ids and cloud files are found in HTML only,
    // and left alone otherwise. Always true.
    static bool Process(bool isHtml, int mailId, const boost::shared_ptr<std::string>& text,
                        std::string& plain, boost::shared_ptr<std::string>& summary,
                        std::set<std::string>& contentIds, std::string& cloudFiles);

    struct words_t {
        std::string all;
        std::string unquoted;           // empty where all are quoted
        std::set<std::string> pictures; // the names of the parts that it shows, without "cid:"
    };
    static words_t WordsOfHtml(const std::string& html);
};

// Escapes a plain text and joins its lines with <br>. Always true.
bool TextToHtml(std::string& text);

// Whether several lines of a text that was made so have columns. In letters of different widths, what stands
// in them would be read below the heading beside its own.
bool HasColumns(const std::string& html);

} // namespace Varnu::PluginNS
