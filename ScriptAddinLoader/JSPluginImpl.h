#pragma once

#include "ScriptAddinLoader/IScriptAddinLoader.h"

#include <string>

class JSPluginImpl : public CBaseMiniComImplT<JSPluginImpl, IJSPlugin> {
public:
    // Empty when the file is no package, or its manifest has no guid.
    static CMiniComPointerT<JSPluginImpl> Read(const std::wstring& path);

    const char* GetGuid() override { return m_guid.c_str(); }
    bool GetFile(const char* name, IDllBuffer** out) override;
    const char* GetPluginVersion() override;
    const std::wstring& GetPath() const { return m_path; }

private:
    JSPluginImpl(std::wstring path, std::string guid, std::string manifest);

    const std::wstring m_path;
    const std::string m_guid;
    const std::string m_manifest;
    std::string m_version;
};
