/*
 * Builds the tokens of an address field and decides what each may show of its recipient. The
 * common base loads the control and wires the click, the remove button, the drag and the news of
 * changed contacts, while one kind for addresses and one for labels supply the title, the card and
 * the answer to such news. A token keeps the account it was made with, yet an address is judged by
 * the account that the field has now. The tokens of all fields share s_dragged: the start of a
 * drag sets it, a field that takes the token clears it, and at the drop the source reads from it
 * whether to leave.
 */
#include "Postwerk/email/ui/editor/address/AddressToken.h"

#include "DllUIWrapper/form/XmlUIHelper.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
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
    // All three have to be set before the drag site is handed to a control, as the handlers call
    // them without a test and an empty boost::function throws.
    boost::function<void(ZQ::UI::IWriteExchangeData*)> start;
    boost::function<void()> dropped, cancelled;

    void OnStartDrag(ZQ::UI::IUIObject*, ZQ::UI::IWriteExchangeData* data) override { start(data); }
    void OnDragSourceCancel(ZQ::UI::IUIObject*) override { cancelled(); }
    void OnDragSourceDrop(ZQ::UI::IUIObject*) override { dropped(); }
};

// Owns nothing. The destructor resets it, so that GetDragged can't hand out a token that is gone.
const CEMailAddressEditorSectionView* s_dragged = nullptr;

// Of an endless address the end stays in sight, as it says whose it is.
std::wstring WithItsEnd(std::wstring text) {
    // Counted in characters of the wide string. Of 100, the first 30 and the last 60 stay and the
    // ellipsis replaces the 10 between them, which makes 91.
    constexpr std::size_t kMost = 90;
    if (text.size() > kMost)
        text.replace(kMost / 3, text.size() - kMost, L"…");
    return text;
}

// Shows an address in one of three ways: the name alone, the name with the address, or the address
// alone. __ShowTitle finds out whether the title can serve as a name, and __Show then picks the
// way.
class EMailAddressSectionView : public CEMailAddressEditorSectionView {
public:
    EMailAddressSectionView(CEMailSmartAddressEditor& editor, const CDraftAddressMetaInfo& address)
        : CEMailAddressEditorSectionView(editor)
        , m_isUncertain(address.ShowsAddress()) {
        // The copy comes first because __IsOwnName reads it. The flag is set before GetDisplayName
        // is asked, as that answer depends on it and becomes the title.
        m_recipient = address;
        m_recipient.ShowAddress(m_isUncertain && !__IsOwnName());
        m_recipient.SetAddrInfo(address.GetEMail(), m_recipient.GetDisplayName());
        __ShowTitle();
    }

private:
    bool __IsOwnName() const { return IsOwnName(_Sender(), m_recipient.GetTitle(), m_recipient.GetEMail()); }
    // Who only calls himself so could pass for a friend once the person has written to him by that name.
    bool __IsKnownToPerson() const {
        // Either is enough: an entry in the sender's address book, or a mail written to this
        // address under this title. Without services the book alone decides.
        const std::string& address = m_recipient.GetEMail();
        const auto services = _Sender()->AppRes();
        return RecipientBook::FindPerson(_Sender(), address) ||
               (services && services->EMailAddressManager()->IsWrittenToAs(m_recipient.GetTitle(), address));
    }

    // In what was copied from a page, another address may stand where the name does.
    void __ShowTitle() {
        // A title that BeforeAtSign leaves unchanged goes on as the name, and one that equals the
        // address in any letter case is cut to the part before the sign. Any other goes on as
        // empty, for which __Show puts the address in the title.
        const std::string name = m_recipient.GetTitle(), ownName = RecipientText::BeforeAtSign(name);
        __Show(name == ownName || boost::iequals(name, m_recipient.GetEMail()) ? ownName : "");
    }

    // "From mail" makes a contact of anybody who has got an answer.
    bool __IsContactsName(const std::string& name) const {
        const std::string& address = m_recipient.GetEMail();
        const auto person = RecipientBook::FindPerson(_Sender(), address);
        const auto services = _Sender()->AppRes();
        // Without services a default record stands in. Somebody counts as only answered when there
        // is a date but `begun` is 0; that rules out the contact's name even if the book holds the
        // person.
        const auto writing =
            services ? services->EMailAddressManager()->GetWriting(address) : EMailNS::writing_t();
        const bool isOnlyAnswered = writing.date != 0 && writing.begun == 0;
        return person && LookOfName(person->name) == LookOfName(name) && !isOnlyAnswered;
    }

