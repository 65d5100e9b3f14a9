/*
 * Runs an address field: tokens for the recipients that are settled, followed by a text box for
 * what is still being typed. Text turns into tokens at a separator, on Enter, when the focus
 * leaves, or when a suggestion is chosen; recipients can also be dropped or set by the program.
 * AddItem is the one way in and turns away doubles, __RemoveIf is the one way out, and both report
 * through m_onChanged. Each change of the text renews the suggestions, and m_queryStart remembers
 * which part of it they would replace. Attach has to come before the rest, as it binds the list
 * and the text box.
 */
#include "Postwerk/email/ui/editor/address/EMailSmartAddressEditor.h"

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/email/ui/editor/address/AddressAutoComplete.h"
#include "Postwerk/email/ui/editor/address/AddressToken.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"
#include "platform/viewkit/Exchange.h"

#include <boost/algorithm/string/trim.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

using namespace ZQ::Types;
using Completion = IEMailAddressAutoCompleteFormAction;
using Recipient = CDraftAddressMetaInfo;

// A semicolon surely ends a recipient, while a comma may belong to a name. The full-width forms
// count like the plain ones.
constexpr std::wstring_view kSemicolons = L";；", kSeparators = L";；,，";

// Its function says whether it takes the text, and takes it when it is dropped.
class CEMailSmartAddressEditorDropCallback
    : public CFunctionObjectT<CEMailSmartAddressEditorDropCallback, ZQ::UI::IDragDropCallback,
                              boost::function<void(const std::string& text, bool dropped, bool& taken)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    bool OnDrop(ZQ::UI::IDragDropParam* param) override { return __Ask(*param, true); }
    bool OnDragOver(ZQ::UI::IDragDropParam* param) override { return __Ask(*param, false); }

private:
    // Hovering and dropping ask the same function, so what is shown as welcome is also what gets
    // taken. Anything that comes with files is refused, even if it has text.
    bool __Ask(ZQ::UI::IDragDropParam& param, bool dropped) {
        bool taken = false;
        if (param.HasText() && !param.HasFiles())
            _Call(CCodecConvertHelper::UnicodeToUtf8(param.GetText()), dropped, taken);
        return taken;
    }
};

// Nothing unless all of the text can be read.
bool AddWhole(CEMailSmartAddressEditor& field, const std::wstring& text) {
    // A text without recipients also counts as taken, as long as nothing is left over. __SetText,
    // in contrast, adds what it can read and keeps the rest.
    const auto typed = RecipientText::ReadTyped(CCodecConvertHelper::UnicodeToUtf8(text));
    if (!typed.rest.empty())
        return false;
    for (const auto& [name, address] : typed.recipients)
        field.AddItem(name, address);
    return true;
}

// As in "ben@example,org", where a point was meant: "org" is nobody's name.
bool GoesOnWithAddress(const std::wstring& text, std::size_t from) {
    // `from` is the place after the separator, 12 in "ben@example,org". The text before it leaves
    // an unread rest with an "@", and no space follows, so it is one address still. With a space
    // after the comma a new recipient begins.
    return from > 0 && from < text.size() && !std::iswspace(text[from]) &&
           RecipientText::ReadTyped(CCodecConvertHelper::UnicodeToUtf8(text.substr(0, from)))
                   .rest.find('@') != std::string::npos;
}

} // namespace

CEMailSmartAddressEditor::CEMailSmartAddressEditor() = default;

CEMailSmartAddressEditor::~CEMailSmartAddressEditor() {
    // There is one pop-up for all fields, and it must not go on showing suggestions for a field
    // that is gone.
    Completion::HideFor(*this);
}

