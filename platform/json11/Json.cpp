#include "platform/json11/Json.h"
