/*
 * Parses the bytes of a whole mail and reads back its guid header and its only part, which has the
 * id "1". The plug-in has to be loaded before the first call of Parse.
 */
#include "Postwerk/email/protocol/EMailEmlParser.h"
#include "kernel/Extcore.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace Varnu::PluginNS;

TEST(EMailEmlParser, ReadsAMailAndKeepsItWhenTheNextIsNone) {
    const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
    ASSERT_TRUE(GetExtcore()->LoadPlugin((resources / "../PlugIns/mailwire.dylib").wstring().c_str()));
    const std::string text = "X-Zorvan-Guid: qzt_1\r\nContent-Type: text/html\r\n\r\n<p>hello</p>";
    boost::shared_ptr<IEMailContent> mail;
    ASSERT_TRUE(CEMailEmlParser::Parse({text.begin(), text.end()}, mail));
    EXPECT_EQ(mail->GetZorvanInfo(), "qzt_1");
    EXPECT_EQ(mail->GetPart()->GetPartId(), "1");
    EXPECT_STREQ(mail->GetPart()->GetData(), "<p>hello</p>");

    const auto former = mail;
    // No bytes make no mail: Parse returns false and leaves the caller's pointer as it was, so the
    // former mail stays usable.
    EXPECT_FALSE(CEMailEmlParser::Parse({}, mail));
    EXPECT_EQ(mail, former);
}