    // Anybody can call himself so who writes to the person, and be another one than is meant. So the name
    // alone stands only for a contact, and the address beside any other.
    void __Show(const std::string& name) {
        const std::string& address = m_recipient.GetEMail();
        // An uncertain address can still be clear if it comes with a name that is its own for the
        // sender's account. A name that is shared or an address that is unusual spoils it in
        // either case.
        const bool isClear = (!m_isUncertain || (!name.empty() && __IsOwnName())) &&
                             !RecipientBook::IsNameShared(_Sender(), name, address) &&
                             !RecipientBook::IsUnusual(_Sender(), address);
        // What nobody has seen isn't sent, unless the person has taken them into the book since.
        m_recipient.ShowAddress(!isClear && (m_isUncertain || !__IsKnownToPerson()));
        const bool isContacts = !m_isUncertain && __IsContactsName(name);
        m_showsBoth = isClear && !isContacts && !name.empty() && name != RecipientText::BeforeAtSign(address);
        constexpr std::size_t kLongestName = 60; // bytes; a stranger's could push the address out of sight
        _ShowName(m_showsBoth ? StringFormatUtils::Shorten(name, kLongestName) + " (" + address + ")"
                  : isClear && isContacts ? name
                                          : "");
    }

    void OnSenderChanged() override { __ShowTitle(); }

    void _OnShowDetails(bool otherAccount) override {
        // With both in the title, the shown text has the address in it, so the name for the card
        // comes from the recipient instead.
        const std::string name = m_showsBoth ? m_recipient.GetTitle() : _ShownName();
        RecipientBook::ShowCard(GetContext(), RecipientText::MakeAddress(m_recipient.GetEMail(), name),
                                otherAccount);
    }

    void _OnContactInfoUpdated(int personId, int) override {
        // The person is looked up in the token's own account, not in the sender's.
        const auto person = RecipientBook::FindPerson(GetContext(), m_recipient.GetEMail());
        if (!person) // whose name it shows may have another address by now
            return __ShowTitle();
        // The news goes out for any contact, so each token has to pick its own by the id.
        if (person->id != personId)
            return;
        // The address is passed as a string of its own, so it can't change while SetAddrInfo
        // writes to the recipient it came from.
        m_recipient.SetAddrInfo(std::string(m_recipient.GetEMail()), person->name);
        __Show(person->name);
    }

    const bool m_isUncertain; // whose address it is by the name
    bool m_showsBoth = false; // name and address
};

// Shows a label by its title and carries its members along.
class EMailLabelSectionView : public CEMailAddressEditorSectionView {
public:
    EMailLabelSectionView(CEMailSmartAddressEditor& editor, const CDraftAddressMetaInfo& label)
        : CEMailAddressEditorSectionView(editor) {
        SetInfo(label);
    }

private:
    void SetInfo(const CDraftAddressMetaInfo& label) {
        // The set drops repeated members and puts the rest in sorted order.
        const std::set members(label.GetLabelAddrList().begin(), label.GetLabelAddrList().end());
        m_recipient.SetLabelInfo(label.GetLabelId(), label.GetDisplayName(),
                                 {members.begin(), members.end()});
        _ShowName(m_recipient.GetTitle());
    }

    void _OnShowDetails(bool otherAccount) override {
        RecipientBook::ShowCard(GetContext(), boost::make_shared<CDraftAddressMetaInfo>(m_recipient),
                                otherAccount);
    }

    // The book is asked only if the id is this label's. When the label is no longer found, the
    // token keeps what it had.
    void _OnContactInfoUpdated(int, int labelId) override {
        if (const auto label = labelId == m_recipient.GetLabelId()
                                   ? RecipientBook::FindLabel(GetContext(), labelId)
                                   : nullptr)
            SetInfo(*label);
    }
};

} // namespace

