#include "Postwerk/email/sync/download/AttachmentFiles.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/notify/AppActions.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fstream>

namespace Varnu::PluginNS::AttachmentFiles {
namespace {

// In bytes. With what is added to them they stay within the 255 of a file name.
constexpr std::size_t kLongestStem = 160, kLongestExtension = 24;

// The extension keeps its dot.
std::pair<std::string, std::string> Split(const std::string& name) {
    const std::size_t dot = std::min(name.rfind('.'), name.size());
    return {name.substr(0, dot), name.substr(dot)};
}

std::string Shortened(const std::string& text, std::size_t length) {
    return text.substr(0, StringFormatUtils::FindCharacter(text, length));
}

const std::set<std::string> kPrograms{
    ".desktop",     ".kdelnk", ".exe",      ".msi",     ".com",  ".bat",  ".cmd",  ".scr",     ".pif",
    ".lnk",         ".jar",    ".jnlp",     ".vbs",     ".vbe",  ".wsf",  ".wsh",  ".hta",     ".msp",
    ".reg",         ".apk",    ".appimage", ".remmina", ".rdp",  ".rdpx", ".vnc",  ".vv",      ".ica",
    ".m",           ".sce",    ".sci",      ".tst",     ".dem",  ".cos",  ".cosf", ".sod",     ".xcos",
    ".zcos",        ".grc",    ".love",     ".pd",      ".xpra", ".deb",  ".rpm",  ".flatpak", ".flatpakref",
    ".flatpakrepo", ".udeb",   ".snap",     ".xdgapp",  ".oxt",  ".xpi",  ".ymp",  ".hlp",     ".kig",
    ".kigz",        ".spt",    ".rda",      ".rdata",   ".pml",  ".xop",  ".trn"};

constexpr std::size_t kStart = 256; // by which a desktop tells what a file holds

bool IsText(const std::string& bytes) {
    return std::string_view(bytes).substr(0, kStart).find('\0') == std::string_view::npos;
}

// Whether the extension of a text says to a desktop what it is.
bool TellsItsKind(const std::string& extension) {
    static const std::set<std::string> known{".txt", ".tex", ".ltx", ".sty", ".cls", ".bib", ".md", ".csv",
                                             ".tsv", ".log", ".js",  ".mjs", ".php", ".lua", ".sh", ".r",
                                             ".erl", ".vcf", ".pdf", ".fdf", ".ps",  ".eps"};
    return known.contains(extension) || kPrograms.contains(extension);
}

// Otherwise it takes a text that begins so for a script of a mathematics or music program, which runs it at
// once.
bool PassesForScript(const std::string& name, const std::string& bytes) {
    const auto begins = [&](const char* start) { return bytes.starts_with(start); };
    const std::string extension = AsciiText::Lower(Split(name).second);
    if (extension == ".bin" && IsText(bytes))
        return true;
    return (begins("%") || begins("##") || begins("function") || begins("#N ")) && !begins("%PDF") &&
           !begins("%!") && !TellsItsKind(extension);
}

// It may hold a launcher, however late that begins.
bool IsSetting(std::string_view start) {
    return start.starts_with("[Desktop ") || start.find("Config File") != start.npos;
}

// The remarks of a molecule, which has many extensions or none, may hold commands for the program that draws
// it.
bool HoldsCommands(const std::string& name, const std::string& bytes) {
    return IsText(bytes) && !TellsItsKind(AsciiText::Lower(Split(name).second)) &&
           AsciiText::Lower(bytes).find("jmolscript:") != bytes.npos;
}

// As much as tells whether it is a program: it may be a long film.
std::string LoadStart(const std::string& path) {
    std::string start(kStart, '\0');
    std::ifstream file(path, std::ios::binary);
    file.read(start.data(), kStart);
    start.resize(file.gcount());
    return IsSetting(start) || IsText(start) ? FileContentHelper::Load(path) : start;
}

std::wstring Write(const std::string& name, const std::string& bytes) {
    const std::wstring path =
        CGlobalPathManager::GetAppTempFolderFile(name + (PassesForScript(name, bytes) ? ".txt" : ""), true);
    return CSafeFileHelper::WritePrivate(Utf8(path), bytes) ? path : std::wstring();
}

} // namespace

std::string CleanName(const std::string& name) {
    std::string safe = FileActionUtils::GetSafeFileName(name);
    std::ranges::replace(safe, ':', '_');
    if (safe.empty())
        return "attachment";
    // Where all fits, a sentence behind a full stop is no extension to be cut.
    if (safe.size() <= kLongestStem + kLongestExtension)
        return safe;
    const auto [stem, extension] = Split(safe);
    return Shortened(stem, kLongestStem) + Shortened(extension, kLongestExtension);
}

std::string NameOf(const std::string& name) {
    const std::string clean = CleanName(name);
    return Split(clean).second.size() > 1 ? clean : clean + ".data";
}

std::string Distinct(const std::string& name, std::set<std::string>& taken) {
    const auto [stem, extension] = Split(name);
    std::string free = name;
    // On a stick or a share, names that differ by capitals are one file's.
    for (int number = 2; !taken.insert(SmallName(free)).second; ++number)
        free = AnyFormatString("%1% (%2%)%3%", stem, number, extension);
    return free;
}

// Or a package of programs, a launcher, a script that a desktop hands on to its interpreter, such as a music
// program's, or a remote session: its host gets what the person copies, and can show a false lock screen.
// Where the extension says nothing to the desktop, it goes by the first bytes.
bool IsProgram(const std::string& name, const std::string& bytes) {
    const std::string_view start = std::string_view(bytes).substr(0, kStart);
    const bool isForWindows = start.starts_with("MZ") && start.find('\0') != start.npos;
    const bool isLauncher = (IsSetting(start) ? bytes : start).find("Desktop Entry]") != start.npos;
    const bool isPackage = start.starts_with("!<arch>\ndebian") || start.starts_with("\xed\xab\xee\xdb") ||
                           start.starts_with(std::string_view("flatpak\0", 8)) ||
                           start.find("[Flatpak Re") != start.npos;
    return isForWindows || isLauncher || isPackage || start.starts_with("\177ELF") ||
           start.starts_with(std::string_view("\x3f\x5f\3\0", 4)) || // a help file, which may start some
           HoldsCommands(name, bytes) || start.starts_with("# Jmol state") ||
           start.find("<jnlp") != start.npos || start.starts_with("[virt-viewer]") ||
           kPrograms.contains(AsciiText::Lower(Split(name).second));
}

std::wstring WriteReadOnlyCopy(const std::string& name, const std::string& extension,
                               const std::string& bytes) {
    namespace fs = std::filesystem;
    static const std::time_t stamp = std::time(nullptr);
    static int counter = 0;
    const std::string ending = Shortened(CleanName(extension), kLongestExtension);
    const std::wstring path =
        Write(AnyFormatString("%1%_%2%_%3%.%4%", CleanName(name), stamp, ++counter, ending), bytes);
    std::error_code error;
    fs::permissions(Utf8(path), fs::perms::owner_write, fs::perm_options::remove, error);
    return error ? std::wstring() : path;
}

std::wstring WriteCopy(const std::string& name, const std::string& bytes) {
    static int counter = 0;
    return Write(AnyFormatString("%1%.%2%", ++counter, CleanName(name)), bytes);
}

void Open(const std::wstring& path) {
    LoopNS::CDbLoop::GetInstance()->Check().Post([path] {
        const std::string file = Utf8(path), start = LoadStart(file);
        const bool isProgram = IsProgram(file, start);
        const std::wstring harmless =
            !isProgram && PassesForScript(file, start)
                ? WriteCopy(Utf8(FileActionUtils::GetFileName(path)), FileContentHelper::Load(path))
                : path;
        UILoop::Post([isProgram, harmless] {
            if (isProgram)
                CAppActions::Table().showError(LangUtils::GetMText(
                    "This file is a program, which could do harm. It can be saved, but is not opened here."));
            else
                COSCallManager::GetInstance()->OpenFile(harmless);
        });
    });
}

} // namespace Varnu::PluginNS::AttachmentFiles