void CEMailSmartAddressEditor::Attach(ZQ::UI::IUIObject* view, UI::CXmlForm* form) {
    if (!view)
        return;
    // May be null. Then there are no suggestions, and losing the focus doesn't turn the text into
    // tokens.
    m_form = form;
    m_list.Attach(view->FindChild("editor_list"), [this] { SetFocus(); });
    m_list.GetControl()->SetDropTarget(new CEMailSmartAddressEditorDropCallback(
        m_life.Guard(boost::function<void(const std::string&, bool, bool&)>(
            [this](const std::string& text, bool dropped, bool& taken) {
                taken = __OnDrag(text, dropped);
            }))));

    m_input.Attach(view->FindChild("editor_text"));
    m_input.SetOnTextChanged([this] { __OnTextChanged(); });
    m_input.SetOnKeyDownCallback([this](int key, bool* handled) { *handled = __OnKeyDown(key); });
    m_input.SetOnCharCallback([this](wchar_t character) {
        if (kSeparators.find(character) != kSeparators.npos)
            __CommitLater();
    });
    m_input.SetOnClick([this] { __Select(-1); });
    m_input.SetOnLoseFocusCallback([this](auto*) {
        if (m_form && m_form->IsForegroundWindow()) // else the person comes back and goes on here
            UILoop::Post(m_life.Guard(boost::function<void()>([this] { __CommitWhole(); })));
        __Select(-1);
        Completion::HideFor(*this);
    });
}

void CEMailSmartAddressEditor::SetText(const recipient_list_ptr& list) {
    std::string text;
    // A label is looked up again, so the token shows its present state; one that the account
    // doesn't have is replaced by its members. A plain text passes through AddItem without effect,
    // since CreateNew makes no token of it.
    for (const auto& entry : list->GetList()) {
        if (entry->GetType() != Recipient::type_label)
            AddItem(entry);
        else if (const auto label = RecipientBook::FindLabel(GetContext(), entry->GetLabelId()))
            AddItem(label);
        else
            __AddMembers(*entry, GetContext());
        // The first text that isn't empty wins; later ones are dropped.
        if (text.empty())
            text = entry->GetText();
    }
    if (!text.empty())
        __SetText(text);
}

// Another account has other labels under the same ids.
void CEMailSmartAddressEditor::_OnContextChanged() {
    const auto isForeign = [this](const token_t& token) {
        return token.GetRecipient().GetType() == Recipient::type_label && token.GetContext() != GetContext();
    };
    // Copies, because __RemoveIf destroys the tokens. The former account is kept along with each
    // label, as its address book knows the names of the members.
    std::vector<std::pair<Recipient, boost::shared_ptr<CEMailContext>>> labels;
    for (const auto& token : m_tokens)
        if (isForeign(*token))
            labels.emplace_back(token->GetRecipient(), token->GetContext());
    __RemoveIf(isForeign);
    for (const auto& [label, former] : labels)
        __AddMembers(label, former);
    for (const auto& token : m_tokens)
        token->OnSenderChanged();
    __OnTextChanged(); // the suggestions were the former account's, too
}

void CEMailSmartAddressEditor::__AddMembers(const Recipient& label,
                                            const boost::shared_ptr<CEMailContext>& knownTo) {
    for (const std::string& address : label.GetLabelAddrList()) {
        const auto person = RecipientBook::FindPerson(knownTo, address);
        AddItem(person ? person->name : "", address);
    }
}

// Tokens from before a change of the account are not the list's to remove.
void CEMailSmartAddressEditor::SetEMailAddressList(const recipient_list_ptr& list,
                                                   const boost::shared_ptr<CEMailContext>& knownTo) {
    // Equal entries fall together and the last one stays. The new tokens are added in the order of
    // the keys, not in that of the list.
    std::map<std::tuple<int, std::string, int>, recipient_ptr> wanted;
    const auto keyOf = [](const Recipient& entry) {
        return std::tuple(entry.GetType(), entry.GetEMail(), entry.GetLabelId());
    };
    for (const auto& entry : list->GetList())
        wanted[keyOf(*entry)] = entry;
    // Tokens that are still wanted stay where they are, as AddItem passes over them below.
    __RemoveIf([&](const token_t& token) {
        return token.GetContext() == GetContext() && !wanted.contains(keyOf(token.GetRecipient()));
    });
    // The id of another account's label means nothing here, so its members go in, with the names
    // that the other account has for them.
    for (const auto& [key, entry] : wanted)
        if (entry->GetType() == Recipient::type_label && knownTo != GetContext())
            __AddMembers(*entry, knownTo);
        else
            AddItem(entry);
}

void CEMailSmartAddressEditor::AddItem(const std::string& name, const std::string& address) {
    AddItem(RecipientText::MakeAddress(address, name));
}

