#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>

namespace XmlNS {
class CXmlSerializer;
}

namespace Varnu::PluginNS {

// An account's mail settings; the names are those of the file. Numbers that are switches are 0 or 1.
class CEMailSettingConfig {
public:
    virtual ~CEMailSettingConfig() = default;
    // What is missing or empty leaves the value as it is; a wrong number throws.
    virtual void LoadFrom(XmlNS::CXmlSerializer* serializer, bool load);

    int winNotifyWhenNewEMail = 1;
    int soundNotifyWhenNewEMail = 1;
    int usingSignature = 0; // 0: the program's signature, 1: the person's own, 2: none
    std::string signature;  // HTML
    std::string fontname;
    std::string fontsize;
    int bAutoFilterAdv = 0;
    int bAutoDownloadAtt = 1;
    std::string listviewStyle;
    int leftBarStyle = 0; // 1: the small one
};

// One account's mail settings in its file "emailconfig.xml". Loaded while the account starts, then used on
// the UI thread.
class IEMailSettingManager : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailSettingManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual void DoInit() = 0;
    virtual std::string GetEMailSignature() = 0; // also when it is not to be used
    virtual std::string GetDefaultFontName() = 0;
    virtual std::string GetDefaultFontSize() = 0;
    virtual bool IsEnabledSignature() = 0;
    // The manager's own record: whoever changes it calls Save.
    virtual bool GetRawConfig(CEMailSettingConfig** out) = 0;
    virtual bool Save() = 0;

    // The program doesn't call what follows.
    virtual std::string GetListViewStyle() = 0;
    virtual void SetLeftBarStyle(bool small) = 0; // saves
    virtual bool IsLeftBarSmallStyle() = 0;
    virtual bool IsAutoDownloadAttachment() = 0;
};

} // namespace Varnu::PluginNS
