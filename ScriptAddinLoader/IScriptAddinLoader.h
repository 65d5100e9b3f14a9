#pragma once

#include "kernel/DataObjects.h"

// One script plug-in: a package with a "manifest.json", its pages and its scripts. Texts stay valid as long
// as the object, the version until it is asked for again.
struct ZORVAN_API IJSPlugin : IMiniComBase {
    virtual const char* GetGuid() = 0;
    // False only when the package is gone or damaged; a missing file gives an empty buffer.
    virtual bool GetFile(const char* name, IDllBuffer** out) = 0;
    virtual const char* GetPluginVersion() = 0;
};

// Finds the script plug-ins of a folder; it runs none. The component "com.zorvan.jsplugin.loader", used by
// one thread at a time.
struct ZORVAN_API IScriptAddinLoader : IMiniComBase {
    virtual void AddRootFolder(const wchar_t* folder) = 0; // forgets what an earlier folder held
    virtual bool GetList(IDllList** out) = 0;              // guids, as IDllStringA
    virtual bool GetPlugin(const char* guid, IJSPlugin** out) = 0;
    virtual bool RemovePlugin(const char* guid) = 0; // deletes the package; true when its file is gone
};
