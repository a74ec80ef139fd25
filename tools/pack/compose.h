#pragma once
#include <functional>
#include <string>

/// Templates and scenes may be composed of others: a tree that begins with {"template": FILE} is the tree of that file,
/// with what it says itself on top. Its components' fields join those of the same class, its children come after the
/// others. Gives the finished text; one without such trees comes back as it is.
std::string composeTemplate(const std::string& file, const std::function<std::string(const std::string& file)>& read);
