#pragma once
#include <gtest/gtest.h>

#include <string>

class Window;

/// Compares a screenshot of the window with a reference image, with a tolerance for differences between graphics
/// drivers. If UPDATE_REFERENCES=1 is set in the environment, the screenshot becomes the new reference.
testing::AssertionResult matchesReference(Window& window, const std::string& stored);
