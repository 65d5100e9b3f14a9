#include "platform/mailwire/imap/Folders.h"

#include "platform/mailwire/imap/Session.h"

#include <algorithm>

namespace Mailwire {

namespace {

std::string ReadAttributes(const mailimap_mbx_list_flags* flags) {
    std::string text;
    const auto add = [&text](const std::string& name) { text += (text.empty() ? "\\" : " \\") + name; };
    if (!flags)
        return text;
    if (flags->mbf_type == MAILIMAP_MBX_LIST_FLAGS_SFLAG) {
        switch (flags->mbf_sflag) {
        case MAILIMAP_MBX_LIST_SFLAG_MARKED:
            add("Marked");
            break;
        case MAILIMAP_MBX_LIST_SFLAG_NOSELECT:
            add("Noselect");
            break;
        case MAILIMAP_MBX_LIST_SFLAG_UNMARKED:
            add("Unmarked");
            break;
        }
    }
    for (clistiter* i = clist_begin(flags->mbf_oflags); i; i = clist_next(i)) {
        const auto* flag = static_cast<mailimap_mbx_list_oflag*>(clist_content(i));
        add(flag->of_type == MAILIMAP_MBX_LIST_OFLAG_NOINFERIORS ? "Noinferiors" : flag->of_flag_ext);
    }
    return text;
}

std::vector<ListedFolder> ReadList(clist* list) {
    std::vector<ListedFolder> folders;
    for (clistiter* i = clist_begin(list); i; i = clist_next(i)) {
        const auto* folder = static_cast<mailimap_mailbox_list*>(clist_content(i));
        folders.push_back({folder->mb_name, ReadAttributes(folder->mb_flag)});
    }
    return folders;
}

bool TellsSpecialUse(const std::vector<ListedFolder>& folders) {
    return std::any_of(folders.begin(), folders.end(), [](const ListedFolder& folder) {
        return folder.attributes.find("\\Sent") != std::string::npos ||
               folder.attributes.find("\\Trash") != std::string::npos;
    });
}

// Servers refuse or hang up when the open folder vanishes.
void Leave(Session& session, const std::string& rawName) {
    if (session.IsOpen(rawName))
        session.Open("INBOX");
}

} // namespace

std::vector<ListedFolder> ListFolders(Session& session) {
    clist* list = nullptr;
    session.Check(mailimap_list(session.Get(), "", "*", &list));
    std::vector<ListedFolder> folders = ReadList(list);
    mailimap_list_result_free(list);
    if (session.Has("SPECIAL-USE") && session.Has("LIST-EXTENDED") && !TellsSpecialUse(folders)) {
        session.Check(mailimap_custom_command(session.Get(), "LIST \"\" \"*\" RETURN (SPECIAL-USE)"));
        const mailimap_response_info* info = session.Get()->imap_response_info;
        if (info && info->rsp_mailbox_list)
            folders = ReadList(info->rsp_mailbox_list);
    }
    return folders;
}

void CreateFolder(Session& session, const std::string& rawName) {
    session.Check(mailimap_create(session.Get(), rawName.c_str()));
}

void DeleteFolder(Session& session, const std::string& rawName) {
    Leave(session, rawName);
    session.Check(mailimap_delete(session.Get(), rawName.c_str()));
}

void RenameFolder(Session& session, const std::string& rawName, const std::string& newRawName) {
    Leave(session, rawName);
    session.Check(mailimap_rename(session.Get(), rawName.c_str(), newRawName.c_str()));
}

} // namespace Mailwire