void CEMailSmartAddressEditor::AddItem(const recipient_ptr& recipient) {
    // Those who have sent a mail together are known as one. The server would get the first of them alone.
    const auto together = RecipientText::ReadTyped(recipient ? recipient->GetEMail() : "").recipients;
    // Each address gets a token of its own, named by the part before its sign.
    if (together.size() > 1) {
        for (const auto& [name, address] : together)
            AddItem(RecipientText::BeforeAtSign(address), address);
        return;
    }
    // Null, a recipient who is there already, and a plain text all end here without a token and
    // without a call of m_onChanged.
    if (auto token = recipient && !__Find(*recipient) ? token_t::CreateNew(*this, *recipient) : nullptr) {
        // m_tokens owns the token and the list shows its control. Both are appended to, so they
        // keep the same order.
        m_list.AddChild(m_tokens.emplace_back(std::move(token))->GetControl());
        CallCopy(m_onChanged);
    }
}

void CEMailSmartAddressEditor::RemoveItem(const Recipient& recipient) {
    // Found before anything is erased, since `recipient` often belongs to the very token that
    // goes. If there is no match, `found` is null and nothing is removed.
    __RemoveIf([found = __Find(recipient)](const token_t& token) { return &token == found; });
}

void CEMailSmartAddressEditor::SelectByClick(const Recipient& recipient) {
    SetFocus();
    const auto clicked = std::ranges::find(m_tokens, __Find(recipient), &std::unique_ptr<token_t>::get);
    // Set after __Select, which resets it. Without a match the position is the number of tokens,
    // so nothing is selected and this becomes false.
    m_isClicked = __Select(int(clicked - m_tokens.begin()));
}

void CEMailSmartAddressEditor::ClearAll() {
    ClearEditorText();
    __RemoveIf([](const token_t&) { return true; });
}

// Makes tokens of the typed recipients first, so it changes the field. GetExistAddressList leaves
// the field alone and hands over the typed text as it stands.
recipient_list_ptr CEMailSmartAddressEditor::GetAddressList() {
    __SetText(__TypedText());
    return GetExistAddressList();
}

recipient_list_ptr CEMailSmartAddressEditor::GetExistAddressList() const {
    const auto list = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const auto& token : m_tokens)
        list->Add(boost::make_shared<Recipient>(token->GetRecipient()));
    list->AddText(__TypedText());
    return list;
}

// Appends to what the caller has. Labels are left out, and the typed text goes in as a single
// entry, readable or not.
void CEMailSmartAddressEditor::GetAllAddress(std::vector<std::string>& addresses) const {
    for (const auto& token : m_tokens)
        if (token->GetRecipient().GetType() == Recipient::type_address)
            addresses.push_back(token->GetRecipient().GetEMail());
    if (const std::string text = boost::trim_copy(__TypedText()); !text.empty())
        addresses.push_back(text);
}

CEMailSmartAddressEditor::token_t* CEMailSmartAddressEditor::__Find(const Recipient& recipient) const {
    const auto found =
        std::ranges::find_if(m_tokens, [&](const auto& token) { return token->StandsFor(recipient); });
    return found == m_tokens.end() ? nullptr : found->get();
}

void CEMailSmartAddressEditor::__RemoveIf(const std::function<bool(const token_t&)>& test) {
    // The test runs once for each token, so taking the control out of the list in there is sound,
    // and it happens before the token is destroyed. m_onChanged is called even if nothing went.
    std::erase_if(m_tokens, [&](const auto& token) {
        const bool goes = test(*token);
        if (goes)
            token->RemoveFromParent();
        return goes;
    });
    CallCopy(m_onChanged);
}

// In ascending order, so front() is the leftmost and back() the rightmost.
std::vector<int> CEMailSmartAddressEditor::__Selected() const {
    std::vector<int> positions;
    for (int i = 0; i < std::ssize(m_tokens); ++i)
        if (m_tokens[i]->IsSelected())
            positions.push_back(i);
    return positions;
}

// That token alone; false when there is none.
bool CEMailSmartAddressEditor::__Select(int position) {
    // Whatever moves the selection ends the special state after a click. With three tokens,
    // position 3 or -1 deselects all and gives false, which callers use to step from the tokens
    // into the text.
    m_isClicked = false;
    for (int i = 0; i < std::ssize(m_tokens); ++i)
        m_tokens[i]->SetSelected(i == position);
    return position >= 0 && position < std::ssize(m_tokens);
}

std::string CEMailSmartAddressEditor::__TypedText() const {
    return CCodecConvertHelper::UnicodeToUtf8(m_input.GetText());
}

