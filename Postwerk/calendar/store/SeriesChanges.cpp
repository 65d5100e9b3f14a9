/*
 * Keeps what is known of single dates of a series, and the clock shifts of a series, and turns
 * both into text and back. For the dates there are two sources, m_told and m_answers, and Combine
 * merges them date by date into m_changes. Whatever alters a source has to bring m_changes up to
 * date as well, by Combine or by hand. The text holds the two sources alone, and the constructor
 * works out the merged map again.
 */
#include "Postwerk/calendar/store/SeriesChanges.h"

#include "DllUIWrapper/helper/cipher/Base64.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <sstream>
#include <vector>

namespace Varnu::PluginNS {

// Both are lists of numbers with blanks between them.

namespace {

// Older programs read up to the first of these words.
constexpr char kLengths[] = "lengths", kDeclined[] = "declined", kAccepted[] = "accepted", kAlone[] = "alone",
               kMails[] = "mails";
// Behind this one stand subjects, places and notes, in which any word may come.
constexpr char kTexts[] = "texts", kBetween = '\x1f';
// And then this one before each speaker, with the dates that they have told of.
constexpr char kBy[] = "by";

// The numbers behind a word.
std::istringstream Behind(const std::string& text, const std::string& word) {
    // A word that is missing gives an empty stream, so the loop that reads it ends at once.
    // Otherwise the loop ends at the next word, which doesn't read as a number.
    const std::size_t place = text.find(word);
    return std::istringstream(place == std::string::npos ? "" : text.substr(place + word.size()));
}

} // namespace

CChangedOccurrences::CChangedOccurrences(const std::string& all) {
    // The words are looked up in this front part only, as the Base64 behind it could happen to
    // contain one of them.
    const std::string text = all.substr(0, all.find(kTexts));
    std::istringstream stream(text);
    change_t change{};
    for (int original = 0; stream >> original >> change.start >> change.told;)
        m_told[original] = change;
    stream = Behind(text, kLengths);
    for (int original = 0, length = 0; stream >> original >> length;)
        m_told[original].length = length;
    stream = Behind(text, kAlone);
    for (int original = 0, time = 0; stream >> original >> time;)
        m_told[original].alone = time;
    stream = Behind(text, kMails);
    for (int original = 0, mail = 0; stream >> original >> mail;)
        m_told[original].mail = mail;
    for (const bool isDeclined : {true, false}) {
        stream = Behind(text, isDeclined ? kDeclined : kAccepted);
        for (int original = 0, time = 0; stream >> original >> time;)
            m_answers[original] = {isDeclined, time};
    }
    stream = Behind(all, kTexts);
    std::string texts;
    for (int original = 0; stream >> original >> texts;) {
        std::istringstream lines(DecodeBase64(texts));
        change_t& told = m_told[original];
        // Split at kBetween and not at line ends, so that notes of several lines stay whole.
        for (std::string* const one : {&told.subject, &told.place, &told.notes})
            std::getline(lines, *one, kBetween);
    }
    // The loop above ends with a failed read, and a failed stream yields nothing more until it is
    // cleared. The same holds after the dates of each speaker.
    stream.clear();
    for (std::string word, speaker; stream >> word >> speaker; stream.clear())
        for (int original = 0; stream >> original;)
            m_told[original].by = DecodeBase64(speaker);
    // Without an answer a date is just as it was told, so only the answered ones need combining.
    m_changes = m_told;
    for (const auto& answer : m_answers)
        Combine(answer.first);
}

// No honest series has more, and each look at the calendar reads them.
bool CChangedOccurrences::IsFull(int original) const {
    constexpr std::size_t kMost = 5000;
    // A full list refuses new dates only; what is known of the others can still change.
    return m_changes.size() >= kMost && !m_changes.contains(original);
}

bool CChangedOccurrences::Set(int original, change_t change) {
    if (IsFull(original))
        return false;
    const auto [known, isNew] = m_told.try_emplace(original, change);
    const bool isRepeated = known->second.start == change.start;
    // Older news is dropped, except that it may show that this same start was also said of the
    // date alone. With equal times the later call wins.
    if (!isNew && known->second.told > change.told) {
        const bool isNews = isRepeated && known->second.alone < change.alone;
        if (isNews)
            std::tie(known->second.alone, known->second.mail) = std::tie(change.alone, change.mail);
        return isNews;
    }
    // A newer message that repeats the start doesn't wipe out that it was once said of this date
    // alone. If alone was 20 and the new message brings 0, then 20 stays, with its mail. A
    // different start takes over the new values.
    if (isRepeated && change.alone < known->second.alone)
        std::tie(change.alone, change.mail) = std::tie(known->second.alone, known->second.mail);
    // Combine comes first in the result below, since || would skip it behind a true operand and
    // leave m_changes outdated. For a new date former equals change, which is why isNew is asked
    // too.
    const change_t former = std::exchange(known->second, change);
    // What a declined one is told changes nothing to be seen, but holds if the person comes after all.
    return Combine(original) || isNew || former.GetFacts() != change.GetFacts();
}

bool CChangedOccurrences::Answer(int original, bool isDeclined, int time) {
    const auto known = m_answers.find(original);
    // An answer of the same time replaces the one before; only an older one is refused.
    if (IsFull(original) || (known != m_answers.end() && known->second.time > time))
        return false;
    m_answers[original] = {isDeclined, time};
    Combine(original);
    return true;
}

// False when it takes place as before.
bool CChangedOccurrences::Combine(int original) {
    const auto told = m_told.find(original);
    const auto answer = m_answers.find(original);
    std::optional<change_t> change;
    if (told != m_told.end())
        change = told->second;
    // A refusal holds against what was told before it or at the same time: told at 100 and
    // declined at 100, the date is off, but told again at 120, it stands as told. A refused date
    // of which nothing was told gets an entry of its own. An acceptance adds none.
    if (answer != m_answers.end() && answer->second.isDeclined &&
        (!change || change->told <= answer->second.time))
        change = change_t{0, change ? change->told : answer->second.time};

    const auto known = m_changes.find(original);
    // Neither source says anything that matters here, so the date falls back to the rule and its
    // entry goes.
    if (!change)
        return known != m_changes.end() && m_changes.erase(original);
    if (known == m_changes.end())
        return m_changes.emplace(original, *change).second;
    const change_t former = std::exchange(known->second, *change);
    return former.GetFacts() != change->GetFacts();
}

// Counts an accepted date only if it has an entry in m_changes, thus only if the organizer has
// told of it.
bool CChangedOccurrences::IsAccepted() const {
    return std::ranges::any_of(m_answers, [&](const auto& one) {
        const auto change = m_changes.find(one.first);
        return !one.second.isDeclined && change != m_changes.end() && change->second.start != 0;
    });
}

void CChangedOccurrences::AnswerAll(bool isDeclined) {
    for (const auto& [original, change] : m_told) {
        const auto known = m_answers.find(original);
        // The later of both times lets the answer pass Answer and also hold in Combine: told at 50
        // and answered before at 80, it is given as of 80. Answer leaves m_told alone, so the loop
        // over it stays valid.
        Answer(original, isDeclined,
               known == m_answers.end() ? change.told : std::max(change.told, known->second.time));
    }
}

// Changes both maps by hand, which spares combining. The times of telling stay, so that Set can
// still bring a date back with news that is no older.
void CChangedOccurrences::CancelAll() {
    for (auto& one : m_told)
        one.second.start = 0;
    for (auto& one : m_changes)
        one.second.start = 0;
}

void CChangedOccurrences::Rename(const std::function<int(int original, int start)>& nameOf) {
    // Goes through a copy, because the loop erases from m_told and adds to it.
    for (const auto& [former, change] : std::map(m_told)) {
        const int original = nameOf(former, change.start);
        // A name that is already taken is left to its owner, so no date overwrites another.
        if (original == former || m_told.contains(original))
            continue;
        m_told.erase(former);
        m_told[original] = change;
        // The answer moves along with its date. If there is one under the new name already, insert
        // keeps that one.
        if (auto answer = m_answers.extract(former)) {
            answer.key() = original;
            m_answers.insert(std::move(answer));
        }
        m_changes.erase(former);
        Combine(original);
    }
}

// The person's answers stay, so dates that they have declined are still off afterwards.
void CChangedOccurrences::ForgetOrganizer() {
    m_told.clear();
    m_changes.clear();
    for (const auto& answer : m_answers)
        Combine(answer.first);
}

bool CChangedOccurrences::ForgetOthersThan(const std::string& speaker) {
    // Dates whose speaker is unknown go too, unless the name asked for is empty itself.
    if (std::erase_if(m_told, [&](const auto& one) { return one.second.by != speaker; }) == 0)
        return false;
    m_changes = m_told;
    for (const auto& answer : m_answers)
        Combine(answer.first);
    return true;
}

int CChangedOccurrences::CountStanding() const {
    return int(std::ranges::count_if(m_changes, [](const auto& one) { return one.second.start != 0; }));
}

// Compares only what can be seen of the told dates; times, mails, speakers and the person's
// answers don't count.
bool CChangedOccurrences::SaysTheSameAs(const CChangedOccurrences& other) const {
    return std::ranges::equal(m_told, other.m_told, [](const auto& one, const auto& another) {
        return one.first == another.first && one.second.GetFacts() == another.second.GetFacts();
    });
}

// Writes the parts so that the constructor can find them: first the triples, then each word with
// its pairs. A date 100 that was moved to 200, told at 50 and lasts 3600 gives "100 200 50 lengths
// 100 3600 ".
std::string CChangedOccurrences::GetText() const {
    std::ostringstream stream;
    for (const auto& [original, change] : m_told)
        stream << original << ' ' << change.start << ' ' << change.told << ' ';
    const auto list = [&](const char* word, const auto& numbers, const auto& isMeant, const auto& number) {
        if (std::ranges::any_of(numbers, isMeant))
            stream << word << ' ';
        for (const auto& one : numbers | std::views::filter(isMeant))
            stream << one.first << ' ' << number(one.second) << ' ';
    };
    const auto length = [](const change_t& change) { return change.length; };
    const auto time = [](const answer_t& answer) { return answer.time; };
    const auto hasTexts = [](const auto& one) {
        return !one.second.subject.empty() || !one.second.place.empty() || !one.second.notes.empty();
    };
    list(
        kLengths, m_told, [](const auto& one) { return one.second.length != 0; }, length);
    list(
        kAlone, m_told, [](const auto& one) { return one.second.alone != 0; },
        [](const change_t& change) { return change.alone; });
    list(
        kMails, m_told, [](const auto& one) { return one.second.mail != 0; },
        [](const change_t& change) { return change.mail; });
    list(
        kDeclined, m_answers, [](const auto& one) { return one.second.isDeclined; }, time);
    list(
        kAccepted, m_answers, [](const auto& one) { return !one.second.isDeclined; }, time);
    list(kTexts, m_told, hasTexts, [](const change_t& change) {
        // Base64 has no blanks, so the three texts are read back as one item.
        return EncodeBase64(change.subject + kBetween + change.place + kBetween + change.notes);
    });
    std::map<std::string, std::vector<int>> speakers;
    for (const auto& [original, change] : m_told)
        if (!change.by.empty())
            speakers[change.by].push_back(original);
    // The constructor looks for speakers only behind this word, so it has to stand there even when
    // no date has texts.
    if (!speakers.empty() && std::ranges::none_of(m_told, hasTexts))
        stream << kTexts << ' ';
    for (const auto& [speaker, originals] : speakers) {
        stream << kBy << ' ' << EncodeBase64(speaker) << ' ';
        for (const int original : originals)
            stream << original << ' ';
    }
    return stream.str();
}

CClockChanges::CClockChanges(const std::string& text) {
    std::istringstream stream(text);
    for (int day = 0, shift = 0; stream >> day >> shift;)
        Add(day, shift);
}

// The last entry on or before the day counts. With 0 from day 0 and -3600 from day 90, day 89
// gives 0 and day 90 gives -3600. Before the first entry it is 0.
int CClockChanges::GetShift(int day) const {
    const auto next = m_shifts.upper_bound(day);
    return next == m_shifts.begin() ? 0 : std::prev(next)->second;
}

CClockChanges CClockChanges::Since(int day) const {
    CClockChanges changes;
    changes.Add(0, 0);
    // Days and shifts become relative to the new beginning. With -3600 from day 90 and 0 from day
    // 300, a series from day 100 on gets 0 from day 0 and 3600 from day 200.
    for (const auto& [next, shift] : m_shifts)
        if (next > std::max(day, 0))
            changes.Add(next - day, shift - GetShift(day));
    return changes;
}

std::string CClockChanges::GetText() const {
    std::ostringstream stream;
    for (const auto& [day, shift] : m_shifts)
        stream << day << ' ' << shift << ' ';
    return stream.str();
}

} // namespace Varnu::PluginNS
