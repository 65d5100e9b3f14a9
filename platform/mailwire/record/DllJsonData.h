/*
 * Declares the read-only record that wraps a JSON value for callers of IDllJsonData.
 */
#pragma once

#include "platform/json11/Json.h"
#include "platform/mailwire/Records.h"

// A record over a JSON value.
class DllJsonData : public CBaseMiniComImplT<DllJsonData, IDllJsonData> {
public:
    explicit DllJsonData(json11::Json value);
    static CMiniComPointerT<IDllJsonData> Make(const json11::Json& value) { return new DllJsonData(value); }

    bool HasItem(const char* key) override;
    const char* GetString(const char* key) override;
    int GetInt32(const char* key) override;
    bool GetList(IDllList** out) override;
    bool GetJsonData(const char* key, IDllJsonData** out) override;
    // Goes with GetStringData() for text that may contain zero bytes, where GetString() would seem
    // to end early.
    int GetStringLen(const char* key) override;
    const char* GetStringData(const char* key) override;
    bool Dump(IDllStringA** out) override;

private:
    const json11::Json& At(const char* key) const;

    // Never changes, so text pointers handed out stay valid while the record lives.
    const json11::Json m_value;
};
