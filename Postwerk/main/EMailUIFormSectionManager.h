#pragma once

#include <boost/shared_ptr.hpp>

#include <unordered_set>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::PluginNS {

class IEMailGroupDataSource;

// What the parts of the main window's mail area ask of the area as a whole. UI thread.
class IEMailUIFormSectionManager {
public:
    virtual ~IEMailUIFormSectionManager() = default;
    virtual ZQ::UI::IUIObject* GetEMailRootUI() = 0;
    virtual void ChangeFolder(int folderType) = 0;
    virtual void SetListViewDataSource(const boost::shared_ptr<IEMailGroupDataSource>& source) = 0;
    virtual void SetEMailListViewForFolderId(int folderId) = 0;
    virtual void ChangeContactGroupId(int groupId) = 0;
    virtual void ShowDefaultContactView() = 0;
    virtual void ShowAddrList(const std::unordered_set<int>& addressIds) = 0;
    virtual void ShowDefaultPage() = 0;

    // The program doesn't call what follows.
    virtual void RefreshFolderBadgeNum() = 0;
};

} // namespace Varnu::PluginNS
