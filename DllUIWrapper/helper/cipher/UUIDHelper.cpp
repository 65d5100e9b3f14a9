/*
 * Makes identifiers from Boost's random UUIDs, with a new generator for each call.
 */
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/endian/conversion.hpp>
#include <boost/uuid/random_generator.hpp>
#include <boost/uuid/uuid_io.hpp>

namespace Varnu {

std::string UUIDHelper::RandomOne() {
    return boost::erase_all_copy(to_string(boost::uuids::random_generator()()), "-");
}

std::uint64_t UUIDHelper::GenerateOne() {
    const boost::uuids::uuid id = boost::uuids::random_generator()();
    // The fixed version and variant bits lie at different places in the two halves, so the xor
    // covers each with random bits.
    return boost::endian::load_little_u64(id.data) ^ boost::endian::load_little_u64(id.data + 8);
}

} // namespace Varnu
