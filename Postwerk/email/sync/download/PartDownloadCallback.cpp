#include "Postwerk/email/sync/download/PartDownloadCallback.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/notify/TipMessagePanel.h"

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

constexpr int kWhole = 100;

} // namespace

CPartDownloadCallback::CPartDownloadCallback(const std::string& displayName)
    : m_name(CCodecConvertHelper::Utf8ToUnicode(displayName)) {}

void CPartDownloadCallback::OnProgress(int bytesSinceLastCall, int total) {
    m_received += bytesSinceLastCall;
    const auto percent = std::min<std::int64_t>(m_received * kWhole / std::max(total, 1), kWhole);
    if (m_show)
        G::TipMessagePanel()->ShowMessage(LangUtils::GetMText("Download File:") + m_name,
                                          static_cast<int>(percent));
}

void CPartDownloadCallback::OnFinish() const {
    if (m_show)
        G::TipMessagePanel()->ShowMessage(LangUtils::GetMText("Download File ok") + m_name, kWhole);
}

void CPartDownloadCallback::OnError() const {
    if (m_show)
        G::TipMessagePanel()->ShowMessage(LangUtils::GetMText("Download File Failed"));
}

} // namespace Varnu::PluginNS
