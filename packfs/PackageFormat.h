#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>

// The bytes of a package: header, reserved block, then index blocks and records in any order. An index block
// is an array of slots and the offset of the next block (0: none). A record is its header, the entry's meta
// text and the content. Offsets count from the start of the package.

struct fileHeader_t {
    std::uint32_t version = 10000;
    char owner[12] = "dorvel";
    std::uint32_t magic = kMagic;
    std::uint16_t slotsPerBlock = 50;
    std::uint16_t reserved = 0;

    static constexpr std::uint32_t kMagic = 0x00640063;
};

struct pwdBlockInfo_t {
    char reserved[11] = {};
};

struct headerBlockInfo_t {
    std::uint32_t nameCrc = 0;
    std::uint32_t reserved = 0;
    std::uint64_t recordOffset = 0; // 0: the slot is free
};

struct fileContentHeader_t {
    std::uint32_t headerSize = 0; // with the meta text and its NUL
    std::uint32_t reserved = 0;
    std::uint32_t storedLength = 0;
    std::uint32_t writeTime = 0;
    std::uint32_t plainLength = 0;
    std::uint8_t storage = kStoredPlain;
    std::uint8_t padding[3] = {};

    static constexpr std::uint8_t kStoredPlain = 1;
    static constexpr std::uint8_t kStoredZipped = 2;
};

static_assert(std::endian::native == std::endian::little, "packages are little-endian");
static_assert(sizeof(fileHeader_t) == 24 && sizeof(pwdBlockInfo_t) == 11);
static_assert(sizeof(headerBlockInfo_t) == 16 && sizeof(fileContentHeader_t) == 24);

inline constexpr std::uint64_t kFirstBlockOffset = sizeof(fileHeader_t) + sizeof(pwdBlockInfo_t);
