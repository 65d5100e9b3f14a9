#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Python.h"
#include "TestAccounts.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

using namespace Varnu;
using namespace TestAccounts;
using PluginNS::CEMailSettingConfig;
using PluginNS::IEMailSettingManager;

namespace {

class EMailSettingTest : public testing::Test {
protected:
    // The address has to be set before a settings manager is created, as the file lies in the
    // folder named after it. A file left by an earlier test is removed, so that every test begins
    // with the defaults.
    EMailSettingTest() {
        m_context->DoInit("");
        m_context->EMailAccountManager()->SetInfo({"me@x.org", "", ""});
        remove(m_file);
    }
    ~EMailSettingTest() override { m_context->ContinueStop(); }

    boost::shared_ptr<IEMailSettingManager> Load() {
        const auto manager = IEMailSettingManager::CreateOne(m_context);
        manager->DoInit();
        return manager;
    }

    // Declared before the context: the test's account manager must be in the service table when
    // the context is built. Members go in reverse order, so the table is restored after the
    // context pointer is released.
    const Use m_accounts;
    const boost::shared_ptr<CEMailContext> m_context = boost::make_shared<CEMailContext>(0);
    const std::filesystem::path m_file = Folder("me@x.org/emailconfig.xml");
};

TEST_F(EMailSettingTest, ANewAccountHasTheProgramsOwn) {
    const auto settings = Load();
    EXPECT_EQ(settings->GetEMailSignature(), "<a href=\"https://zorvan.example/?utm_source=signature\" "
                                             "style=\"font-size:10.5pt;font-family:Arial;\">发自 Zorvan</a>");
    EXPECT_TRUE(settings->IsEnabledSignature());
    EXPECT_EQ(settings->GetDefaultFontSize(), "10.5");
    EXPECT_EQ(settings->GetDefaultFontName(), "Arial");
    EXPECT_TRUE(settings->IsAutoDownloadAttachment());
    EXPECT_FALSE(settings->IsLeftBarSmallStyle());
    // Asking for defaults must not create the file.
    EXPECT_FALSE(exists(m_file));
}

TEST_F(EMailSettingTest, ReadsWhatItWrote) {
    // Markup, quotes, a tab and outer blanks must survive. An XML parser turns a raw \r\n into \n,
    // so the line break comes back whole only if it is written in escaped form.
    const std::string signature = "<p class=\"x\">Ann & Bob</p>\r\n\t ' 张三 ";
    const auto settings = Load();
    CEMailSettingConfig* config = nullptr;
    ASSERT_TRUE(settings->GetRawConfig(&config));
    config->signature = signature;
    // 2 turns the signature off but keeps its text. 0, the value of a new account, leaves it
    // enabled with the program's own text.
    config->usingSignature = 2;
    // There is no Save() here: the setter writes the whole config, including the two fields
    // changed directly above.
    settings->SetLeftBarStyle(true);

    const auto again = Load();
    EXPECT_FALSE(again->IsEnabledSignature());
    EXPECT_EQ(again->GetEMailSignature(), signature);
    EXPECT_TRUE(again->IsLeftBarSmallStyle());
}

TEST_F(EMailSettingTest, OthersReadAndEditTheFile) {
    const auto settings = Load();
    CEMailSettingConfig* config = nullptr;
    settings->GetRawConfig(&config);
    config->signature = "<b>Ann</b> & \"Bob\"";
    config->fontname = "张";
    settings->Save();
    // Attributes and elements are compared in the order of the file. The empty fontsize, which
    // Python shows as None, tells that the default "10.5" is not written down.
    EXPECT_EQ(
        RunPython(
            "import sys, xml.etree.ElementTree as xml\n"
            "root = xml.parse(sys.argv[1]).getroot()\n"
            "print(root.tag, *root.attrib.items(), *((item.tag, item.text) for item in root), sep=\"\\n\")",
            m_file),
        "config\n('winNotifyWhenNewEMail', '1')\n('soundNotifyWhenNewEMail', '1')\n('usingSignature', '0')\n"
        "('bAutoFilterAdv', '0')\n('bAutoDownloadAtt', '1')\n('listviewStyle', '')\n('leftBarStyle', '0')\n"
        "('signature', '<b>Ann</b> & \"Bob\"')\n('fontname', '张')\n('fontsize', None)\n");

    // The flag goes from 0 to 1 along with the text, since 0 stands for the program's own
    // signature. The script uses double quotes because RunPython puts it between single quotes for
    // the shell.
    RunPython("import sys, xml.etree.ElementTree as xml\n"
              "tree = xml.parse(sys.argv[1])\n"
              "tree.getroot().set(\"usingSignature\", \"1\")\n"
              "tree.find(\"signature\").text = \"<i>Eve</i>\"\n"
              "tree.write(sys.argv[1])",
              m_file);
    EXPECT_EQ(Load()->GetEMailSignature(), "<i>Eve</i>");
}

TEST_F(EMailSettingTest, AFaultInTheFileEndsItsReading) {
    // The "x" ends the reading: soundNotifyWhenNewEMail before it is taken as 0, but the signature
    // and the download flag keep their defaults. With "0.5" the download flag stays 1, yet the
    // signature is still read, blanks included. A foreign root or an unclosed one changes nothing.
    struct {
        const char* file;
        const char* loaded; // sound, signature in use, its text, download
    } const cases[] = {
        {R"(<config soundNotifyWhenNewEMail="0" usingSignature="x" bAutoDownloadAtt="0"><signature>s</signature></config>)",
         "0 0  1"},
        {R"(<config soundNotifyWhenNewEMail="0" bAutoDownloadAtt="0.5"><signature> s </signature></config>)",
         "0 0  s  1"},
        {R"(<config usingSignature="1"><signature/></config>)", "1 1  1"},
        {R"(<other usingSignature="1"/>)", "1 0  1"},
        {R"(<config usingSignature="1">)", "1 0  1"},
    };
    for (const auto& [file, loaded] : cases) {
        WriteFile(m_file, file);
        CEMailSettingConfig* config = nullptr;
        const auto settings = Load();
        settings->GetRawConfig(&config);
        std::ostringstream text;
        text << config->soundNotifyWhenNewEMail << ' ' << config->usingSignature << ' ' << config->signature
             << ' ' << config->bAutoDownloadAtt;
        EXPECT_EQ(text.str(), loaded) << file;
        // Reading leaves a faulty file as it was, rather than writing defaults over it.
        EXPECT_EQ(ReadFile(m_file), file);
    }
}

TEST_F(EMailSettingTest, AStoppedAccountSavesNothing) {
    const auto settings = Load();
    // After this the setter must not write any more. The fixture's destructor calls it again, so a
    // second call has to be harmless.
    m_context->ContinueStop();
    settings->SetLeftBarStyle(true);
    EXPECT_FALSE(exists(m_file));
}

} // namespace