// Null for any type but these two; CEMailSmartAddressEditor::AddItem relies on that to pass over a
// plain text.
std::unique_ptr<CEMailAddressEditorSectionView>
CEMailAddressEditorSectionView::CreateNew(CEMailSmartAddressEditor& editor,
                                          const CDraftAddressMetaInfo& recipient) {
    if (recipient.GetType() == CDraftAddressMetaInfo::type_address)
        return std::make_unique<EMailAddressSectionView>(editor, recipient);
    if (recipient.GetType() == CDraftAddressMetaInfo::type_label)
        return std::make_unique<EMailLabelSectionView>(editor, recipient);
    return nullptr;
}

CEMailAddressEditorSectionView::CEMailAddressEditorSectionView(CEMailSmartAddressEditor& editor)
    : CBaseContextObject(editor.GetContext())
    , m_editor(editor) {
    Attach(UI::CXmlUIHelper::CreateXmlViewFromFile("email/cell/email_smart_address.xml"));
    // RemoveItem destroys this token, so nothing may touch a member afterwards. That is why the
    // remove button sets the focus first.
    const boost::function<void()> leave = [this] { m_editor.RemoveItem(m_recipient); };
    m_title.Attach(FindControl("title"), [this] {
        m_editor.SelectByClick(m_recipient);
        ShowDetails();
    });
    m_remove.Attach(FindControl("btn"), [this, leave] {
        m_editor.SetFocus();
        leave();
    });

    const CMiniComPointerT drag(new CEMailBaseSectionViewDragCallback);
    // The text is for other targets. An address field takes the recipient from s_dragged and
    // ignores the text.
    drag->start = _Guard(decltype(drag->start)([this](ZQ::UI::IWriteExchangeData* data) {
        s_dragged = this;
        data->SetText(CCodecConvertHelper::Utf8ToUnicode(RecipientText::ForDrag(m_recipient)).c_str());
    }));
    // If the pointer is still this token, no field has taken it and the drop was a copy, so the
    // token stays. TakeDragged has to run before this for the token to leave.
    drag->dropped = _Guard(boost::function<void()>([this, leave] {
        if (std::exchange(s_dragged, nullptr) != this)
            leave();
    }));
    drag->cancelled = [] { s_dragged = nullptr; };
    GetControl()->SetDragSite(drag.Get());
    m_contactUpdated = G::GlobalNotificationManager()->onContactInfoUpdated.Add(
        [this](int personId, int labelId) { _OnContactInfoUpdated(personId, labelId); });
}

// A token that was dropped elsewhere goes, too.
CEMailAddressEditorSectionView::~CEMailAddressEditorSectionView() {
    if (s_dragged == this)
        s_dragged = nullptr;
}

const CEMailAddressEditorSectionView* CEMailAddressEditorSectionView::GetDragged() {
    return s_dragged;
}

void CEMailAddressEditorSectionView::TakeDragged() {
    s_dragged = nullptr;
}

bool CEMailAddressEditorSectionView::StandsFor(const CDraftAddressMetaInfo& other) const {
    return other.GetType() == m_recipient.GetType() && other.GetLabelId() == m_recipient.GetLabelId() &&
           boost::iequals(other.GetEMail(), m_recipient.GetEMail(), std::locale::classic());
}

// The account that the field has now, whereas GetContext() is the one the token was made with.
// They differ once the account of the mail has been changed.
const boost::shared_ptr<CEMailContext>& CEMailAddressEditorSectionView::_Sender() const {
    return m_editor.GetContext();
}

// A name says nothing of where the mail goes, so the tip does.
void CEMailAddressEditorSectionView::_ShowName(const std::string& name) {
    m_title.SetText(
        WithItsEnd(CCodecConvertHelper::Utf8ToUnicode(name.empty() ? m_recipient.GetEMail() : name)));
    m_title.SetToolTip(CCodecConvertHelper::Utf8ToUnicode(m_recipient.GetEMail() +
                                                          boost::join(m_recipient.GetLabelAddrList(), "\n")));
}

std::string CEMailAddressEditorSectionView::_ShownName() const {
    return CCodecConvertHelper::UnicodeToUtf8(m_title.GetText());
}

void CEMailAddressEditorSectionView::ShowDetails() {
    _OnShowDetails(GetContext() != m_editor.GetContext());
}

} // namespace Varnu::PluginNS
