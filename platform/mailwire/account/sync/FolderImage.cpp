/*
 * Keeps a folder's mails as a vector of UID and flags, and compares it with a newer list or with
 * single changes. Put, Remove and Doubt alter the image; both forms of Compare only report, so the
 * caller has to enter the news itself. The vector stays ascending by UID without duplicates, on
 * which the merging and the binary searches rely.
 */
#include "platform/mailwire/account/sync/FolderImage.h"

#include <algorithm>
#include <iterator>

namespace Mailwire {

void FolderImage::Put(const Flags& flags) {
    std::vector<Mail> added, merged;
    for (const auto& [uid, word] : flags)
        added.push_back({uid, word});
    merged.reserve(m_mails.size() + added.size());
    // For a UID in both ranges set_union takes the first range's element, so new flags win: 5 with
    // flags 1 put over 5 with 0 leaves 1.
    std::ranges::set_union(added, m_mails, std::back_inserter(merged), {}, &Mail::uid, &Mail::uid);
    m_mails = std::move(merged);
}

void FolderImage::Remove(const Uids& uids) {
    // The UIDs must be ascending for the binary search.
    std::erase_if(m_mails, [&](const Mail& mail) { return std::ranges::binary_search(uids, mail.uid); });
}

void FolderImage::Doubt(const Uids& uids) {
    for (const uint32_t uid : uids) {
        if (const auto mail = std::ranges::lower_bound(m_mails, uid, {}, &Mail::uid);
            mail != m_mails.end() && mail->uid == uid)
            mail->flags = kUnknown;
    }
}

Uids FolderImage::GetUids() const {
    Uids uids;
    std::ranges::transform(m_mails, std::back_inserter(uids), &Mail::uid);
    return uids;
}

Uids FolderImage::GetUnknown() const {
    Uids uids;
    for (const Mail& mail : m_mails) {
        if (mail.flags == kUnknown)
            uids.push_back(mail.uid);
    }
    return uids;
}

std::size_t FolderImage::CountUnseen() const {
    // kUnknown is -1, with all bits set, so a doubted mail doesn't count as unseen.
    return std::ranges::count_if(m_mails, [](const Mail& mail) { return (mail.flags & 1) == 0; });
}

FolderImage::News FolderImage::Compare(const FolderList& list) const {
    News news;
    const Uids known = GetUids();
    std::ranges::set_difference(known, list.uids, std::back_inserter(news.gone));
    std::ranges::set_difference(list.uids, known, std::back_inserter(news.fresh));
    for (const Mail& mail : m_mails) {
        const int flags = list.GetFlags(mail.uid);
        // A mail that is gone is reported as such, not as changed. One with kUnknown differs from
        // any real flags and so is told again.
        if (flags != mail.flags && !std::ranges::binary_search(news.gone, mail.uid))
            news.flags.emplace_hint(news.flags.end(), mail.uid, flags);
    }
    return news;
}

FolderImage::News FolderImage::Compare(const Flags& changes) const {
    News news;
    for (const auto& [uid, flags] : changes) {
        const Mail* const mail = Find(uid);
        // A mail missing from `changes` is just unchanged, so `gone` stays empty here.
        if (!mail)
            news.fresh.push_back(uid);
        else if (mail->flags != flags)
            news.flags.emplace_hint(news.flags.end(), uid, flags);
    }
    return news;
}

const FolderImage::Mail* FolderImage::Find(uint32_t uid) const {
    const auto mail = std::ranges::lower_bound(m_mails, uid, {}, &Mail::uid);
    return mail != m_mails.end() && mail->uid == uid ? &*mail : nullptr;
}

} // namespace Mailwire
