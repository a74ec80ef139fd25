#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <fmt/format.h>

#include "platform/class_binding.h"
