#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

/// Resolves the inheritance of a template or scene and returns the complete JSON text. A tree with {"template": FILE} inherits
/// from that file: its fields replace inherited ones, components of one class are merged, and its children are added after the
/// inherited ones. `read` returns the text of a file.
std::string composeTemplate(const std::string& file, const std::function<std::string(const std::string& file)>& read);

/// Expands a list of effects to templates, and returns their names and texts. Each row is a variant of a template in
/// templates/vfx:
///     "warn_lane_14_9": {"of": "warn_lane", "as": "EffectAnimatorItem", "scale": [1.4, 1, 9]}
///     "hit_sword": {"of": "hit", "Effect": {"tint": "#8FE0C8"}}
/// `as` is the class of the effect, `EffectItem` by default. A key with the name of another class sets fields of that component.
std::vector<std::pair<std::string, std::string>> expandEffectList(const std::string& text, const std::string& file);
