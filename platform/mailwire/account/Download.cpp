/*
 * Fetches one part of a mail, decodes it and answers a request with it. A part that is not in
 * stock is sought in the stocked whole mail, then asked for by itself, and at last cut out of the
 * whole mail, which is downloaded for it. After a text that had to be fetched, the same session is
 * used once more to fill the stock. Failures leave as a thrown Failure, save those of that last
 * step, as the answer is out by then.
 */
#include "platform/mailwire/account/Download.h"

#include <algorithm>

namespace Mailwire {

namespace {

[[noreturn]] void ThrowGone() {
    throw Failure(Refused(Refusal::No, "The mail or its part is not on the server"));
}

// Servers answer for a part that is gone, or never was, with nothing or with an empty text, and call it a
// success: the structure decides.
std::optional<RawPart> TakePart(FetchedMail& mail, const json11::Json& structure, const std::string& partId) {
    const json11::Json header = FindPartHeader(structure, partId);
    std::string bytes = std::move(mail.section).value_or("");
    // An empty text is believed if the header gives a length of 0; with a length of 120 it means
    // that the part is not there.
    if (header.is_null() || (bytes.empty() && header["length"].int_value() != 0))
        return std::nullopt;
    return RawPart{header, std::move(bytes)};
}

std::optional<RawPart> FindPart(const std::vector<RawPart>& parts, const std::string& partId) {
    const auto part = std::ranges::find_if(
        parts, [&](const RawPart& part) { return part.header["partid"].string_value() == partId; });
    return part == parts.end() ? std::nullopt : std::optional(*part);
}

// What the server can't cut out of a mail is cut out here.
RawPart FetchPart(Session& session, const DownloadRequest& request, TextStock& stock,
                  const TextStock::Shelf& shelf) {
    std::optional<RawPart> part;
    if (const auto parts = stock.GetWhole(shelf, request.uid))
        part = FindPart(*parts, request.partId);
    if (part)
        return *std::move(part);
    // Most attachments are base64 in lines; the last report makes up for the rest.
    const auto progress = [&](std::size_t received) { request.progress->Reach(received / 11 * 8); };
    // A stocked structure saves traffic: FetchParts is told to bring one along just when this is
    // null.
    json11::Json structure = stock.GetStructure(shelf, request.uid);
    Fetched fetched = request.folder.Read(session, request.uid, [&](const std::string& rawName) {
        return FetchParts(session, rawName, {{request.uid, request.partId}}, progress, structure.is_null());
    });
    // A busy server is no reason to load the whole mail, so this goes up to the caller. Other
    // refusals fall through to the download below.
    if (fetched.refusal && fetched.refusal->isTemporaryRefusal)
        throw Failure(*fetched.refusal);
    if (const auto mail = fetched.mails.find(request.uid); !fetched.refusal && mail != fetched.mails.end()) {
        if (structure.is_null())
            stock.PutStructure(shelf, request.uid, structure = ReadStructure(mail->second.structure));
        part = TakePart(mail->second, structure, request.partId);
    }
    // Reached after a lasting refusal, a reply without the mail, or a part that TakePart rejects.
    // The whole mail is stocked, so a request for another of its parts can be met above without
    // the server.
    if (!part) {
        part = FindPart(*stock.PutWhole(shelf, request.uid,
                                        ReadParts(DownloadMessage(session, request.folder, request.uid))),
                        request.partId);
    }
    // DownloadMessage throws if the mail itself is gone, so what is missing now is the part.
    if (!part)
        ThrowGone();
    return *std::move(part);
}

void ReadAhead(Session& session, const DownloadRequest& request, TextStock& stock,
               const TextStock::Shelf& shelf) {
    const auto partIds = stock.Choose(shelf, request.uid, session.GetHelping());
    if (partIds.empty())
        return;
    // Read takes one UID, so the last key stands for all that were chosen.
    Fetched fetched = request.folder.Read(session, partIds.rbegin()->first, [&](const std::string& rawName) {
        return FetchParts(session, rawName, partIds);
    });
    if (fetched.refusal) // any of them may be incomplete
        return;
    for (auto& [uid, mail] : fetched.mails) {
        if (auto part = TakePart(mail, ReadStructure(mail.structure), partIds.at(uid)))
            stock.Put(shelf, uid, *std::move(part));
    }
}

} // namespace

void DownloadPart(Session& session, const DownloadRequest& request, TextStock& stock, Reply& reply) {
    const TextStock::Shelf shelf{request.folder.GetName(), request.folder.GetUidValidity()};
    std::optional<RawPart> part = stock.Take(shelf, request.uid, request.partId);
    // Must be noted before FetchPart fills `part`, as it decides below whether to read ahead.
    const bool wasInStock = part.has_value();
    if (!part)
        part = FetchPart(session, request, stock, shelf);
    const std::string bytes = part->Decode(request.isAttachment, request.charset);
    // Frees the encoded copy, so that a large attachment is not held twice while the answer goes
    // out.
    part.reset();
    request.progress->Finish(bytes.size());
    reply.Answer(Succeeded(), bytes);
    if (wasInStock || request.isAttachment)
        return;
    try {
        ReadAhead(session, request, stock, shelf);
    } catch (const Failure&) { // the request is answered, and nobody waits for these
    }
}

std::string DownloadMessage(Session& session, const KnownFolder& folder, uint32_t uid) {
    session.ForgetFolder(); // so that only a mail that is gone is missing
    Fetched fetched = folder.Read(
        session, uid, [&](const std::string& rawName) { return FetchWhole(session, rawName, {uid}); });
    if (fetched.refusal)
        throw Failure(*fetched.refusal);
    // The subscript makes an empty entry for a mail that the reply lacks, so a missing mail and a
    // missing text end alike, without a value.
    std::optional<std::string>& message = fetched.mails[uid].section;
    if (!message)
        ThrowGone();
    return *std::move(message);
}

// Gives a lasting refusal, whose code is 0, the code of a failed download. Temporary refusals keep
// their form, by which they can be told apart and repeated.
Result DownloadFailure(Result result) {
    if (result.code != 0 || result.isTemporaryRefusal) // the part is there all the same
        return result;
    json11::Json::object detail = result.detail.object_items();
    // A missing key reads as null in json11, so a result without a status gets a null message.
    detail["msg"] = result.detail["info"]["status"];
    return {static_cast<int>(Fault::Download), result.response, detail};
}

} // namespace Mailwire
