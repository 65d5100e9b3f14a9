/*
 * Loads an account's mail settings from XML, answers questions about them with fallbacks for
 * signature and font, and writes them back. LoadFrom serves both directions, so reading and
 * writing share one list of names. The getters work on the record in memory, which GetRawConfig
 * also hands out: a change there shows in them at once but reaches the file only through Save.
 * DoInit has to run before the first Save, or the defaults would replace what the file holds.
 */
#include "Postwerk/config/EMailSettingManager.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/XmlSerializer.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"

#include <boost/property_tree/xml_parser.hpp>

#include <sstream>

namespace Varnu::PluginNS {

void CEMailSettingConfig::LoadFrom(XmlNS::CXmlSerializer* serializer, bool load) {
    // Generic in the value, as listviewStyle is a text among the numbers.
    const auto attribute = [&](const char* name, auto& value) {
        load ? serializer->LoadElementAttribte(name, value) : serializer->SaveElementAttribte(name, value);
    };
    const auto element = [&](const char* name, std::string& value) {
        load ? serializer->LoadElement(name, value) : serializer->SaveElement(name, value);
    };
    // The order matters when a number is wrong: a fault in usingSignature keeps the two notify
    // values read before it and leaves the signature, the font and the rest at their defaults.
    attribute("winNotifyWhenNewEMail", winNotifyWhenNewEMail);
    attribute("soundNotifyWhenNewEMail", soundNotifyWhenNewEMail);
    attribute("usingSignature", usingSignature);
    element("signature", signature);
    element("fontname", fontname);
    element("fontsize", fontsize);
    attribute("bAutoFilterAdv", bAutoFilterAdv);
    attribute("bAutoDownloadAtt", bAutoDownloadAtt);
    attribute("listviewStyle", listviewStyle);
    attribute("leftBarStyle", leftBarStyle);
}

namespace {

std::string Text(const char* id) {
    return CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(id));
}

std::string FontName() {
    return Text("EDITOR_DEFAULT_FONT_NAME_MAC");
}

// Built at each call and not stored, so m_config.signature stays the person's own. The
// placeholders are numbered: the address is passed last but stands first in the link.
std::string ProgramSignature() {
    return AnyFormatString(
        R"(<a href="%3%/?utm_source=signature" style="font-size:10.5pt;font-family:%1%;">%2%</a>)",
        FontName(), Text("Sent from Zorvan"), CSystemSettings::Get("webSite").string_value());
}

class EMailSettingManagerImpl : public IEMailSettingManager {
public:
    using IEMailSettingManager::IEMailSettingManager;

    void DoInit() override try {
        const std::string text = FileContentHelper::Load(__File());
        if (text.empty())
            return;
        std::istringstream stream(text);
        boost::property_tree::ptree tree;
        read_xml(stream, tree);
        XmlNS::CXmlSerializer root(&tree, "config");
        m_config.LoadFrom(&root, true);
        CKeptFiles::Relocate(m_config.signature);
    } catch (const std::exception&) { // what was read before the fault counts
        LogCaughtException();
    }

    bool Save() override try {
        const std::wstring file = __File();
        if (file.empty())
            return false;
        // Starts from an empty tree, so what LoadFrom doesn't name is not carried over from the
        // former file.
        boost::property_tree::ptree tree;
        XmlNS::CXmlSerializer root(&tree, "config");
        m_config.LoadFrom(&root, false);
        return FileContentHelper::Save(file, root.OutputXml());
    } catch (const std::exception&) {
        LogCaughtException();
        return false;
    }

    std::string GetEMailSignature() override {
        // Both 1 and 2 give the person's own text; IsEnabledSignature tells whether to use it.
        return m_config.usingSignature == 0 ? ProgramSignature() : m_config.signature;
    }
    std::string GetDefaultFontName() override {
        return m_config.fontname.empty() ? FontName() : m_config.fontname;
    }
    std::string GetDefaultFontSize() override {
        return m_config.fontsize.empty() ? "10.5" : m_config.fontsize;
    }
    bool IsEnabledSignature() override { return m_config.usingSignature != 2; }
    std::string GetListViewStyle() override { return m_config.listviewStyle; }
    bool GetRawConfig(CEMailSettingConfig** out) override {
        *out = &m_config;
        return true;
    }
    void SetLeftBarStyle(bool small) override {
        // true becomes 1, the value that IsLeftBarSmallStyle looks for.
        m_config.leftBarStyle = small;
        Save();
    }
    bool IsLeftBarSmallStyle() override { return m_config.leftBarStyle == 1; }
    bool IsAutoDownloadAttachment() override { return m_config.bAutoDownloadAtt == 1; }

private:
    // Empty once the account has stopped.
    std::wstring __File() {
        // Asked for anew at each call, as the services may have gone since the last one; Save then
        // returns false.
        const auto services = GetContext()->AppRes();
        const auto paths = services ? services->PathManager() : nullptr;
        return paths ? paths->GetFileInPrivateFolder("emailconfig.xml") : L"";
    }

    CEMailSettingConfig m_config;
};

} // namespace

boost::shared_ptr<IEMailSettingManager>
IEMailSettingManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<EMailSettingManagerImpl>(context);
}

} // namespace Varnu::PluginNS
