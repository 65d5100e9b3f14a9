/*
 * Answers the attachment list's queries from the account's part manager, turning a page number
 * into a count from the start and a file group into the extensions to look for.
 */
#include "Postwerk/email/ui/attachment/AttachmentDataProvider.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/part/EMailPartManager.h"

namespace Varnu {

std::vector<std::string> UI::GetExtListByFileType(int group) {
    static const std::map<int, std::vector<std::string>> s_file_type_map{
        {doc_files, {"doc", "docx", "pdf", "txt", "ppt", "pptx", "pps", "ppsx", "xml", "xls", "xlsx"}},
        {pic_files, {"jpg", "png", "jpeg", "tiff", "ico", "gif", "bmp"}},
        {zip_files, {"zip", "rar", "tar", "iso", "7z", "bz2", "gzip"}},
        {media_files, {"mp3", "wav", "cda", "wma", "avi", "rmvb", "flv", "mpg", "mkv", "mpeg", "mp4", "wmv"}},
        {program_files, {"exe", "dll"}},
    };
    // A group without an entry gives an empty list and so sets no limit by extension.
    const auto found = s_file_type_map.find(group);
    return found == s_file_type_map.end() ? std::vector<std::string>() : found->second;
}

namespace {

class AttachmentDataProviderImpl : public IAttachmentDataProvider {
public:
    using IAttachmentDataProvider::IAttachmentDataProvider;

    void AsyncLoad(const query_t& query, const callback_t& callback) override {
        constexpr int kPageSize = 30;
        // Counts from the first attachment, so page 0 asks for 30 and page 2 for 90, the earlier
        // ones included.
        const int count = (query.page + 1) * kPageSize;
        PluginNS::email_part_list_t parts;
        if (const auto services = GetContext()->AppRes())
            services->EMailPartManager()->GetEMailPartListByNum(
                count, {query.search, UI::GetExtListByFileType(query.group)}, parts);
        // A full list is taken as a sign of more. With exactly 30 attachments, page 0 says there
        // are more, and page 1 finds 30 of 60 and ends it. Without services the list is empty and
        // the answer is no.
        if (callback)
            callback(std::ssize(parts) == count, parts);
    }
};

} // namespace

boost::shared_ptr<IAttachmentDataProvider>
IAttachmentDataProvider::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<AttachmentDataProviderImpl>(context);
}

} // namespace Varnu
