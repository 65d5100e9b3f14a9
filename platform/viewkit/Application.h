#pragma once

#include "kernel/DataObjects.h"
#include "platform/viewkit/Object.h"

namespace ZQ::Services {

struct INativeTaskService;
struct INativePathService;
struct INativeScreenService;
struct INativeMultiLangService;
struct INativeClipboardService;
struct INativeImageService;
struct INativeDrawingService;
struct INativeUserNotificationService;
struct INativeHotKeyService;
struct INativeThemeService;

} // namespace ZQ::Services

namespace ZQ::UI {

struct INativeXmlUIService;
struct INativeResourceService;
struct INativeDialogService;

// Every service of the toolkit. They live as long as the process; one that this system lacks is null.
struct ZORVAN_API INativeServiceContainer {
    virtual ~INativeServiceContainer() = default;
    virtual Services::INativeTaskService* GetTaskService() = 0; // Services.h
    virtual Services::INativePathService* GetPathService() = 0;
    virtual Services::INativeScreenService* GetScreenService() = 0;
    virtual Services::INativeMultiLangService* GetMultiLangService() = 0;
    virtual INativeXmlUIService* GetXmlUIService() = 0;
    virtual INativeResourceService* GetResourceService() = 0;
    virtual INativeDialogService* GetDialogService() = 0;                 // Dialogs.h
    virtual Services::INativeClipboardService* GetClipboardService() = 0; // Exchange.h
    virtual Services::INativeImageService* GetImageService() = 0;         // Images.h
    virtual Services::INativeDrawingService* GetDrawingService() = 0;
    virtual Services::INativeUserNotificationService* GetUserNotificationService() = 0; // Notifications.h
    virtual Services::INativeHotKeyService* GetHotKeyService() = 0;                     // HotKeys.h
    virtual Services::INativeThemeService* GetThemeService() = 0;                       // Theme.h
};

struct ZORVAN_API INativeApplicationLife : IMiniComBase {
    virtual void OnApplicationDidFinishLaunching() = 0;
    virtual void OnApplicationWillTerminate() = 0;
};

struct ZORVAN_API INativeQuitQuestion : IMiniComBase {
    virtual bool OnMayQuit() = 0; // false: everything stays
    // A signal, a logout or the loss of the display ends the program: keep what can be kept, and ask nothing.
    virtual void OnMustQuit() {}
};

// The one application object. QueryInterface answers "INativePlatformService" (Services.h),
// "IPlatformWindowFeature" (PlatformWindowFeature.h) and "IChromeAppFeature" (Browser.h). UI thread only,
// except GetServiceContainer, GetScaleFactor and what the container says of the task and the path service.
struct ZORVAN_API INativeApplication : IMiniComBase {
    virtual INativeServiceContainer* GetServiceContainer() = 0;
    // A new object of the class "popover", "popupmenu" or "trayicon", without a reference, or null.
    virtual IQueryObject* CreateObject(const char* className) = 0;

    virtual void SetMainWindow(INativeWindow* window) = 0;
    virtual INativeWindow* GetMainWindow() = 0;

    // Blocks until the program ends.
    virtual void Run(INativeWindow* mainWindow, INativeApplicationLife* life) = 0;
    // Waits for events or tasks and handles them; false once the program has ended.
    virtual bool RunOnce() = 0;
    virtual void Quit() = 0;
    virtual void SetQuitQuestion(INativeQuitQuestion* question) = 0;

    virtual void SetBadge(const wchar_t* text) = 0; // null clears it

    // Open windows that have a task-bar entry, in the order of their creation.
    virtual int GetWindowCount() = 0;
    virtual INativeWindow* GetWindow(int index) = 0;
    virtual INativeWindow* GetKeyWindow() = 0;

    virtual double GetScaleFactor() = 0;
    virtual void GetFontFamilies(IDllList** out) = 0; // IDllStringW objects
};

// Makes the application object, with the toolkit behind it, on the calling thread, which is the UI thread
// from then on. GetApplication returns the same object, at any time and on any thread.
ZORVAN_API INativeApplication* CreateApplication();
ZORVAN_API INativeApplication* GetApplication();

} // namespace ZQ::UI