void CEMailSmartAddressEditor::__SetText(const std::string& text) {
    const auto typed = RecipientText::ReadTyped(text);
    // A bare address comes back as its own name and is then named by the part before the sign.
    for (const auto& [name, address] : typed.recipients)
        AddItem(name == address ? RecipientText::BeforeAtSign(name) : name, address);
    // GetAddressList passes in the field's own text, which needn't be written again when no
    // recipient was read from it.
    if (typed.rest != __TypedText())
        m_input.SetText(CCodecConvertHelper::Utf8ToUnicode(typed.rest));
}

// After the character has entered the field. Who types quickly has begun the next recipient by then.
void CEMailSmartAddressEditor::__CommitLater() {
    UILoop::Post(m_life.Guard(boost::function<void()>([this] {
        const std::wstring text = m_input.GetText();
        // In "Lee, Ben; an" the semicolon stands at 8, so `next` is 9: "Lee, Ben;" is read and
        // "an" stays in the box.
        const std::size_t next = text.find_last_of(kSeparators) + 1; // 0 without any
        if (!next)
            return;
        if (!AddWhole(*this, text.substr(0, next))) {
            // Without its separator, the text may be the name of somebody known. If that isn't
            // sure, the text stays as typed.
            const auto meant = Completion::FindOnly(GetContext(), text.substr(0, next - 1));
            if (!meant)
                return;
            AddItem(meant);
        }
        m_input.SetText(boost::trim_left_copy(text.substr(next)));
    })));
}

void CEMailSmartAddressEditor::__CommitWhole() {
    if (AddWhole(*this, m_input.GetText()))
        ClearEditorText();
}

void CEMailSmartAddressEditor::__OnTextChanged() {
    const std::wstring text = m_input.GetText();
    // In "ann; Lee, Ben" these are 4 and 9, so "Lee, Ben" is tried first and then "Ben". Without a
    // comma after the last semicolon both are equal, and a second try would ask the same again.
    const std::size_t whole = text.find_last_of(kSemicolons) + 1, last = text.find_last_of(kSeparators) + 1;
    // A name may hold a comma, as in "Lee, Ben".
    if (!__Suggest(text, whole) && (last == whole || !__Suggest(text, last)))
        Completion::HideFor(*this);
}

// For what stands from there on. False when there is nothing to suggest.
bool CEMailSmartAddressEditor::__Suggest(const std::wstring& text, std::size_t from) {
    constexpr int kOverlap = 23; // the pop-up's "shift" makes up for it
    const std::wstring query =
        boost::trim_left_copy_if(text.substr(from), boost::is_space() || boost::is_any_of(kSeparators));
    // The focus is required because the text also changes by program, when nobody is typing here.
    if (query.empty() || GoesOnWithAddress(text, from) || !m_form || !m_input.GetControl()->HasFocus())
        return false;
    // The query was trimmed on the left alone, so it is still the end of the text. For "ann; Lee"
    // that is 8 - 3 = 5.
    m_queryStart = text.size() - query.size();
    const ZQRect window = m_form->GetWindowRect(), field = m_input.GetControl()->GetRect();
    return Completion::ShowNoActiveFor(
        GetContext(), query, *this, m_life.Guard(Completion::Chosen([this](const recipient_ptr& recipient) {
            __OnSuggestionChosen(recipient);
        })),
        window.x + field.x + m_input.GetCaretX(), window.y + field.y + field.height - kOverlap);
}

// It takes the place of the query alone.
void CEMailSmartAddressEditor::__OnSuggestionChosen(const recipient_ptr& recipient) {
    // What stands before the query becomes tokens first, so the recipients keep the order in which
    // they were typed. If it can't be read as a whole, it stays in the box.
    const std::wstring before = std::wstring(m_input.GetText()).substr(0, m_queryStart);
    m_input.SetText(AddWhole(*this, before) ? L"" : before);
    AddItem(recipient);
    // Comes last, because the new text may have called up suggestions again.
    Completion::HideFor(*this);
}

