/*
 * Translates between the JSON of the editor's page and plain C++ values. Parse and
 * ParseEditorStyle first let ReadObject check that the needed members are there, and write to the
 * caller's structure only after that, so a failed call leaves it unchanged. Addresses become file
 * paths and colour texts become numbers on the way. Combine goes in the other direction and builds
 * an object from wide strings.
 */
#include "RichComposer/EMailEditorJSonUtlis.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>
#include <cstdio>

using json11::Json;

namespace {

// Null unless it has all these members.
Json ReadObject(const std::string& text, std::initializer_list<const char*> members) {
    const Json object = json11::ParseOrNull(text);
    // A member whose value is null counts as missing. JSON that is no object fails as well, since
    // looking up a name in it gives null.
    return std::ranges::any_of(members, [&](const char* name) { return object[name].is_null(); }) ? Json()
                                                                                                  : object;
}

std::vector<std::string> Texts(const Json& array) {
    std::vector<std::string> texts;
    // An item that is no string is kept as its JSON text, so the number 5 becomes "5".
    for (const Json& item : array.array_items())
        texts.push_back(item.is_string() ? item.string_value() : item.dump());
    return texts;
}

std::string ToPath(const std::string& address) {
    const std::string decoded = Varnu::CWebURLEncoder::Decode(address);
    constexpr std::string_view kScheme = "file://";
    if (!boost::istarts_with(decoded, kScheme))
        return decoded;
    return boost::replace_all_copy(decoded.substr(kScheme.size()), "\\", "/");
}

// "rgb(r, g, b)" or "rgba(r, g, b, a)" with whole numbers; anything else is 0.
unsigned int ___ConvertToRgb(const std::string& text) {
    // "rgb(255, 128, 0)" gives 255 + 128 * 256 = 33023. Nine digits at most are read, so a part
    // fits an unsigned int. In the rgba form the character after the alpha must be ")"; with an
    // alpha of 0.5 the scan reads 0 and then finds ".", so the result is 0.
    unsigned int red = 0, green = 0, blue = 0, alpha = 0;
    char end = 0;
    const bool read =
        std::sscanf(text.c_str(), " rgb(%9u ,%9u ,%9u", &red, &green, &blue) == 3 ||
        (std::sscanf(text.c_str(), " rgba(%9u ,%9u ,%9u ,%9u %c", &red, &green, &blue, &alpha, &end) == 5 &&
         end == ')');
    return read ? red + (green << 8) + (blue << 16) + (alpha << 24) : 0;
}

} // namespace

bool EMailEditorJSonUtlis::Parse(const std::string& text, editor_content_t& content) {
    // "seen" and "asLoaded" are not in this list: without them the answer is still good, and they
    // read as empty and false.
    const Json answer = ReadObject(text, {"body", "handled", "plain", "cids", "files", "ignore", "exists"});
    if (answer.is_null())
        return false;
    content.source = answer["body"].string_value();
    content.handled = "<body>" + answer["handled"].string_value() + "</body>";
    content.plain = answer["plain"].string_value();
    content.seen = answer["seen"].string_value();
    content.asLoaded = answer["asLoaded"].bool_value();
    for (const std::string& id : Texts(answer["ignore"]))
        if (!id.empty())
            content.ignore.push_back(id);
    for (const std::string& id : Texts(answer["exists"]))
        if (!id.empty())
            content.exists.insert(id);
    // The two lists belong together by position. With three ids and two files the third id is
    // dropped, and of a repeated id the last file counts.
    const auto ids = Texts(answer["cids"]), files = Texts(answer["files"]);
    for (std::size_t i = 0; i < std::min(ids.size(), files.size()); ++i)
        content.cidPaths[ids[i]] = ToPath(files[i]);
    return true;
}

bool EMailEditorJSonUtlis::ParseEditorStyle(const std::string& text, EditorConfig_t& config) {
    const Json style = ReadObject(text, {"FontName", "FontSize", "ForeColor", "BackColor", "Bold", "Italic",
                                         "Underline", "Strikethrough"});
    // Also catches the null that ReadObject returns for a missing member.
    if (!style["FontSize"].is_number())
        return false;
    // Replaces the whole structure, so no style letters of an earlier call remain.
    config = {style["FontSize"].int_value(),
              style["FontName"].string_value(),
              ___ConvertToRgb(style["ForeColor"].string_value()),
              ___ConvertToRgb(style["BackColor"].string_value()),
              {}};
    // A flag may come as true or as the number 1. With Bold true and Underline 1 the letters are
    // "bu", in the order of this list.
    for (const std::string name : {"Bold", "Italic", "Underline", "Strikethrough"})
        if (style[name].bool_value() || style[name].int_value() == 1)
            config.styles += char(std::tolower(name.front()));
    return true;
}

bool EMailEditorJSonUtlis::Combine(const std::map<std::wstring, std::wstring>& values, std::wstring& text) {
    using Varnu::CCodecConvertHelper;
    Json::object object;
    for (const auto& [name, value] : values)
        object[CCodecConvertHelper::UnicodeToUtf8(name)] = CCodecConvertHelper::UnicodeToUtf8(value);
    text = CCodecConvertHelper::Utf8ToUnicode(Json(std::move(object)).dump());
    return true;
}
