#pragma once
#include <gtest/gtest.h>

#include <string>

class Window;

/// Whether a window shows what a stored picture does, within a tolerance: graphics drivers differ a little. With
/// STORE_PICTURES=1 in the environment what is seen becomes the stored picture.
testing::AssertionResult looksAsStored(Window& window, const std::string& stored);
