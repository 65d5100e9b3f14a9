#pragma once

#include "platform/oauth/IGMailoAuthLib.h"

#include <mutex>
#include <string>

namespace Varnu {

// The file of the data folder in which the OAuth component keeps an address's tokens. Any thread.
class SerializationImpl : public CBaseMiniComImplT<SerializationImpl, ISerialization> {
public:
    static std::wstring GetPath(const std::string& name);

    explicit SerializationImpl(const std::string& name) : m_name(name) {}

    bool Load(IDllBuffer** out) override;
    // Later loads read the file of this name.
    bool Save(const char* name, void* data, int length) override;

private:
    std::mutex m_mutex;
    std::string m_name;
};

} // namespace Varnu
