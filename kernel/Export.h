#pragma once

// Everything is hidden by default. This marks what other libraries may see: entry points, and every interface
// that crosses a library boundary, so that run-time casts agree on its type.
#define ZORVAN_API __attribute__((visibility("default")))
