#pragma once

#include "platform/mailwire/mime/MailReading.h"

#include <list>
#include <map>
#include <memory>
#include <mutex>

namespace Mailwire {

// Texts that were read ahead. The program asks for those of new mails one after the other, the newest first,
// and each would cost a round trip. Any thread.
class TextStock {
public:
    struct Shelf {
        std::string folder;
        uint32_t uidValidity = 0;
        auto operator<=>(const Shelf&) const = default;
    };

    // The program has got these mail records, so it may soon ask for their texts.
    void Expect(const Shelf& shelf, const json11::Json::array& mails);
    // All parts of such a mail are here already.
    void PutExpected(const Shelf& shelf, uint32_t uid, std::vector<RawPart> parts);
    // The parts, by UID, to fetch together after this mail's: about `bytes` of them. Each is named once.
    std::map<uint32_t, std::string> Choose(const Shelf& shelf, uint32_t uid, std::size_t bytes);

    void Put(const Shelf& shelf, uint32_t uid, RawPart part); // the oldest make room
    std::optional<RawPart> Take(const Shelf& shelf, uint32_t uid, const std::string& partId);

    // All parts of a mail out of which the server can't cut any. They are kept until one of another mail is
    // looked for.
    using parts_t = std::shared_ptr<const std::vector<RawPart>>;
    parts_t PutWhole(const Shelf& shelf, uint32_t uid, std::vector<RawPart> parts);
    parts_t GetWhole(const Shelf& shelf, uint32_t uid); // or null

    // Of the mail out of which a part was fetched last: a thousand files would each bring it again.
    void PutStructure(const Shelf& shelf, uint32_t uid, const json11::Json& structure);
    json11::Json GetStructure(const Shelf& shelf, uint32_t uid); // or null

    void Forget(const std::string& folder); // its name may soon be another's

private:
    struct Expected {
        std::string partId;
        std::size_t size = 0;
    };
    struct Text {
        Shelf shelf;
        uint32_t uid = 0;
        RawPart part;
    };

    std::mutex m_mutex;
    std::map<Shelf, std::map<uint32_t, Expected>> m_expected;
    std::list<Text> m_texts; // the oldest first
    parts_t m_whole;
    Shelf m_wholeShelf;
    uint32_t m_wholeUid = 0;
    json11::Json m_structure;
    Shelf m_structureShelf;
    uint32_t m_structureUid = 0;
};

} // namespace Mailwire
