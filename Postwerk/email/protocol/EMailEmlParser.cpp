/*
 * Parses a whole mail with the parser component, which one lazily made wrapper holds for all
 * calls, and wraps the result as an IEMailContent.
 */
#include "Postwerk/email/protocol/EMailEmlParser.h"

#include "DllUIWrapper/helper/LazyInstance.h"
#include "kernel/Extcore.h"
#include "platform/mailwire/Parser.h"

namespace Varnu::PluginNS {

namespace {

class CEMailEmlParserWrapper : public CLazyInstanceT<CEMailEmlParserWrapper> {
public:
    bool Parse(const std::vector<unsigned char>& bytes, boost::shared_ptr<IEMailContent>& out) const {
        CMiniComPointerT<IDllJsonData> mail;
        // A component that couldn't be created counts as a failed parse. `out` is only replaced
        // after success, so callers keep their old value.
        if (!m_parser || !m_parser->Parse(bytes.data(), static_cast<int>(bytes.size()), mail.Receive()))
            return false;
        out.reset(new IEMailContent(mail.Get()));
        return true;
    }

private:
    const CMiniComPointerT<IEMailParser> m_parser =
        ExtcoreNS::CreateComponent<IEMailParser>("com.zorvan.email.parser");
};

} // namespace

bool CEMailEmlParser::Parse(const std::vector<unsigned char>& bytes, boost::shared_ptr<IEMailContent>& out) {
    return CEMailEmlParserWrapper::GetInstance()->Parse(bytes, out);
}

} // namespace Varnu::PluginNS
