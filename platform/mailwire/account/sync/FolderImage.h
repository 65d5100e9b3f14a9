#pragma once

#include "platform/mailwire/imap/FolderList.h"

#include <map>

namespace Mailwire {

// What the program has been told of a folder's mails, to find out what has changed since.
class FolderImage {
public:
    using Flags = std::map<uint32_t, int>; // by UID
    static constexpr int kUnknown = -1;    // so the next comparison tells them

    struct News {
        Uids gone, fresh; // ascending
        Flags flags;      // of mails that were here before
    };

    void Put(const Flags& flags);
    void Remove(const Uids& uids);
    void Doubt(const Uids& uids); // the person has changed them

    Uids GetUids() const;
    Uids GetUnknown() const;
    std::size_t CountUnseen() const;

    News Compare(const FolderList& list) const;
    // With mails that have changed or come in, when none is gone.
    News Compare(const Flags& changes) const;

private:
    struct Mail {
        uint32_t uid;
        int flags;
    };

    const Mail* Find(uint32_t uid) const;

    std::vector<Mail> m_mails; // by UID
};

} // namespace Mailwire
