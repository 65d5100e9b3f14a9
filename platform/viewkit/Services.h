#pragma once

#include "platform/viewkit/Object.h"

namespace ZQ::Services {

struct INativeImage;

struct ZORVAN_API IAyncTask : IMiniComBase {
    virtual void Run() = 0;
};

// Runs tasks on the UI thread, each once, in the order of posting. Any thread. Tasks posted before the
// program runs are kept until then; after Stop they are released without having run.
struct ZORVAN_API INativeTaskService {
    virtual ~INativeTaskService() = default;
    virtual bool Post(IAyncTask* task) = 0;
    virtual void* DelayPost(IAyncTask* task, int milliseconds) = 0; // the handle is null only after Stop
    virtual void Cancel(void* handle) = 0;
    virtual void Stop() = 0;
};

// Folders without a slash at the end. Any thread; the texts stay valid.
struct ZORVAN_API INativePathService {
    virtual ~INativePathService() = default;
    virtual const wchar_t* GetExecutableFolder() = 0;
    virtual const wchar_t* GetAppDataFolder() = 0; // the person's data folder, without the product's name
    virtual const wchar_t* GetResourceFolder() = 0;
    virtual const wchar_t* GetTempFolder() = 0;
};

struct ZORVAN_API INativeScreen : IMiniComBase {
    virtual Types::ZQRect GetRect() = 0;
    virtual Types::ZQRect GetWorkArea() = 0;
};

struct ZORVAN_API INativeScreenService {
    virtual ~INativeScreenService() = default;
    virtual bool GetScreen(UI::INativeWindow* window, INativeScreen** out) = 0;
    virtual bool GetMainScreen(INativeScreen** out) = 0;
};

struct ZORVAN_API INativeMultiLang : IMiniComBase {
    virtual const wchar_t* GetText(const char* id) = 0;
};

// Layouts and menu files name their texts by id; the provider turns the ids into texts while they load.
struct ZORVAN_API INativeMultiLangService {
    virtual ~INativeMultiLangService() = default;
    virtual void SetMultiLang(INativeMultiLang* provider) = 0;
};

// Asked of the application as "INativePlatformService".
struct ZORVAN_API INativePlatformService : IMiniComBase {
    virtual bool OpenFile(const wchar_t* path) = 0; // false when the system refuses
    virtual void OpenUrl(const wchar_t* url) = 0;
    virtual bool GetIconByExt(const wchar_t* extension, INativeImage** out) = 0;
};

} // namespace ZQ::Services

namespace ZQ::UI {

struct INativeDrawable; // Images.h
struct INativeFont;
struct INativeColor;

// A name that neither the theme nor the look has gives false and leaves the result alone.
struct ZORVAN_API INativeResourceService {
    virtual ~INativeResourceService() = default;
    virtual bool LoadDrawable(const char* name, INativeDrawable** out) = 0;
    virtual bool LoadFont(const char* name, INativeFont** out) = 0;
    virtual bool LoadColor(const char* name, INativeColor** out) = 0;
};

// Builds windows, views and menus from files below the folder "ui" of the resources. Results carry no
// reference and are null when the file is missing or wrong; the log says why.
struct ZORVAN_API INativeXmlUIService {
    virtual ~INativeXmlUIService() = default;
    virtual INativeWindow* CreateNativeWindow(const char* layout) = 0;
    virtual INativeWindow* CreateChildWindow(INativeWindow* parent, const char* layout) = 0;
    virtual IUIObject* CreateView(const char* layout) = 0;
    virtual IQueryObject* LoadMenu(const char* file) = 0;
    virtual void ChangeStyle(IUIObject* control, const char* style) = 0;
    // The size that the top element states. Writes only on success.
    virtual bool GetLayoutSize(const char* layout, int* width, int* height) = 0;
};

} // namespace ZQ::UI
