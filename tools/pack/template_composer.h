#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

/// Templates and scenes may be composed of others: a tree that begins with {"template": FILE} is the tree of that file,
/// with what it says itself on top. Its components' fields join those of the same class, its children come after the
/// others. Gives the finished text; one without such trees comes back as it is.
std::string composeTemplate(const std::string& file, const std::function<std::string(const std::string& file)>& read);

/// A list of effects, each one of templates/drawn at a size or in a colour of its own:
///     "warn_lane_14_9": {"of": "warn_lane", "as": "EffectAnimatorItem", "scale": [1.4, 1, 9]}
///     "hit_sword": {"of": "hit", "Effect": {"tint": "#8FE0C8"}}
/// `as` is its class, else `EffectItem`; names of other classes change their fields. Gives the names with their templates.
std::vector<std::pair<std::string, std::string>> expandEffectList(const std::string& text, const std::string& file);
