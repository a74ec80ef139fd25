// Headers that all features include and that rarely change.
#include <algorithm>
#include <functional>
#include <string>

#include "config/tables.h"
#include "server/account.pb.h"
