/*
 * Walks through the database columns listed in kTables, then through the .json and .xml files
 * directly in the account's folder, and hands each text to the visitor. The first source that
 * can't be read ends the walk with an exception, so a normal return means that the walk was
 * complete. Texts found before the failure have been visited by then.
 */
#include "Postwerk/email/store/StoredTexts.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/email/store/query/Queries.h"

#include <stdexcept>

namespace Varnu::PluginNS::EMailNS {
namespace {

namespace fs = std::filesystem;

const struct {
    const char *file, *table;
    std::vector<const char*> columns;
    bool isAlwaysThere;
} kTables[] = {
    {"emails.db", "emailDraftBean_t", {"m_body", "m_senthtml"}, true},
    {"emails.db", "draftAttachmentBean_t", {"fullPath", "content"}, true},
    {"calendar.db", "emailMeetingBean_t", {"rawinfo"}, false},
    {"rorir.db", "cloudFileInfoBean_t", {"m_fullPath"}, false},
};

} // namespace

void VisitStoredTexts(const fs::path& accountFolder, const std::function<void(const std::string&)>& visit) {
    for (const auto& [file, table, columns, isAlwaysThere] : kTables) {
        const fs::path path = accountFolder / file;
        // symlink_status doesn't follow links: a link whose target is gone counts as present and
        // fails the next check, instead of being passed over.
        if (!isAlwaysThere && fs::symlink_status(path).type() == fs::file_type::not_found)
            continue;
        if (!fs::is_regular_file(path)) // opening would make one
            throw std::runtime_error("no database: " + path.string());
        ZQ::ORM::CDatabase database;
        database.Open(path.string(), false);
        for (const std::string column : columns)
            for (const auto& text : Values<std::string>(database, "select " + column + " value from " +
                                                                      table + " where " + column + " <> ''"))
                visit(text);
    }
    for (const fs::directory_entry& entry : fs::directory_iterator(accountFolder)) {
        const fs::path& path = entry.path();
        if (path.extension() != ".json" && path.extension() != ".xml")
            continue;
        const std::string text = FileContentHelper::Load(path.string());
        // Fewer bytes than the file has count as a failed read. An empty file passes, as 0 is not
        // less than 0.
        if (text.size() < entry.file_size())
            throw std::runtime_error("can't read " + path.string());
        visit(text);
    }
}

} // namespace Varnu::PluginNS::EMailNS
