/*
 * Tests the records that wrap what the mail library delivers. A mail is built from JSON and read
 * through its header and parts, results of the library are turned into error records, and the
 * small vocabularies for types and encodings are looked up. Much of it is about input that is
 * missing or unknown, which has to give a null, a zero or a default.
 */
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/protocol/EMailMimeMapping.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/mailwire/record/DllJsonData.h"
#include "platform/mailwire/record/Result.h"

#include <gtest/gtest.h>

using namespace Varnu::PluginNS;

namespace {

CMiniComPointerT<IDllJsonData> Parse(const std::string& json) {
    return new DllJsonData(json11::ParseOrNull(json));
}

TEST(EMailRecords, ReadAMailAndForgiveWhatIsMissing) {
    // The pointer returned by Parse is a temporary that ends with this statement, so the mail has
    // to hold on to the data itself.
    const IEMailContent mail(Parse(R"({"uid": 7, "flag": 5,
        "header": {"references": ["a", "b", "c"], "to": [{"email": "x@y", "name": "X"}], "x-zorvan-guid": "guid"},
        "body": {"header": {"partid": "2", "content-type": {"mime": "text/plain", "name": "n.txt"},
                            "content-disposition": {}, "content-disposition.inline": 1,
                            "content-transfer-encoding": {"encoding": "BASE64"}},
                 "content": "0123456789", "children": [{}]}})")
                                 .Get());
    EXPECT_EQ(mail.GetUID(), 7);
    EXPECT_EQ(mail.GetFlags(), 5);
    EXPECT_EQ(mail.GetZorvanInfo(), "guid");
    EXPECT_FALSE(mail.HasGMailInfo());
    EXPECT_FALSE(mail.GetGMailInfo());
    // The references become one text, joined by semicolons.
    EXPECT_EQ(mail.GetHeader()->GetRefList(), "a;b;c");
    EXPECT_FALSE(mail.GetHeader()->GetFrom());
    ASSERT_EQ(mail.GetHeader()->GetTo().size(), 1u);
    EXPECT_EQ(mail.GetHeader()->GetTo()[0]->GetTitle(), "X");

    const auto part = mail.GetPart();
    EXPECT_EQ(part->GetMIMEType(), "text/plain");
    EXPECT_EQ(part->GetFileName(), "n.txt");
    // The same number that StrConvert gives for Base64; upper and lower case do not matter.
    EXPECT_EQ(part->GetEncoding(), 3);
    EXPECT_TRUE(part->IsInline());
    // The JSON states no length, so it is that of the content, ten characters.
    EXPECT_EQ(part->GetLength(), 10);
    ASSERT_EQ(part->GetChildren().size(), 1u);
    // The child is an empty object: its length is 0 and its data null, not an empty text.
    EXPECT_EQ(part->GetChildren()[0]->GetLength(), 0);
    EXPECT_EQ(part->GetChildren()[0]->GetData(), nullptr);
}

TEST(EMailErrorInfo, TellsLoginErrorsFromTheRest) {
    using namespace Mailwire;
    // A login error needs a refusal by the server, with "login" somewhere in its text or the code
    // AUTHENTICATIONFAILED, both in any case. The code has to match as a whole, so a longer one
    // does not count, and neither does a lost connection that mentions a login.
    const struct {
        Result result;
        bool isLoginError;
        const char* what;
    } cases[] = {
        {Refused(Refusal::No, "LoGiN? no", ""), true, "LoGiN? no"},
        {Refused(Refusal::No, "no", "authenticationfailed"), true, "no"},
        {Refused(Refusal::No, "no", "AUTHENTICATIONFAILEDNOW"), false, "no"},
        {Failed(Fault::Lost, "login failed"), false, "login failed"},
        {Succeeded(), false, ""},
    };
    for (const auto& [result, isLoginError, what] : cases) {
        const auto info = CEMailErrorInfoWrapper::CreateByDll(MakeErrorCode(result).Get());
        EXPECT_EQ(info->IsLoginError(), isLoginError) << what;
        EXPECT_EQ(info->What(), what);
    }
    const auto smtp =
        CEMailErrorInfoWrapper::CreateByDll(MakeErrorCode(RefusedBySmtp(550, {"no", "such user"})).Get());
    // The lines of the server's answer are joined by a space.
    EXPECT_EQ(smtp->GetSmtpError(), "no such user");
    // Nothing else limits it, and the windows lay out all of it.
    const auto endless = CEMailErrorInfoWrapper::CreateByDll(
        MakeErrorCode(RefusedBySmtp(550, std::vector<std::string>(300, std::string(900, 'x')))).Get());
    // The answer has 300 lines of 900 characters, 270000 in all, and must be cut to less than
    // 3000.
    EXPECT_LT(endless->GetSmtpError().size(), 3000u);
    const auto local = CreateLocalEMailErrorInfo(1, "x");
    EXPECT_TRUE(local->IsNetworkError());
    // An error made locally has no server text, so What gives its code and info as JSON.
    EXPECT_EQ(local->What(), R"({"code": 1, "info": "x"})");
}

TEST(MimeVocabularies, FindTypesAndEncodings) {
    // The ending after the last dot of the file name decides, in any case. Dots in folder names do
    // not count, so "/a.png/none" gets the general type, as does an ending that the table does not
    // know.
    EXPECT_EQ(CEMailMimeMapping::GetMime("/a.b/report.PDF"), "application/pdf");
    EXPECT_EQ(CEMailMimeMapping::GetMime("page.html"), "application/octet-stream");
    EXPECT_EQ(CEMailMimeMapping::GetMime("/a.png/none"), "application/octet-stream");
    EXPECT_EQ(EncodingUtils::StrConvert("Base64"), 3);
    // An unknown encoding gives 0 and no error.
    EXPECT_EQ(EncodingUtils::StrConvert("uuencode"), 0);
    EXPECT_EQ(EncodingUtils::ConvertToStr(4), "quoted-printable");
}

} // namespace
