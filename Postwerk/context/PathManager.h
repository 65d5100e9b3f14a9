#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>

namespace Varnu {

// Where one account keeps its files. Any thread.
class CPathManager : public CBaseContextObject {
public:
    static boost::shared_ptr<CPathManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Named after the account's address at the first call, which also makes the folder.
    virtual std::wstring GetPrivateFolder() = 0;
    virtual std::wstring GetPrintHtmlFile() = 0;
    virtual std::wstring GetFileInPrivateFolder(const std::string& name) = 0;
    virtual std::wstring GetFileInPrivateFolder(const std::wstring& name) = 0;

    // The program doesn't call what follows.
    virtual std::wstring GetHtmlTplFolder() = 0;
    virtual std::wstring GetLocalEmlHtmlFile() = 0;
    virtual std::wstring GetRenderHtmlFile() = 0;
    virtual std::wstring GetEMailAttachment(const std::string& name) = 0;
    virtual std::wstring GetEditHtmlFile() = 0;
};

} // namespace Varnu
