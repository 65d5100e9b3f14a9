#pragma once

#include <boost/shared_ptr.hpp>

#include <cstdint>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>

// What one batch of database writes changed. Records are passed between threads as boost::shared_ptr and
// don't change after they are fired. Those that add members are fired as their base; who needs the members
// casts back.
template <class Id>
struct DbBaseChangeInfo_t {
    virtual ~DbBaseChangeInfo_t() = default;

    std::unordered_set<Id> deleteSet;
    std::unordered_set<Id> updateSet;
    std::unordered_set<Id> createSet;
};

struct DbChangeInfo_t : DbBaseChangeInfo_t<int> {};
struct DbStringChangeInfo_t : DbBaseChangeInfo_t<std::string> {};

// Of conversations.
struct DbChangeInfoAndFolderChange_t : DbChangeInfo_t {
    // Display priorities by the folder that they count in.
    std::unordered_map<int, boost::shared_ptr<std::set<std::uint64_t>>> folderPriorityMap;
    std::unordered_set<int> starredSet; // of those that were written, new ones too
};

struct DbChangeInfoAndEMailSetInfo_t : DbChangeInfo_t {
    std::unordered_set<int> emailIdSet;
    std::unordered_map<int, std::set<std::uint64_t>> folderPriorityMap;
};

struct DbChangeInfoAndChangeIdSet_t : DbChangeInfo_t {
    std::unordered_set<int> changeIdSet;
};

struct DbChangeInfoAndAddressSetInfo_t : DbChangeInfo_t {};
