#pragma once

#include "kernel/DataObjects.h"
#include "kernel/MiniStream.h"

namespace ZQ::UI {
struct INativeWindow;
}

inline constexpr const char* kCloudFilePluginId = "com.zorvan.plugins.ICloudFilePlugin";
inline constexpr const char* kCloudFileManagerId = "com.zorvan.plugins.ICloudFileManager";

namespace CloudFileNS {

// Each kind of single object has a bucket of its own.
enum cloud_file_type_t : std::uint32_t {
    cloud_file_avatar,
    cloud_file_offline,
    cloud_file_theme,
    cloud_file_robot,
};

} // namespace CloudFileNS

// A file that is whole in the store. Texts are UTF-8 and live as long as the object.
struct ZORVAN_API INetDiskItemInfo : IMiniComBase {
    virtual const char* GetUrl() = 0;
    virtual unsigned long long GetSize() = 0;
    virtual const char* GetName() = 0;
    virtual int GetExpiry() = 0; // of the address, in seconds since 1970
    virtual const char* GetGuid() = 0;
};

struct ZORVAN_API ICloudFilePluginDelegate : IMiniComBase {
    // A list of INetDiskItemInfo, or null. On the UI thread.
    virtual void OnGetCloudFiles(bool ok, IDllList* items) = 0;
};

// The net disk of an account, which the name of its folder stands for. UI thread.
struct ZORVAN_API ICloudFilePlugin : IMiniComBase {
    // The window with the account's files. With a delegate, files can be picked from it.
    virtual void PopForSelect(const char* contextKey, ZQ::UI::INativeWindow* parent,
                              ICloudFilePluginDelegate* delegate) = 0;
    // Uploads the files, whose paths are IDllStringW. The delegate gets each as soon as it is in the store.
    virtual void ShowForUploading(const char* contextKey, IDllList* files, ZQ::UI::INativeWindow* parent,
                                  ICloudFilePluginDelegate* delegate) = 0;
    // Ends its uploads and closes their windows.
    virtual void OnAccountRemoved(const char* contextKey) = 0;
};

// Hears once how a transfer has ended, on the plug-in's network thread.
struct ZORVAN_API ICloudFileProgress : IMiniComBase {
    virtual void OnProgress(unsigned long long done, unsigned long long total) = 0;
    // Any HTTP status; 0 for an answer that has none.
    virtual void OnFinish(int status, const char* body, int bodyLength) = 0;
    virtual void OnError(int, int code) = 0;
};

// Moves single objects, which a JSON object with "fileMD5", "fileName" and "fileSize" describes. One thread
// at a time.
struct ZORVAN_API ICloudFileManager : IMiniComBase {
    // The stream lies in memory, and is read until the transfer has ended.
    virtual void Upload(CloudFileNS::cloud_file_type_t type, const char* json, IMiniStream* stream,
                        ICloudFileProgress* progress) = 0;
    // The object is the body that `progress` gets.
    virtual void Download(CloudFileNS::cloud_file_type_t type, const char* json, IMiniStream* stream,
                          ICloudFileProgress* progress) = 0;
    // For good and for every user. What is under way is never answered.
    virtual void Stop() = 0;
};
