#include "kernel/DataObjects.h"

IMiniComBase* CreateCommonData(const char*) {
    return nullptr;
}
