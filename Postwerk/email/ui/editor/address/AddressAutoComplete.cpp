/*
 * Finds recipients that match what is typed and shows them in one popup shared by the address
 * editors. Suggest joins the address book's sections with addresses seen in mail, orders them by
 * CSuggestionRanking and then may move a better row to the very front, because Return takes that
 * one. ShowNoActiveFor puts the result into the popup and notes which editor asked; the selection
 * and hiding methods then work on that popup while it is open. FindOnly uses the same suggestions
 * without a window to decide whether a name means exactly one recipient.
 */
#include "Postwerk/email/ui/editor/address/AddressAutoComplete.h"

#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/form/PopupBaseForm.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/ui/editor/address/AutoCompleteListView.h"
#include "Postwerk/email/ui/editor/address/EMailSmartAddressEditor.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"
#include "Postwerk/email/ui/editor/address/SuggestionRanking.h"
#include "Postwerk/helper/AddressText.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

#include <ranges>

namespace Varnu::PluginNS {
namespace {

using Action = IEMailAddressAutoCompleteFormAction;
using sections_t = std::vector<suggestion_section_t>;

// Counts for each section by itself, not for the popup as a whole.
constexpr std::size_t kMostOfOneSource = 15;
// Of 60 candidates 45 may turn out to be spammers before fewer than 15 are left to show.
constexpr std::size_t kMostWithSpammers = 60; // who are taken out then

// The popup itself. BuildUI has to run before the list is filled, and the list has to be filled
// before ShowAt, which takes the height from it.
class CEMailAddressAutoCompleteForm : public UI::CPopupBaseFormT<CEMailAddressAutoCompleteForm> {
public:
    CEMailAddressAutoCompleteForm() : CPopupBaseFormT("email/address_ac_form.xml") {}

    void BuildUI() override {
        CPopupBaseFormT::BuildUI();
        list.Attach(FindControl("address_list"));
        // `chosen` is read when a row is picked, so a later query can exchange it without
        // attaching the list again.
        list.SetOnChosen([this](const recipient_ptr& recipient) { CallCopy(chosen, recipient); });
    }
    // The object may outlive its window, and this is how OpenForm tells that it has closed.
    void OnClosed() override { editor = nullptr; }

    // A list 200 high gives a window of 210; one of 400 is held at 320. The position is corrected
    // after the size is set, since it depends on both whether the window fits the screen.
    void ShowAt(int x, int y) {
        constexpr int kFrame = 10, kHighest = 320;
        Resize(GetWindowRect().width, std::min(list.GetHeight() + kFrame, kHighest));
        MoveTo(x, y);
        UI::CFormScreenUtils::LimitInWorkSpace(this);
        ShowNoActive();
    }

