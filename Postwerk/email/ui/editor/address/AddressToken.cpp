#include "Postwerk/email/ui/editor/address/AddressToken.h"

#include "DllUIWrapper/form/XmlUIHelper.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/email/ui/editor/address/EMailSmartAddressEditor.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Exchange.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

class CEMailBaseSectionViewDragCallback
    : public CBaseMiniComImplT<CEMailBaseSectionViewDragCallback, ZQ::UI::IDragSiteCallback> {
public:
    boost::function<void(ZQ::UI::IWriteExchangeData*)> start;
    boost::function<void()> dropped;

    void OnStartDrag(ZQ::UI::IUIObject*, ZQ::UI::IWriteExchangeData* data) override { start(data); }
    void OnDragSourceCancel(ZQ::UI::IUIObject*) override {}
    void OnDragSourceDrop(ZQ::UI::IUIObject*) override { dropped(); }
};

} // namespace

CEMailAddressEditorSectionView::CEMailAddressEditorSectionView(CEMailSmartAddressEditor& editor,
                                                               const CDraftAddressMetaInfo& recipient)
    : CBaseContextObject(editor.GetContext())
    , m_editor(editor)
    , m_recipient(recipient) {
    Attach(UI::CXmlUIHelper::CreateXmlViewFromFile("email/cell/email_smart_address.xml"));
    const boost::function<void()> leave = [this] { m_editor.RemoveItem(m_recipient); };
    m_title.Attach(FindControl("title"));
    m_title.SetOnClick([this] { ShowDetails(); });
    m_remove.Attach(FindControl("btn"));
    m_remove.SetOnClick([this, leave] {
        m_editor.SetFocus();
        leave();
    });
    const bool isLabel = recipient.GetType() == CDraftAddressMetaInfo::type_label;
    __ShowName(isLabel ? recipient.GetTitle() : RecipientText::BeforeAtSign(recipient.GetTitle()));

    const CMiniComPointerT drag(new CEMailBaseSectionViewDragCallback);
    drag->start = _Guard(decltype(drag->start)([this](ZQ::UI::IWriteExchangeData* data) {
        data->SetText(CCodecConvertHelper::Utf8ToUnicode(RecipientText::ForDrag(m_recipient)).c_str());
    }));
    drag->dropped = _Guard(leave);
    GetControl()->SetDragSite(drag.Get());
    m_contactUpdated = G::GlobalNotificationManager()->onContactInfoUpdated.Add(
        [this](int personId, int labelId) { __OnContactInfoUpdated(personId, labelId); });
}

bool CEMailAddressEditorSectionView::StandsFor(const CDraftAddressMetaInfo& other) const {
    return other.GetType() == m_recipient.GetType() && other.GetLabelId() == m_recipient.GetLabelId() &&
           boost::iequals(other.GetEMail(), m_recipient.GetEMail(), std::locale::classic());
}

// A name says nothing of where the mail goes, so the tip does.
void CEMailAddressEditorSectionView::__ShowName(const std::string& name) {
    m_title.SetText(CCodecConvertHelper::Utf8ToUnicode(name.empty() ? m_recipient.GetEMail() : name));
    m_title.SetToolTip(CCodecConvertHelper::Utf8ToUnicode(m_recipient.GetEMail() +
                                                          boost::join(m_recipient.GetLabelAddrList(), "\n")));
}

void CEMailAddressEditorSectionView::ShowDetails() {
    const auto book = editor_neighbours_t::Table().book;
    if (!book)
        return;
    const auto shown = boost::make_shared<CDraftAddressMetaInfo>(m_recipient);
    if (shown->GetType() == CDraftAddressMetaInfo::type_address)
        shown->SetAddrInfo(m_recipient.GetEMail(), CCodecConvertHelper::UnicodeToUtf8(m_title.GetText()));
    book->ShowCard(GetContext(), shown, GetContext() != m_editor.GetContext());
}

void CEMailAddressEditorSectionView::__OnContactInfoUpdated(int personId, int labelId) {
    const auto book = editor_neighbours_t::Table().book;
    if (!book)
        return;
    if (m_recipient.GetType() == CDraftAddressMetaInfo::type_address) {
        const auto person = book->FindPerson(GetContext(), m_recipient.GetEMail());
        if (!person || person->id != personId)
            return;
        m_recipient.SetAddrInfo(std::string(m_recipient.GetEMail()), person->name);
    } else {
        const auto label =
            labelId == m_recipient.GetLabelId() ? book->FindLabel(GetContext(), labelId) : nullptr;
        if (!label)
            return;
        m_recipient = *label;
    }
    __ShowName(m_recipient.GetTitle());
}

} // namespace Varnu::PluginNS
