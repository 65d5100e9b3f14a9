#include "FaceFetch/AvatarCacheManager.h"

#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "FaceFetch/AvatarGenerator.h"
#include "FaceFetch/BrandTable.h"

namespace Varnu {
namespace {

constexpr int kNobodyAsked = 1, kNoAnswer = 502;
constexpr char kLetter[] = "letter"; // beside an entry of the package; a picture has its address there

// Servers answer with pages where they have no picture, and such an answer would be kept for good.
bool LooksLikeAPicture(const std::vector<unsigned char>& bytes) {
    using namespace std::string_view_literals;
    constexpr std::string_view beginnings[] = {"\x89PNG", "\xff\xd8\xff", "GIF8", "\0\0\1\0"sv, "BM", "RIFF"};
    const std::string_view content(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return std::ranges::any_of(beginnings, [&](auto beginning) { return content.starts_with(beginning); });
}

} // namespace

IAvatarCacheManager::IAvatarCacheManager() {
    m_loop->Start();
}

IAvatarCacheManager::~IAvatarCacheManager() {
    Stop();
}

void IAvatarCacheManager::AsyncGetImageBuffer(const std::string& email, const ImageCallback& done) {
    m_loop->Post([=, this] {
        const auto bytes = __GetImageBuffer(email);
        bytes == m_noPicture ? done(kNoPicture, nullptr) : done(bytes ? 0 : 1, bytes);
    });
}

void IAvatarCacheManager::AsyncDownloadImageOfCompany(const std::string& email, const ImageCallback& done) {
    m_loop->Post([=, this] {
        if (__GetImageName(email) == CBrandTable::kDownload)
            m_client.AsyncDonwloadFromWWW(email, __StoreThen(email, done));
        else
            done(1, nullptr);
    });
}

void IAvatarCacheManager::AsyncDownloadImage(const std::string& email, const ImageCallback& done) {
    m_loop->Post([=, this] { m_client.AsyncDownload(email, __StoreThen(email, done)); });
}

void IAvatarCacheManager::AsyncGenerateImage(const std::wstring& displayName, const std::string& email,
                                             int reason, const ImageCallback& done) {
    // Those whose real picture may still turn up are asked for again, as after a busy server's answer.
    const bool isFinal = reason == kNoPicture || reason == kNobodyAsked;
    const auto finish = [=, this](const image_bytes_t& image) {
        if (image && isFinal && __GetImageName(email).empty() && !CAvatarDownloadClient::IsQQAddress(email))
            __PushLetter(email, image);
        done(0, image);
    };
    if (const wchar_t letter = CAvatarGenerator::LetterOf(displayName, email);
        CAvatarGenerator::IsPackaged(letter))
        m_loop->Post([=] { finish(CAvatarGenerator::LoadLetterImage(letter)); });
    else
        UILoop::Post(
            [=, this] { m_loop->Post(std::bind(finish, CAvatarGenerator::Generate(displayName, email))); });
}

void IAvatarCacheManager::Stop() {
    m_loop->RunInThread([this] {
        m_client.Stop();
        m_loop->Clear();
        m_memoryCache.Clear();
        m_package.Free();
    });
    m_loop->Stop();
}

image_bytes_t IAvatarCacheManager::__GetImageBuffer(const std::string& email) {
    if (const auto remembered = m_memoryCache.Find(email))
        return remembered;
    if (const auto name = __GetImageName(email); !name.empty() && name != CBrandTable::kDownload) {
        if (const auto logo = CAvatarGenerator::LoadCompanyLogo(name); logo && !logo->empty()) {
            __Remember(email, logo);
            return logo;
        }
    }
    const auto kept = ToImageBytes("");
    std::string kind;
    if (!__OpenPackage() || !m_package.ReadEx(email, kind, *kept))
        return nullptr;
    if (kind != kLetter)
        return kept;
    __Remember(email, m_noPicture);
    return m_noPicture;
}

std::string IAvatarCacheManager::__GetImageName(const std::string& email) {
    if (!m_brandTable)
        m_brandTable = std::make_unique<CBrandTable>(
            FSOrFileContentHelper::Load(CGlobalPathManager::GetResFolderFile("config.fs@brand_regex.json")));
    return m_brandTable->GetImageName(email);
}

ImageCallback IAvatarCacheManager::__StoreThen(const std::string& email, const ImageCallback& done) {
    return [=, this](int code, image_bytes_t bytes) {
        if (!bytes || !LooksLikeAPicture(*bytes))
            return done(code ? code : kNoAnswer, nullptr);
        m_loop->Post([=, this] { __Push(email, bytes); });
        done(0, bytes);
    };
}

void IAvatarCacheManager::__Push(const std::string& email, const image_bytes_t& bytes) {
    __Remember(email, bytes);
    if (!bytes->empty() && __OpenPackage())
        m_package.Replace(email, email, bytes->data(), static_cast<int>(bytes->size()));
}

// Only that there is no picture is known from then on: the person may go by another name later.
void IAvatarCacheManager::__PushLetter(const std::string& email, const image_bytes_t& letter) {
    if (m_memoryCache.Find(email) == m_noPicture)
        return;
    __Remember(email, m_noPicture);
    if (!letter->empty() && __OpenPackage())
        m_package.Replace(email, kLetter, letter->data(), static_cast<int>(letter->size()));
}

void IAvatarCacheManager::__Remember(const std::string& email, const image_bytes_t& bytes) {
    m_memoryCache.Set(email, bytes, email.size() + bytes->size());
}

bool IAvatarCacheManager::__OpenPackage() {
    return !m_package.IsNull() || (!m_cacheFilePath.empty() && m_package.OpenOrCreate(m_cacheFilePath));
}

} // namespace Varnu

Varnu::IAvatarCacheManager* G::AvatarCacheManager() {
    static Varnu::IAvatarCacheManager manager;
    return &manager;
}
