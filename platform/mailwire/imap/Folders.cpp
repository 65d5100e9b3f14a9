/*
 * Lists, creates, deletes and renames the folders of a mail server. List turns the replies to one
 * LIST command into entries, and the questions whether a folder is there or can be opened are
 * answered from it as well. Extensions are used only where the session has them, and a plain
 * refusal of one makes the code do without. Before a folder is deleted or renamed, the session
 * leaves it if it was the last one opened.
 */
#include "platform/mailwire/imap/Folders.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "platform/mailwire/imap/Session.h"
#include "platform/mailwire/mime/Decoding.h"

#include <algorithm>
#include <string_view>

namespace Mailwire {

namespace {

using Varnu::AsciiText::ContainsNoCase;

constexpr std::size_t kMostFolders = 100'000; // the windows would stand still for more

std::string ReadAttributes(const Value& list) {
    std::string text;
    for (const Value& attribute : list.GetItems())
        text += (text.empty() ? "" : " ") + attribute.GetText();
    // By the standard, a folder that doesn't exist can't be opened either, though a server needn't
    // say both. Adding the second word lets CanBeOpened look for that one alone.
    if (ContainsNoCase(text, "\\NonExistent") && !ContainsNoCase(text, "\\Noselect"))
        text += " \\Noselect";
    return ToValidUtf8(text);
}

// Some servers write names with blanks without quotes.
std::string ReadName(std::string_view rest) {
    // A quoted name or a literal is read as a value. All else counts up to the last character that
    // isn't a blank, so Sent Items stays one name. A rest of blanks gives an empty name, which
    // CanBeNamed turns down.
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    return rest.starts_with('"') || rest.starts_with('{')
               ? Value::Take(rest).GetText()
               : std::string(rest.substr(0, rest.find_last_not_of(' ') + 1));
}

// In a command.
bool CanBeNamed(const std::string& rawName) {
    // A line end would cut the command in two. The length 3 is needed because the text would
    // otherwise end before its zero byte.
    return !rawName.empty() && rawName.find_first_of(std::string("\r\n\0", 3)) == rawName.npos;
}

// The program deletes the folders that a list lacks, so no line may be passed over.
std::vector<ListedFolder> List(Session& session, const std::string& what) {
    std::vector<ListedFolder> folders;
    session.Run("LIST \"\" " + what, [&](const Response& response) {
        if (!response.kind.Is("LIST"))
            return;
        std::string_view rest = response.rest;
        const Value attributes = Value::Take(rest);
        const Value delimiter = Value::Take(rest);
        // A copy, used only to see whether any name follows; ReadName has to start from the
        // untouched rest, where it may find blanks inside the name.
        std::string_view name = rest;
        if (!attributes.IsList() || !delimiter || !Value::Take(name) || folders.size() >= kMostFolders)
            session.Break(Fault::Unreadable, "The mail server's list of folders is unreadable");
        if (std::string rawName = ReadName(rest); CanBeNamed(rawName))
            folders.push_back({std::move(rawName), ReadAttributes(attributes), delimiter.GetText()});
    });
    return folders;
}

// One such mark is enough to show that the server tells uses in a plain list, and the second
// question can be spared.
bool TellsSpecialUse(const ListedFolder& folder) {
    return ContainsNoCase(folder.attributes, "\\Sent") || ContainsNoCase(folder.attributes, "\\Trash");
}

// For what a server offers beyond the basics: where it refuses after all, we do without.
void AllowRefusal(const std::function<void()>& ask) {
    try {
        ask();
    } catch (const Failure& failure) {
        // Swallows only a lasting refusal with code 0. A temporary one doesn't show that the
        // server can't do it, so it is passed on like the other failures.
        if (failure.GetResult().code != 0 || failure.GetResult().isTemporaryRefusal)
            throw;
    }
}

// Servers refuse or hang up when the open folder vanishes.
void Leave(Session& session, const std::string& rawName) {
    if (session.WasOpenedLast(rawName))
        session.Reopen("INBOX");
}

} // namespace

std::vector<ListedFolder> ListFolders(Session& session) {
    std::vector<ListedFolder> folders = List(session, "\"*\"");
    if (session.Has("SPECIAL-USE") && session.Has("LIST-EXTENDED") &&
        std::ranges::none_of(folders, TellsSpecialUse)) {
        AllowRefusal([&] {
            for (const ListedFolder& special : List(session, "\"*\" RETURN (SPECIAL-USE)")) {
                // The second list only replaces entries of the first by the same name. It adds
                // none, and folders that it lacks stay as they were.
                const auto folder = std::ranges::find(folders, special.rawName, &ListedFolder::rawName);
                if (folder != folders.end())
                    *folder = special;
            }
        });
    }
    return folders;
}

bool IsListed(Session& session, const std::string& rawName) {
    // The names are compared once more because "*" and "%" are wildcards in LIST: asked for "a*",
    // a server also tells of "archive".
    return std::ranges::any_of(List(session, Quote(rawName)), [&](const ListedFolder& folder) {
        return folder.rawName == rawName && !ContainsNoCase(folder.attributes, "\\NonExistent");
    });
}

bool CanBeOpened(Session& session, const std::string& rawName) {
    // IMAP takes the inbox's name in any case, and it is always there, so the server isn't asked.
    return Varnu::AsciiText::Lower(rawName) == "inbox" ||
           std::ranges::any_of(List(session, Quote(rawName)), [&](const ListedFolder& folder) {
               return folder.rawName == rawName && !ContainsNoCase(folder.attributes, "\\Noselect");
           });
}

bool BeginsWithInbox(const std::string& rawName) {
    // "INBOX" alone is too short and gives false, "INBOX." gives true.
    return rawName.size() > 5 && Varnu::AsciiText::Lower(rawName.substr(0, 5)) == "inbox";
}

Namespaces ReadNamespaces(Session& session) {
    std::vector<std::string> personal, ofOthers;
    const auto read = [&](const Response& response) {
        std::string_view rest = response.kind.Is("NAMESPACE") ? response.rest : "";
        // The reply has three lists in a fixed order, and each turn takes the next one off the
        // rest. (("INBOX." ".")) (("user." ".")) (("shared." ".")) puts "INBOX." into the first
        // vector, "user." and "shared." into the second.
        for (auto* const prefixes : {&personal, &ofOthers, &ofOthers}) { // other users', and shared ones
            for (const Value& space : Value::Take(rest).GetItems()) {
                if (const auto items = space.GetItems(); !items.empty())
                    prefixes->push_back(items.front().GetText());
            }
        }
    };
    if (session.Has("NAMESPACE"))
        AllowRefusal([&] { session.Run("NAMESPACE", read); });
    return {!personal.empty() && BeginsWithInbox(personal.front()) ? personal.front() : "", personal,
            ofOthers};
}

// One that other programs are to know by its use gets the mark, unless another folder has it.
void CreateFolder(Session& session, const std::string& rawName) {
    constexpr std::string_view kUses[] = {"Archive", "Drafts", "Junk", "Sent", "Trash"};
    const std::string command = "CREATE " + Quote(rawName);
    // Takes what follows the last dot or slash, "Sent" for "INBOX.Sent". Without either, npos + 1
    // is 0 and the whole name remains.
    const std::string name = rawName.substr(rawName.find_last_of("./") + 1);
    if (session.Has("CREATE-SPECIAL-USE") && std::ranges::count(kUses, name) > 0) {
        try {
            return session.Run(command + " (USE (\\" + name + "))");
        } catch (const Failure&) {
            // The refusal may concern the use alone, so the folder is created once more without it
            // below.
            if (session.IsBroken())
                throw;
        }
    }
    session.Run(command);
}

void DeleteFolder(Session& session, const std::string& rawName) {
    Leave(session, rawName);
    session.Run("DELETE " + Quote(rawName));
}

void RenameFolder(Session& session, const std::string& rawName, const std::string& newRawName) {
    Leave(session, rawName);
    session.Run("RENAME " + Quote(rawName) + " " + Quote(newRawName));
}

} // namespace Mailwire
