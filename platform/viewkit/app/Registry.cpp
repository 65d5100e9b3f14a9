/*
 * Keeps the tables in which static objects of other source files enter classes and features by
 * name and steps by phase. The application object later looks names up here and runs each phase's
 * steps.
 */
#include "platform/viewkit/app/Registry.h"

#include "platform/viewkit/app/Barrier.h"

#include <map>

namespace Viewkit {
namespace {

// Functions, because the static objects of other files fill them in any order.
std::map<std::string, ProvidesClass::Make>& Classes() {
    static std::map<std::string, ProvidesClass::Make> classes;
    return classes;
}

std::map<std::string, std::function<void(void**)>>& Features() {
    static std::map<std::string, std::function<void(void**)>> features;
    return features;
}

std::vector<void (*)()>& Steps(Phase phase) {
    static std::map<Phase, std::vector<void (*)()>> steps;
    return steps[phase];
}

} // namespace

ProvidesClass::ProvidesClass(const char* className, Make make) {
    // A second entry under the same name replaces the first.
    Classes()[className] = make;
}

ZQ::UI::IQueryObject* MakeObject(const std::string& className) {
    // find, unlike the index operator, adds no empty entry for an unknown name.
    const auto found = Classes().find(className);
    return found == Classes().end() ? nullptr : found->second();
}

void AddFeature(const char* name, std::function<void(void**)> answer) {
    Features()[name] = std::move(answer);
}

bool AnswerFeature(const std::string& name, void** out) {
    const auto found = Features().find(name);
    if (found == Features().end())
        return false;
    found->second(out);
    return true;
}

RunsIn::RunsIn(Phase phase, void (*step)()) {
    Steps(phase).push_back(step);
}

void RunSteps(Phase phase) {
    // Steps run in the order they were entered, and one that throws doesn't stop the rest. A step
    // must not enter another for the same phase, as that could move the vector during the loop.
    for (const auto step : Steps(phase))
        Guarded("application step", step);
}

} // namespace Viewkit
