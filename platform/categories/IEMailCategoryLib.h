#pragma once

#include "kernel/MiniCom.h"

inline constexpr char kEMailCategoryComponentId[] = "com.zorvan.email.utils.category";

// Tells the kind of a sender by the address. One thread at a time.
struct ZORVAN_API IEMailCategoryLib : IMiniComBase {
    // A plain or packed path. JSON: an array of objects with a "category" and its "patterns", regular
    // expressions that are searched in the lower-cased address; the first hit wins. False when the file is
    // not of that form.
    virtual bool LoadRules(const wchar_t* path) = 0;
    virtual bool Classify(const char* address) = 0; // whether it has a category
    // Of the address classified last, or null. Valid until the next call of the other two.
    virtual const char* FetchCategory() = 0;
};
