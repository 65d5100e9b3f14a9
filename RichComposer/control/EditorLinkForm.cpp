/*
 * Lets the person enter or change a link's address in a modal form and reports the outcome after
 * it has closed. Both the OK button and the Return key lead to __OnOK(), the one place that fills
 * m_chosen. Every other way of closing leaves it without a value, and OnClosed() passes it on in
 * either case.
 */
#include "RichComposer/control/EditorLinkForm.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "RichComposer/RichComposer.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/algorithm/string/trim.hpp>
#include <boost/make_shared.hpp>

#include <algorithm>

namespace Varnu::UI {
namespace {

constexpr wchar_t kProposal[] = L"http://";

// People paste a whole address behind the proposal.
std::wstring WithoutProposal(std::wstring text) {
    constexpr const wchar_t* kBeginnings[] = {L"http://", L"https://", L"mailto:"};
    // The size counts the closing zero, so 8 - 1 = 7 characters are cut off. With "mailto:x"
    // behind the proposal, "mailto:x" is left; with a bare "x" the whole text stays as it is.
    const std::wstring pasted =
        text.starts_with(kProposal) ? boost::trim_copy(text.substr(std::size(kProposal) - 1)) : L"";
    return std::ranges::any_of(kBeginnings, [&](auto start) { return boost::istarts_with(pasted, start); })
               ? pasted
               : text;
}

} // namespace

void CEditorLinkForm::Open(ZQ::UI::INativeWindow* owner, const std::wstring& link, const Callback& callback) {
    const auto form = boost::make_shared<CEditorLinkForm>(link, callback);
    form->BuildUI();
    form->GetNativeWindow()->ShowModal(owner);
}

CEditorLinkForm::CEditorLinkForm(std::wstring link, Callback callback)
    : CXmlFormT(RichComposerNS::ResNS::kXmlFile)
    , m_link(std::move(link))
    , m_callback(std::move(callback)) {}

void CEditorLinkForm::BuildUI() {
    CXmlFormT::BuildUI();
    SetNoTaskBar(true);
    m_address.Attach(FindControl("rename"));
    m_address.SetText(m_link.empty() ? kProposal : m_link);
    m_ok.Attach(FindControl("ok"), [this] { __OnOK(); });
    m_cancel.Attach(FindControl("cancel"), [this] { Close(); });
}

void CEditorLinkForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    // Return on the focused cancel button falls through to Close(), just like Escape.
    handled = info.key == ZQ::Types::KeyReturn || info.key == ZQ::Types::KeyEscape;
    if (info.key == ZQ::Types::KeyReturn && !m_cancel.GetControl()->HasFocus())
        __OnOK();
    else if (handled)
        Close();
}

void CEditorLinkForm::__OnOK() {
    const std::wstring text = WithoutProposal(boost::trim_copy(m_address.GetText()));
    // The bare proposal counts as no change, and so does an empty text if there was no link
    // before. An emptied field for an existing link is kept, as the wish to remove it.
    if (text != kProposal && !(text.empty() && m_link.empty()))
        m_chosen = text;
    Close();
}

void CEditorLinkForm::OnClosed() {
    // The callback and the choice are copied, so the posted call doesn't need the form any more.
    UILoop::Post([callback = m_callback, chosen = m_chosen] { callback(chosen); });
}

} // namespace Varnu::UI