    CEMailAddressACAddressListView list;
    // Not owned, and here only compared, never dereferenced.
    const CEMailSmartAddressEditor* editor = nullptr; // whose suggestions it shows; null once it has closed
    Action::Chosen chosen;
};

// Doesn't keep the form alive; it just finds it again for the next query.
boost::weak_ptr<CEMailAddressAutoCompleteForm> s_pForm;

// Null also for a form that still exists but has closed, so that such a one isn't filled or
// steered any more.
boost::shared_ptr<CEMailAddressAutoCompleteForm> OpenForm() {
    const auto form = s_pForm.lock();
    return form && form->editor ? form : nullptr;
}

// Offers addresses known from mail that aren't entered and aren't among the contacts shown. It
// keeps a short sorted list while it goes through the matches, rather than sorting them all.
suggestion_section_t SuggestSeen(const boost::shared_ptr<CEMailContext>& context,
                                 const CSuggestionRanking& ranking, const std::string& text,
                                 const std::vector<std::string>& entered, const sections_t& contacts) {
    IEMailAddressManager& index = *context->AppRes()->EMailAddressManager();
    // Only buddies' addresses are added to the entered ones, so an address from another kind of
    // section may appear here again. They are lowered because the lookup below compares exactly.
    std::unordered_set<std::string> offered(entered.begin(), entered.end());
    for (const auto& section : contacts)
        for (const auto& item : section.items)
            if (section.type == suggestion_section_t::buddies)
                offered.insert(AsciiText::Lower(item->GetEMail()));
    using candidate_t = std::pair<CSuggestionRanking::rank_t, boost::shared_ptr<CEMailAddress>>;
    // Equal ranks are settled by address, so the same text gives the same order each time.
    const auto isBetter = [](const candidate_t& first, const candidate_t& second) {
        return first.first != second.first ? first.first > second.first
                                           : first.second->GetEMail() < second.second->GetEMail();
    };
    std::vector<candidate_t> best; // in their order; thousands may match at each letter
    for (auto& known : index.GetAddrListByPrefix(text, 0)) {
        if (known->GetEMail().find(", ") != std::string::npos) // a stranger may name a friend beside himself
            continue;
        // The rank is read before the pointer is emptied: std::move by itself moves nothing, and
        // the pair takes it over once both arguments are ready.
        candidate_t candidate(ranking.Of(*known), std::move(known));
        const bool isFull = best.size() == kMostWithSpammers;
        // With 60 held, a candidate that doesn't beat the last one is turned away before the set
        // is searched.
        if ((isFull && !isBetter(candidate, best.back())) || offered.contains(candidate.second->GetEMail()))
            continue;
        if (isFull)
            best.pop_back();
        // The last one has made room by now, so the list stays sorted and never grows beyond 60.
        best.insert(std::ranges::upper_bound(best, candidate, isBetter), std::move(candidate));
    }
    // The index is asked once for all the candidates instead of once for each.
    id_set_t ids;
    for (const auto& [rank, known] : best)
        ids.insert(known->GetRecordId());
    const id_set_t spammers = index.FindSpammers(ids);
    std::erase_if(best, [&](const auto& one) { return spammers.contains(one.second->GetRecordId()); });
    suggestion_section_t section{LangUtils::GetMText("normal contacts"), suggestion_section_t::other, {}};
    // The 15 are taken after the spammers have gone, so that those don't use up rows.
    for (const auto& [rank, known] : best | std::views::take(kMostOfOneSource)) {
        section.items.push_back(RecipientText::MakeAddress(known->GetEMail(), known->GetName()));
        // The name may stand without its address if the index has a typed count for it or the
        // address book has the person. The address book is asked only when the count is 0.
        if (index.GetWriting(known->GetEMail()).typed == 0 &&
            !RecipientBook::FindPerson(context, known->GetEMail()))
            section.items.back()->ShowAddress(); // anybody can write to the person under that name
    }
    return section;
}

// The best addresses, and the default one of whoever comes first, or all labels, in their order.
void KeepBest(const boost::shared_ptr<CEMailContext>& context, const CSuggestionRanking& ranking,
              std::vector<recipient_ptr>& items) {
    using ranked_t = std::pair<CSuggestionRanking::rank_t, recipient_ptr>;
    // Ranks are worked out once per item, not at each comparison. The stable sort leaves items of
    // equal rank in the address book's order.
    std::vector<ranked_t> ranked;
    for (const recipient_ptr& item : items)
        ranked.emplace_back(ranking.Of(*item), item);
    std::ranges::stable_sort(ranked, std::greater(), &ranked_t::first);
    items.clear();
    std::string usual;
    for (const auto& [rank, item] : ranked) {
        // True in the first round only, as the first item is kept in any case. So the default
        // address is looked up once, for the best match.
        if (items.empty())
            usual = RecipientBook::FindDefaultAddress(context, item->GetEMail());
        // Of 20 addresses the first 15 stay, and a default one in place 18 makes it 16. Labels are
        // kept beyond the limit too, but count towards it.
        if (items.size() < kMostOfOneSource || item->GetType() == CDraftAddressMetaInfo::type_label ||
            item->GetEMail() == usual)
            items.push_back(item);
    }
}

// To whom the person hasn't written, or not since another default address was chosen, gets the next mail as
// the address book sends it.
void PreferDefault(const boost::shared_ptr<CEMailContext>& context, const CSuggestionRanking& ranking,
                   std::vector<recipient_ptr>& items) {
    // The list must not be empty; Suggest removes empty sections before it calls this.
    const std::string first = items.front()->GetEMail();
    const auto writing = context->AppRes()->EMailAddressManager()->GetWriting(first);
    const bool isFormer = RecipientBook::IsFormerDefault(context, first, writing);
    // The second part of the rank tells whether the person has written to the address. If so, the
    // order stands, unless the address is a former default.
    if (std::get<1>(ranking.Of(*items.front())) != 0 && !isFormer)
        return;
    std::string address = RecipientBook::FindDefaultAddress(context, first);
    // The address book may still name the former address as the default; then its successor is
    // asked for.
    if (isFormer && address == first)
        address = RecipientBook::FindSuccessor(context, first);
    // Of a, b, c with c as the usual one the result is c, a, b. If the address isn't among the
    // items, nothing moves.
    if (const auto usual = std::ranges::find(items, address, &CDraftAddressMetaInfo::GetEMail);
        usual != items.end())
        std::rotate(items.begin(), usual, usual + 1);
}

// Whether one letter of the host is another one, missing or too many, or two are swapped or look like one.
bool IsSlipOf(const std::string& address, const std::string& right) {
    // Cuts off what both addresses have in common at the beginning and at the end, and judges by
    // what is left in between.
    std::string typed = AsciiText::Lower(address), meant = AsciiText::Lower(right);
    const auto [end, meantEnd] = std::ranges::mismatch(typed, meant);
    // The first difference must come after the '@'. Two different names at one host are two
    // people, not a slip.
    if (std::find(typed.begin(), end, '@') == end)
        return false;
    typed.erase(typed.begin(), end);
    meant.erase(meant.begin(), meantEnd);
    while (!typed.empty() && !meant.empty() && typed.back() == meant.back()) {
        typed.pop_back();
        meant.pop_back();
    }
    const bool isSwapped = typed.size() == 2 && typed == std::string(meant.rbegin(), meant.rend());
    return isSwapped || std::max(typed.size(), meant.size()) == 1 || LookOfName(typed) == LookOfName(meant);
}

// A mistyped address got the last mail, or a thief's, who was answered for somebody else. It would get the
// next one, too, as half a name and Return mean it.
void PreferToSlip(const boost::shared_ptr<CEMailContext>& context, IEMailAddressManager& index,
                  sections_t& sections) {
    // Known means that mail with the address exists in the index or that it belongs to a contact.
    const auto isKnown = [&](const std::string& address) {
        const auto seen = index.GetEMailAddress(address);
        return (seen && seen->GetLatestEMailId() > 0) || RecipientBook::FindPerson(context, address);
    };
    const std::string first = sections.front().items.front()->GetEMail();
    const bool isAnswered = isKnown(first);
    // A label has no address to compare, and a friend who is known needs no correction.
    if (first.empty() || (isAnswered && IsFriend(context, first)))
        return;
    for (auto section = sections.begin(); section != sections.end(); ++section) {
        // The first address would count as a slip of itself, but it isn't found here: if unknown
        // it fails isKnown, and if known it isn't a friend, which is then required.
        const auto right = std::ranges::find_if(section->items, [&](const recipient_ptr& item) {
            const std::string& address = item->GetEMail();
            return IsSlipOf(first, address) && index.IsWrittenTo(address) && isKnown(address) &&
                   (!isAnswered || IsFriend(context, address));
        });
        if (right == section->items.end())
            continue;
        // The row moves first, since after the second rotation `section` points to another
        // section. Both rotations leave the rest in order.
        std::rotate(section->items.begin(), right, right + 1);
        std::rotate(sections.begin(), section, section + 1);
        return;
    }
}

// The steps build on one another: contacts are cut down first, so that SuggestSeen skips just
// those buddies that are still offered, and the corrections come last because they change what the
// ranking put in front.
sections_t Suggest(const boost::shared_ptr<CEMailContext>& context, IEMailAddressManager& index,
                   const std::string& text, const CEMailSmartAddressEditor& editor) {
    const CSuggestionRanking ranking(index, text);
    sections_t sections = RecipientBook::Suggest(context, text, editor.GetExistAddressList());
    for (auto& section : sections)
        if (section.type != suggestion_section_t::keeps_its_order)
            KeepBest(context, ranking, section.items);
    std::vector<std::string> entered;
    editor.GetAllAddress(entered);
    sections.push_back(SuggestSeen(context, ranking, text, entered, sections));
    // Has to come before the sort and the corrections, which read the first item of each section.
    std::erase_if(sections, [](const auto& section) { return section.items.empty(); });
    // Return takes the first row.
    std::ranges::stable_sort(sections, std::greater(), [&](const suggestion_section_t& section) {
        // Sections are compared by their first row and by two parts of its rank only. On a tie
        // they keep their order, with the address book's before the addresses from mail.
        const auto [begins, written, isKnown, latest] = ranking.Of(*section.items.front());
        return std::pair(begins, written);
    });
    if (!sections.empty()) {
        // May bring another section to the front, so PreferDefault has to look at the front
        // afterwards.
        PreferToSlip(context, index, sections);
        PreferDefault(context, ranking, sections.front().items);
    }
    return sections;
}

// Two addresses of one contact mean the same person.
bool AreOne(const boost::shared_ptr<CEMailContext>& context, const CDraftAddressMetaInfo& first,
            const CDraftAddressMetaInfo& second) {
    // Labels are told apart by their id, so the address alone doesn't decide.
    if (first.GetEMail() == second.GetEMail() && first.GetLabelId() == second.GetLabelId())
        return true;
    const auto owner = RecipientBook::FindPerson(context, first.GetEMail()),
               other = RecipientBook::FindPerson(context, second.GetEMail());
    return owner && other && owner->id == other->id;
}

// Return after a whole address must not pick another one that happens to contain it. No domain ends in a
// single letter, so there the person is still typing.
bool IsWholeAddress(const std::string& text) {
    return IsAddress(text) && text.rfind('.') + 2 < text.size();
}

} // namespace

// False means that there was nothing to show, also without a context or its services. A popup that
// is open already isn't closed then.
bool Action::ShowNoActiveFor(const boost::shared_ptr<CEMailContext>& context, const std::wstring& query,
                             const CEMailSmartAddressEditor& editor, const Chosen& chosen, int x, int y) {
    const auto services = context ? context->AppRes() : nullptr;
    const auto index = services ? services->EMailAddressManager() : nullptr;
    const std::string text = CCodecConvertHelper::UnicodeToUtf8(query);
    const sections_t sections = index ? Suggest(context, *index, text, editor) : sections_t();
    if (sections.empty())
        return false;
    // While the popup is open the next letter fills the same form again; a closed one is replaced
    // by a new form.
    auto form = OpenForm();
    if (!form) {
        // The local pointer holds the new form while it is set up, as s_pForm alone would let it
        // go at once.
        s_pForm = form = boost::make_shared<CEMailAddressAutoCompleteForm>();
        form->BuildUI();
    }
    form->editor = &editor;
    form->chosen = chosen;
    form->list.SetContext(context);
    form->list.SetResultList(sections);
    form->ShowAt(x, y);
    // For half a name the first row is selected, ready for Return. After a whole address it isn't,
    // so that Return can keep what was typed.
    if (!IsWholeAddress(text))
        form->list.SelectFirst();
    return true;
}

// Answers null unless the name leads to a single recipient who is really called so; a mere
// beginning of a name isn't enough.
recipient_ptr Action::FindOnly(const boost::shared_ptr<CEMailContext>& context, const std::wstring& name) {
    const auto services = context ? context->AppRes() : nullptr;
    const std::string text = SmallName(boost::trim_copy(CCodecConvertHelper::UnicodeToUtf8(name)));
    if (!services || text.empty())
        return nullptr;
    const auto index = services->EMailAddressManager();
    const CSuggestionRanking ranking(*index, text);
    const CEMailSmartAddressEditor nobodyEntered; // who is meant may be in the field already
    recipient_ptr only;
    for (const auto& section : Suggest(context, *index, text, nobodyEntered))
        for (const recipient_ptr& item : section.items) {
            // Matches that merely contain the text somewhere don't count, and don't make the name
            // ambiguous either.
            if (!std::get<0>(ranking.Of(*item)))
                continue;
            // Two addresses of one contact are still one answer, and the first of them stays. A
            // second person makes the name ambiguous.
            if (only && !AreOne(context, *only, *item))
                return nullptr;
            only = only ? only : item; // as Return takes the first
        }
    // The added blanks make the match end at a whole word: "lee" fits "lee" and "lee ben", but not
    // "leeds".
    const auto isCalledSo = [&](const std::string& whole) { // "Lee" may be the beginning of "Lee, Ben"
        return (NameAsTyped(whole, text) + " ").starts_with(text + " ");
    };
    return only && (isCalledSo(only->GetTitle()) || isCalledSo(only->GetDisplayName())) ? only : nullptr;
}

void Action::HideThis() {
    if (const auto form = OpenForm())
        form->Close();
}

// Leaves the popup alone if another editor has taken it over in the meantime, so a late call from
// the former one can't close it.
void Action::HideFor(const CEMailSmartAddressEditor& editor) {
    if (const auto form = OpenForm(); form && form->editor == &editor)
        form->Close();
}

// Without an open popup this does nothing, and the same holds for the step back.
void Action::SelectNextItem() {
    if (const auto form = OpenForm())
        form->list.SelectNext();
}

void Action::SelectPreItem() {
    if (const auto form = OpenForm())
        form->list.SelectPrevious();
}

// The selection is read before the popup closes, and the shared pointer keeps the recipient beyond
// that. The popup closes even when no row was selected; the answer is then null.
recipient_ptr Action::ReturnCurrentItem() {
    const auto form = OpenForm();
    const recipient_ptr selected = form ? form->list.GetCurrentItem() : nullptr;
    HideThis();
    return selected;
}

} // namespace Varnu::PluginNS
