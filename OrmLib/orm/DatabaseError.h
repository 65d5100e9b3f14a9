#pragma once

#include <stdexcept>

namespace ZQ::ORM {

// Every failure of the mapping. The text is SQLite's own, mostly behind "database error: ".
class CDatabaseError : public std::logic_error {
public:
    using std::logic_error::logic_error;
};

} // namespace ZQ::ORM
