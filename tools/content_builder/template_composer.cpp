/*
 * Flattens JSON templates and scenes that inherit from others into one tree, and turns the rows of
 * an effect list into such templates. `compose` goes down to the innermost base first and lays
 * each descendant over it, with separate rules for components, children and all other fields. The
 * texts from `expandEffectList` still name their base under `template`, so they have to pass
 * through `composeTemplate` before the inheritance is resolved.
 */
#include "content_builder/template_composer.h"

#include "platform/error.h"
#include "platform/files/json.h"

namespace {
using Read = std::function<std::string(const std::string& file)>;

/// Returns `base` with the values of `overrides`. Nested maps are merged.
Value merge(const Value& base, const Value& overrides) {
    const auto* const first = std::get_if<Value::Map>(&base.data);
    const auto* const second = std::get_if<Value::Map>(&overrides.data);
    // Anything but a pair of maps is replaced as a whole, lists included: [4] over [1, 2, 3] gives
    // [4].
    if (!first || !second) return overrides;
    const auto merged = std::make_shared<ValueMap>(**first);
    for (const auto& [key, value] : **second) (*merged)[key] = merge(memberOf(base, key), value);
    return merged;
}

/// Merges two lists of components. A component changes the first inherited one of its class, or is added if there is none.
Value mergeComponents(const Value& base, const Value& overrides) {
    const auto merged = std::make_shared<Args>(listOf(base));
    for (const Value& component : listOf(overrides)) {
        const auto isSame = [&](const Value& other) { return memberOf(other, "class") == memberOf(component, "class"); };
        // Only inherited components are searched, so two new ones of one class both stay: [A] with
        // [B, B] gives [A, B, B]. The end is computed anew for each component because `push_back`
        // may invalidate iterators.
        const auto end = merged->begin() + static_cast<ptrdiff_t>(listOf(base).size());
        const auto found = std::find_if(merged->begin(), end, isSame);
        if (found == end)
            merged->push_back(component);
        else
            *found = merge(*found, component);
    }
    return merged;
}

/// Resolves the inheritance of a tree and its children. `depth` is the number of templates that led to this tree.
Value compose(const Value& tree, const std::string& file, const Read& read, int depth) {
    constexpr int MaxDepth = 16;
    // Sixteen templates in a row are allowed; the seventeenth throws, which also ends a cycle.
    if (depth > MaxDepth) throw FormatError(file + ": template inheritance has a cycle");
    const auto result = std::make_shared<ValueMap>();
    if (const std::string base = textOf(memberOf(tree, "template")); !base.empty())
        *result = mapOf(compose(parseJson(read(base), base), base, read, depth + 1));
    for (const auto& [key, value] : mapOf(tree)) {
        Value& member = (*result)[key];
        if (key == "components") {
            member = mergeComponents(member, value);
        } else if (key == "children" || key == "objects") {
            const auto all = std::make_shared<Args>(listOf(member));
            // Children keep `depth`, since nesting within a file is finite; only following a
            // template adds one.
            for (const Value& child : listOf(value)) all->push_back(compose(child, file, read, depth));
            member = all;
        } else {
            member = merge(member, value);
        }
    }
    // The loop has copied this key from `tree` as well; if it stayed, the result would still ask
    // for inheritance.
    result->erase("template");
    return result;
}
}  // namespace

std::string composeTemplate(const std::string& file, const Read& read) {
    const std::string text = read(file);
    // Without the key there is nothing to resolve, and the text comes back unchanged and unparsed.
    if (text.find("\"template\"") == text.npos) return text;
    return toJson(compose(parseJson(text, file), file, read, 0));
}

std::vector<std::pair<std::string, std::string>> expandEffectList(const std::string& text, const std::string& file) {
    const auto map = [](ValueMap values) { return Value(std::make_shared<ValueMap>(std::move(values))); };
    const auto list = [](Args values) { return Value(std::make_shared<Args>(std::move(values))); };
    const Value rows = parseJson(text, file);
    std::vector<std::pair<std::string, std::string>> effects;
    for (const auto& [name, row] : mapOf(rows)) {
        const std::string of = textOf(memberOf(row, "of"));
        if (of.empty()) throw FormatError(file + ": " + name + " has no `of`, which names its template");
        std::string as = "EffectItem";
        Value scale = list({1, 1, 1});
        Args changes;
        for (const auto& [key, value] : mapOf(row)) {
            if (key == "as")
                as = value.as<std::string>();
            else if (key == "scale")  // one number for all three directions, or three
                scale = std::holds_alternative<Value::List>(value.data) ? value : list({value, value, value});
            else if (key != "of")
                changes.push_back(map({{"class", key}, {"fields", value}}));
        }
        // The scale goes to the child, which inherits from the template. As a list it replaces the
        // template's own scale, even with the default 1, 1, 1, while other members of `transform`
        // stay.
        const Value base = map({{"template", "templates/vfx/" + of + ".json"},
                                {"transform", map({{"scale", scale}})},
                                {"components", list(std::move(changes))}});
        effects.emplace_back(name, toJson(map({{"name", name},
                                               {"components", list({map({{"class", as}})})},
                                               {"children", list({base})}})));
    }
    return effects;
}
