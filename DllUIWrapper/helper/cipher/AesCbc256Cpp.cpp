/*
 * Cuts a byte string into 16-byte blocks and runs each through the AES context that SetKey fills,
 * so SetKey must come before Encrypt and Decrypt, and again after Free.
 */
#include "DllUIWrapper/helper/cipher/AesCbc256Cpp.h"

namespace Varnu {

namespace {

constexpr std::size_t BLOCK = 16;

std::uint8_t* Bytes(std::string& text) {
    return reinterpret_cast<std::uint8_t*>(text.data());
}

} // namespace

void CAesCbc256Cpp::SetKey(const std::string& key) {
    std::string padded = key;
    padded.resize(sizeof m_context.key);
    aes256_init(&m_context, Bytes(padded));
}

// The last block holds the rest of the text, filled up with bytes that tell the length of that rest.
void CAesCbc256Cpp::Encrypt(const std::string& plain, std::string& out) {
    const std::size_t rest = plain.size() % BLOCK;
    std::string blocks = plain;
    // A text of 20 bytes has a rest of 4 and gets 12 bytes of value 4. The last byte is thus
    // padding whatever the size, and Decrypt can rely on it.
    blocks.append(BLOCK - rest, char(rest));
    for (std::size_t at = 0; at < blocks.size(); at += BLOCK)
        aes256_encrypt_ecb(&m_context, Bytes(blocks) + at);
    out += blocks;
}

void CAesCbc256Cpp::Decrypt(const std::string& cipher, std::string& out) {
    std::string blocks = cipher.substr(0, cipher.size() / BLOCK * BLOCK);
    if (blocks.empty())
        return;
    for (std::size_t at = 0; at < blocks.size(); at += BLOCK)
        aes256_decrypt_ecb(&m_context, Bytes(blocks) + at);
    const std::size_t rest = std::uint8_t(blocks.back());
    if (rest > BLOCK)
        return;
    // From 32 bytes with a rest of 4, 32 - 16 + 4 = 20 remain.
    if (rest > 0)
        blocks.resize(blocks.size() - BLOCK + rest);
    out += blocks;
}

} // namespace Varnu