bool CEMailSmartAddressEditor::__OnKeyDown(int key) {
    // With the caret before the text, keys act on the tokens; elsewhere they belong to the text.
    const bool atStart = m_input.GetCaretPos() == 0;
    bool handled = true;
    switch (key) {
    case KeyUp:
        Completion::SelectPreItem();
        break;
    case KeyDown:
        Completion::SelectNextItem();
        break;
    case KeyReturn:
        // A selected suggestion comes first, then the card of a single selected token, and last
        // the typed text. Asking for the suggestion also hides the pop-up.
        if (const auto suggestion = Completion::ReturnCurrentItem())
            __OnSuggestionChosen(suggestion);
        else if (const auto selected = __Selected(); atStart && selected.size() == 1)
            m_tokens[selected.front()]->ShowDetails();
        else
            __CommitWhole();
        break;
    case KeyTab:
        // Tab goes on to the default handling unless m_onTab says otherwise. A selected suggestion
        // is taken before that.
        handled = false;
        if (const auto suggestion = Completion::ReturnCurrentItem())
            __OnSuggestionChosen(suggestion);
        __Select(-1);
        CallCopy(m_onTab, key, &handled);
        break;
    default:
        handled = atStart && __OnKeyAtStart(key);
        if (!atStart)
            __Select(-1);
    }
    return handled;
}

bool CEMailSmartAddressEditor::__OnKeyAtStart(int key) {
    // Positions from before any change, on which the return values below rely, too.
    const std::vector<int> selected = __Selected();
    const int count = int(m_tokens.size());
    const auto removeAt = [this](int position) { RemoveItem(m_tokens[position]->GetRecipient()); };
    switch (key) {
    case KeyLeft:
        // From the text to the last token, then on to the first, where it stops: with three tokens
        // 2, 1, 0, 0.
        __Select(selected.empty() ? count - 1 : std::max(selected.front() - 1, 0));
        return true;
    case KeyRight:
        // Beyond the last token nothing is selected and the key is left to the text.
        return !selected.empty() && __Select(selected.back() + 1);
    case KeyBackspace: // as in a text: what stands before the mark, unless a click has picked somebody
        if (m_isClicked && !selected.empty()) {
            __Select(-1);
            removeAt(selected.front());
            return true;
        }
        // With three tokens and none selected, the mark is 3 and the last token goes. With
        // position 1 selected, the one at 0 goes and the selection stays. At position 0 there is
        // nothing before the mark, and the key isn't handled.
        if (const int mark = selected.empty() ? count : selected.front(); mark > 0)
            removeAt(mark - 1);
        return selected.empty() || selected.front() > 0;
    case KeyDelete:
        if (!selected.empty()) {
            // The next token is selected before the removal shifts the positions. With 1 of three
            // selected, the one at 2 is marked and then moves to 1.
            __Select(selected.front() + 1);
            removeAt(selected.front());
        }
        return !selected.empty();
    default:
        return false;
    }
}

// Those that a drop adds. Of another account's label these are the members.
std::vector<recipient_ptr> CEMailSmartAddressEditor::__ReadDragged(const std::string& text) const {
    const token_t* const source = token_t::GetDragged();
    auto recipients = source ? std::vector{boost::make_shared<Recipient>(source->GetRecipient())}
                             : RecipientText::ReadDropped(text);
    if (!source) // a page needn't hand over what it shows
        for (const recipient_ptr& recipient : recipients)
            recipient->ShowAddress();
    if (recipients.size() == 1 && recipients.front()->GetType() == Recipient::type_label) {
        // Read before the clearing, which may destroy the object it comes from.
        const int labelId = recipients.front()->GetLabelId();
        recipients.clear();
        if (source && source->GetContext() != GetContext()) {
            for (const std::string& address : source->GetRecipient().GetLabelAddrList())
                recipients.push_back(RecipientText::MakeAddress(address, ""));
        } else if (const auto label = RecipientBook::FindLabel(GetContext(), labelId)) {
            recipients.push_back(label);
        }
    }
    // A token dragged over its own field finds itself here, so the field doesn't take it and it
    // stays where it was.
    std::erase_if(recipients, [this](const recipient_ptr& recipient) { return __Find(*recipient); });
    return recipients;
}

bool CEMailSmartAddressEditor::__OnDrag(const std::string& text, bool dropped) {
    const auto recipients = __ReadDragged(text);
    if (dropped && !recipients.empty()) {
        std::ranges::for_each(recipients, [this](const auto& recipient) { AddItem(recipient); });
        // Tells the source that its token was taken, so it leaves the other field when the drag
        // ends. For a text from elsewhere the pointer is null already.
        token_t::TakeDragged();
    }
    return !recipients.empty();
}

} // namespace Varnu::PluginNS
