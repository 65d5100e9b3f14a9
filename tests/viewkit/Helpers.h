#pragma once

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"

#include <functional>

// Callback objects of the toolkit made from functions.
struct FunctionTask : CBaseMiniComImplT<FunctionTask, ZQ::Services::IAyncTask> {
    explicit FunctionTask(std::function<void()> function) : function(std::move(function)) {}
    void Run() override { function(); }
    std::function<void()> function;
};

struct FunctionEvent : CBaseMiniComImplT<FunctionEvent, ZQ::UI::IGuiNotifyEvent> {
    explicit FunctionEvent(std::function<void()> function) : function(std::move(function)) {}
    void Fire(ZQ::UI::IUIObject*, IMiniComBase*) override { function(); }
    std::function<void()> function;
};

inline ZQ::UI::INativeServiceContainer& Services() {
    return *ZQ::UI::GetApplication()->GetServiceContainer();
}

inline ZQ::Services::INativeTaskService& Tasks() {
    return *Services().GetTaskService();
}
