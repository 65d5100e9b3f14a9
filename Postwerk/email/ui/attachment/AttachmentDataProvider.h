#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/function.hpp>

#include <string>

namespace Varnu {

namespace UI {

enum file_group_t : int {
    all_files,
    doc_files,
    pic_files,
    zip_files,
    media_files,
    program_files,
    other_files
};

// In lower case and without the dot. Empty stands for all files.
std::vector<std::string> GetExtListByFileType(int group);

} // namespace UI

// The attachments of all of an account's mails, newest first. UI thread.
class IAttachmentDataProvider : public CBaseContextObject {
public:
    struct query_t {
        int page = 0;
        std::string search; // in the file's name, the subject or the sender
        int group = UI::all_files;
    };
    using callback_t = boost::function<void(bool hasMore, const PluginNS::email_part_list_t& parts)>;

    static boost::shared_ptr<IAttachmentDataProvider>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Answers before it returns, with all pages up to this one.
    virtual void AsyncLoad(const query_t& query, const callback_t& callback) = 0;
};

} // namespace Varnu
