#pragma once

#include "platform/viewkit/Object.h"

#include <functional>
#include <string>
#include <type_traits>
#include <vector>

// Where the toolkit's own parts hook into it, each by one static object in its source file:
//   static const ProvidesService<INativeClipboardService, ClipboardService> provider;
namespace Viewkit {

// One object for the whole process, made at its first use. It outlives Qt: it must not keep Qt objects in
// members beyond the step that AtEnd gives it.
template <class Impl>
Impl* Eternal() {
    static Impl* const object = [] {
        auto* made = new Impl;
        if constexpr (std::is_base_of_v<IMiniComBase, Impl>)
            made->AddRef();
        return made;
    }();
    return object;
}

template <class Service>
inline Service* (*g_service)() = nullptr;

template <class Service, class Impl>
struct ProvidesService {
    ProvidesService() {
        g_service<Service> = []() -> Service* { return Eternal<Impl>(); };
    }
};

// A class of objects for INativeApplication::CreateObject.
struct ProvidesClass {
    using Make = ZQ::UI::IQueryObject* (*)();
    ProvidesClass(const char* className, Make make);
};
ZQ::UI::IQueryObject* MakeObject(const std::string& className);

// An interface that the application object answers by name.
void AddFeature(const char* name, std::function<void(void**)> answer);
bool AnswerFeature(const std::string& name, void** out);

template <class Interface, class Impl>
struct ProvidesFeature {
    explicit ProvidesFeature(const char* name) {
        AddFeature(name, [](void** out) {
            Interface* object = Eternal<Impl>();
            object->AddRef();
            *out = object;
        });
    }
};

// The builder of menu files for INativeXmlUIService::LoadMenu.
struct ProvidesMenus {
    using Load = ZQ::UI::IQueryObject* (*)(const char* file);
    explicit ProvidesMenus(Load load) { s_load = load; }
    static inline Load s_load = nullptr;
};

// Steps before Qt's application object is made (URL schemes), after it is there, and before it goes, when
// every part lets go of what it has of Qt.
enum class Phase { BeforeQt, WithQt, AtEnd };
struct RunsIn {
    RunsIn(Phase phase, void (*step)());
};
void RunSteps(Phase phase);

} // namespace Viewkit
