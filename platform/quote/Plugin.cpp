/*
 * Offers the cleaning of a mail as a registered object: the setters keep the HTML and the id,
 * Process makes one result of both, and the getters read from it, so they come last.
 */
#include "DllUIWrapper/helper/DllUtils.h"
#include "kernel/Extcore.h"
#include "platform/quote/CleanMail.h"
#include "platform/quote/EMailHtmlLib.h"

#include <cstdlib>

namespace {

class QuoteUtility : public CBaseMiniComImplT<QuoteUtility, IEMailHtmlLib> {
public:
    void SetSource(const char* html, int length) override { m_source.assign(html, length); }
    void SetFirstOption(int) override {}
    void SetSecondOption(int) override {}
    // Text that begins with no number gives 0, as if no id were set.
    void SetMailId(const char* decimal) override { m_mailId = std::atoi(decimal); }
    void Process() override { m_mail = Quote::ProcessMail(m_source, m_mailId); }

    // Points into m_mail, so it holds only until the next Process.
    const char* GetBody() override { return m_mail.body.c_str(); }
    const char* GetPlainText() override { return m_mail.plainText.c_str(); }
    const char* GetSummary() override { return m_mail.summary.c_str(); }
    void GetContentIds(IDllList** out) override {
        Varnu::DllUtils::StringSetToDllList(m_mail.contentIds, out);
    }
    void GetCloudFiles(int, IDllStringA** out) override {
        // Without any, out stays as the caller set it.
        if (!m_mail.cloudFiles.empty())
            Varnu::DllUtils::StringToDllString(m_mail.cloudFiles, out);
    }

private:
    std::string m_source;
    int m_mailId = 0;
    Quote::CleanMail m_mail;
};

} // namespace

EXTCORE_REGISTER(QuoteUtility, "com.tulvardo.email.quote");
