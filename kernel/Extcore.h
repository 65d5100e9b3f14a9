#pragma once

#include "kernel/MiniCom.h"

#include <string>

// Told by the kernel while it loads libraries, on the loading thread. Implemented by the host.
struct ZORVAN_API IExtcoreCallback : IMiniComBase {
    virtual void OnLoadFailed(const wchar_t* path, int code) = 0; // 1: no such file, 2: refused by the loader
    virtual void OnBeforeLoad(const wchar_t* path) = 0;
    virtual void OnAfterLoad(const wchar_t* path, bool loaded) = 0;
};

// The kernel: a registry of component factories by id, and the loader of plug-in libraries. Callers hold it
// as a plain pointer and never destroy it. Libraries register while they load; afterwards any thread may
// create components.
struct ZORVAN_API IExtcore {
    virtual ~IExtcore() = default;
    virtual bool Register(const char* id, void* (*creator)()) = 0;
    virtual bool Unregister(const char* id) = 0;
    virtual bool IsExists(const char* id) = 0;
    virtual void SetPluginLoadCallback(IExtcoreCallback* callback) = 0;
    virtual bool LoadPlugin(const wchar_t* path) = 0;
    virtual void LoadPluginInFolder(const wchar_t* folder, bool recursive) = 0;
    virtual void* CreatePlugin(const char* id) = 0; // no reference added: store it in an owning pointer
    virtual void DumpPlugins() = 0;
};

extern "C" ZORVAN_API IExtcore* GetExtcore();

namespace ExtcoreNS {

// The bundle's resource folder, UTF-8, without a slash at its end: the folder "Resources" in the nearest
// folder at or above the program's own. Any thread.
ZORVAN_API std::string BundleResourceFolder();

// Makes a new object for each CreatePlugin. Impl's first base is the interface that the id implies.
template <class Impl>
struct CCommonPluginAutoRegT {
    static void* CreateObject() { return static_cast<IMiniComBase*>(new Impl); }
    static int Register(const char* id) {
        GetExtcore()->Register(id, &CreateObject);
        return 0;
    }
};

// Hands out the one object that Impl::CreateInstance keeps until the process ends.
template <class Impl>
struct CCommonPluginAutoRegTypedT {
    static void* CreateObject() { return static_cast<IMiniComBase*>(Impl::CreateInstance()); }
    static int Register(const char* id) {
        GetExtcore()->Register(id, &CreateObject);
        return 0;
    }
};

// Creates the component with this id, typed as the interface that the id implies; empty when nobody
// registered it.
template <class Interface>
CMiniComPointerT<Interface> CreateComponent(const char* id) {
    return static_cast<Interface*>(static_cast<IMiniComBase*>(GetExtcore()->CreatePlugin(id)));
}

} // namespace ExtcoreNS

// Registers a component while its library loads.
#define EXTCORE_REGISTER(Impl, id)                                                                           \
    [[maybe_unused]] static const int auto_int_##Impl = ExtcoreNS::CCommonPluginAutoRegT<Impl>::Register(id)
#define EXTCORE_REGISTER_TYPED(Impl, id)                                                                     \
    [[maybe_unused]] static const int auto_int_typed_##Impl =                                                \
        ExtcoreNS::CCommonPluginAutoRegTypedT<Impl>::Register(id)
