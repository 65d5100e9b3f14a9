#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/store/StoreClients.h"

#include <map>

namespace Varnu::PluginNS {

// All folders of the account, read at the first use. Lists are ordered by record id. UI thread.
class CEMailFolderManager : public CBaseContextObject, public IEMailFolderCache {
public:
    static boost::shared_ptr<CEMailFolderManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Reads the folders and tells the folder mapping their types. The getters do it too.
    void Init();
    boost::shared_ptr<CEMailFolder> GetFolderByRecordId(int recordId);
    boost::shared_ptr<CEMailFolder> GetFolderByFolderType(int folderType);
    email_folder_list_t GetAll();
    email_folder_list_t GetList();             // the person's own folders
    email_folder_list_t GetNormalFolderList(); // those of them that can hold mail, by name
    email_folder_list_t GetSystemFolderList(); // without the hidden ones
    bool IsEmpty() const { return m_folders.empty(); }

    // For the store's listener.
    bool UpdateIfExists(const id_set_t& recordIds) override; // true when one of them is unknown
    void RemoveFromCache(const id_set_t& recordIds) override;
    void Reload() override; // adds the folders that are missing
    // Brings all folders up to the stored rows, ahead of the listener.
    void Refresh();

private:
    template <class Test>
    email_folder_list_t __Select(const Test& test);

    std::map<int, boost::shared_ptr<CEMailFolder>> m_folders;
    bool m_initialised = false;
};

} // namespace Varnu::PluginNS
