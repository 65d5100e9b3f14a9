#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/loop/OrderedPoster.h"

#include <boost/function.hpp>

#include <memory>
#include <string>

namespace Varnu::PluginNS {

class CEMailAttachmentManager;

// The account's downloaded parts, by their local path key, in ten packages in its private folder. Any thread;
// the asynchronous operations run and answer on the application loop, in the order of their calls.
class IEMailAttachmentSystemManager : public CBaseContextObject {
public:
    using bytes_t = boost::shared_ptr<std::string>;
    using get_callback_t = boost::function<void(bool found, const std::string& name, const bytes_t& bytes)>;

    static boost::shared_ptr<IEMailAttachmentSystemManager>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    IEMailAttachmentSystemManager(const boost::shared_ptr<CEMailContext>& context,
                                  const std::wstring& folder);

    void AsyncGet(const std::string& key, const get_callback_t& done);
    // Takes the place of what the key held. Of the name, only the last path element is kept.
    void AsyncSave(const std::string& key, const std::string& name, const bytes_t& bytes,
                   const boost::function<void(bool saved)>& done);
    bool Get(const std::string& key, std::string& name, bytes_t& bytes);
    bool Save(const std::string& key, const std::string& name, const std::string& bytes);
    bool Delete(const std::string& key); // false when there was none
    bool IsExists(const std::string& key);

private:
    void __Post(const boost::function<void()>& task);

    const std::shared_ptr<CEMailAttachmentManager> m_packages;
    COrderedPoster m_poster;
};

} // namespace Varnu::PluginNS
