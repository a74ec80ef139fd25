// What every rule includes and seldom changes, compiled once.
#include <algorithm>
#include <functional>
#include <string>

#include "config/tables.h"
#include "server/account.pb.h"
