#include "content_builder/content_builder.h"

#include <fmt/format.h>
#include <tinyxml2.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <regex>
#include <set>

#include "content_builder/template_composer.h"
#include "content_builder/text_encoding.h"
#include "foundation/aes_utils.h"
#include "foundation/build_settings.h"
#include "foundation/script_paths.h"
#include "platform/files/assets.h"
#include "platform/files/cipher.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/media/video_player.h"
#include "platform/scripts/script.h"
#include "platform/ui/package.h"
#include "startup/release_manifest.h"

namespace fs = std::filesystem;

namespace {
using Files = std::vector<std::pair<std::string, std::string>>;  // names and bytes

/// Increase it when a change of this program gives other output for the same content. All archives are then built again.
constexpr int FormatVersion = 1;
constexpr const char* Languages[] = {"cn", "en", "tw"};
constexpr const char* EffectList = "templates/effects/list.json";
constexpr const char* CacheFile = "build-cache.json";  // digests of the sources and output of each archive

class ContentBuilder {
   public:
    ContentBuilder(std::string content, std::string out) : mContent(std::move(content) + "/"), mOut(std::move(out) + "/") {
        if (!fs::is_directory(mContent)) throw IoError(mContent + " is not a content folder");
    }
    BuildReport build();

   private:
    template <class Act>
    void collectErrors(const std::string& file, Act act);
    std::string read(const std::string& file) const;
    std::vector<std::string> filesIn(const std::string& path) const;
    Files assetsIn(const Value& bundle);
    void addCheckedAsset(Files& files, const std::string& name, std::string bytes);
    bool isValidTemplate(const std::string& file);

    Files tables() const;
    Files texts();
    void checkScriptTexts();
    Files scripts();
    void checkRequiredModules(const std::string& file, const std::set<std::string>& scriptNames);
    AssetMd5Cfg writeArchive(const std::string& name, Files files, bool encrypted);
    void buildBundles();
    void addBundle(const std::string& name, const Value& definition);
    std::string manifest(const Value& bundles) const;
    void writeManifests(const std::string& folder, const AssetMd5Mgr& list);
    void copyToPackage(const std::string& name);
    void writeIfChanged(const std::string& name, const std::string& bytes);
    void removeStaleFiles() const;

    const std::string mContent, mOut;
    std::map<std::string, bool> mInheritedTemplates;  // by file: whether it is valid
    std::shared_ptr<ValueMap> mCache = std::make_shared<ValueMap>();
    std::vector<std::string> mWrittenFiles, mErrors;
    std::set<std::string> mExpectedFiles;  // below mOut; all others are removed
    AppHeader mHeader;
    AssetMd5Mgr mServerManifest, mPackageManifest;
};

/// Runs the function and adds the name of the file to a CastError, which does not have it.
template <class Act>
void addFileToErrors(const std::string& file, Act act) {
    try {
        act();
    } catch (const CastError& error) {
        throw FormatError(file + ": " + error.what());
    }
}

std::string ContentBuilder::read(const std::string& file) const { return readRequiredFile(mContent + file); }

/// Runs the function and adds its exception to mErrors, so that the build continues with the next file.
template <class Act>
void ContentBuilder::collectErrors(const std::string& file, Act act) {
    try {
        addFileToErrors(file, act);
    } catch (const std::exception& error) {
        mErrors.emplace_back(error.what());
    }
}

/// Returns the file itself, or all files below a folder, sorted by name.
std::vector<std::string> ContentBuilder::filesIn(const std::string& path) const {
    if (!fs::is_directory(mContent + path)) return {path};
    std::vector<std::string> files = listFiles(mContent + path);
    for (std::string& file : files) file = fs::path(path) / file;
    return files;
}

/// Returns the files of a bundle, by asset name. `files` in its definition are files and folders of the content; `installed` maps
/// asset names to files elsewhere on this machine.
Files ContentBuilder::assetsIn(const Value& bundle) {
    Files files;
    for (const Value& path : listOf(memberOf(bundle, "files")))
        for (const std::string& file : filesIn(path.as<std::string>()))
            collectErrors(file, [&] {
                if (file != EffectList) return addCheckedAsset(files, file, read(file));
                for (auto& [name, text] : expandEffectList(read(file), file))
                    addCheckedAsset(files, "templates/effects/" + name + ".json", std::move(text));
            });
    for (const auto& [file, path] : mapOf(memberOf(bundle, "installed")))
        collectErrors(file, [&, &from = path] { addCheckedAsset(files, file, readRequiredFile(from.as<std::string>())); });
    return files;
}

/// Adds a file to a bundle. Resolves the inheritance of templates and scenes, and opens the file as the game does, which reports
/// damaged files, unknown classes and fields.
void ContentBuilder::addCheckedAsset(Files& files, const std::string& name, std::string bytes) {
    const std::string kind = assetKind(name);
    std::set<std::string> inherited;
    const auto readPart = [&](const std::string& part) {
        if (part == name) return bytes;
        if (!fileExists(mContent + part)) throw FormatError(name + ": there is no template " + part);
        inherited.insert(part);
        return read(part);
    };
    collectErrors(name, [&] {
        if (kind == "template") bytes = composeTemplate(name, readPart);
        // An error in a template is reported for that file and not for each that inherits from it.
        if (!std::ranges::all_of(inherited, [&](const std::string& part) { return isValidTemplate(part); })) return;
        if (kind == "text" && name.ends_with(".json")) parseJson(bytes, name);  // makeAsset parses the other kinds
        const auto asset = makeAsset(kind, bytes, name);
        const auto* const video = dynamic_cast<const VideoClip*>(asset.get());
        if (video && !video->error.empty()) throw FormatError(video->error);
    });
    files.emplace_back(name, std::move(bytes));
}

bool ContentBuilder::isValidTemplate(const std::string& file) {
    const auto [entry, isNew] = mInheritedTemplates.try_emplace(file);
    if (isNew) {
        const size_t errorCount = mErrors.size();
        Files unused;
        addCheckedAsset(unused, file, read(file));
        entry->second = mErrors.size() == errorCount;
    }
    return entry->second;
}

// ------------------------------------------------------------------ tables, texts, scripts

Files ContentBuilder::tables() const {
    Files files;
    for (const std::string& file : filesIn("tables"))
        if (file.ends_with(".txt")) files.emplace_back(fs::path(file).filename(), read(file));
    return files;
}

/// Returns a file with the translated texts of the UI packages for each language. The name of a text is the one by which the
/// client looks it up.
Files ContentBuilder::texts() {
    checkScriptTexts();
    Value translations;
    collectErrors("texts/ui.json", [&] { translations = parseJson(read("texts/ui.json"), "texts/ui.json"); });
    std::vector<std::pair<std::string, Value>> packages;
    for (const std::string& file : filesIn("ui"))
        if (file.ends_with(".json")) collectErrors(file, [&] { packages.emplace_back(file, parseJson(read(file), file)); });
    Files files;
    for (const char* language : Languages) {
        tinyxml2::XMLPrinter xml;
        xml.OpenElement("resources");
        const auto add = [&](const std::string& name, const std::string& key) {
            const Value& translation = memberOf(translations, key);
            if (translation.isNull()) return;
            const auto* text = std::get_if<std::string>(&memberOf(translation, language).data);
            if (!text) return mErrors.push_back("texts/ui.json: \"" + key + "\" has no " + language);
            xml.OpenElement("string");
            xml.PushAttribute("name", name.c_str());
            xml.PushText(text->c_str());
            xml.CloseElement();
        };
        for (const auto& [file, package] : packages)
            collectErrors(file, [&, &texts = package] { ui::forEachText(texts, add); });
        xml.CloseElement();
        files.emplace_back(std::string("ui_") + language + ".xml", xml.CStr());
    }
    return files;
}

/// Returns the placeholders of a text for `string.format`, such as "%s %d ". One that is a single "%" is invalid.
static std::string placeholdersOf(const std::string& text) {
    static const std::regex placeholder("%%|%[0-9.]*[a-z]?");
    std::string found;
    for (std::sregex_iterator at(text.begin(), text.end(), placeholder), end; at != end; ++at)
        if (at->str() != "%%") found += at->str() + " ";
    return found;
}

/// Reports texts of scripts that lack a language, and translations with other placeholders, which raise an error when they are
/// shown.
void ContentBuilder::checkScriptTexts() {
    const std::string file = "scripts/lib/strings.lua";
    if (!fileExists(mContent + file)) return;
    collectErrors(file, [&] {
        ScriptEngine engine;
        const Value texts = toNativeValue(engine.run(read(file), file).at(0));
        for (const auto& [key, translations] : mapOf(texts)) {
            const std::string expected = placeholdersOf(textOf(memberOf(translations, "en")));
            for (const char* language : Languages) {
                const std::string text = textOf(memberOf(translations, language));
                if (text.empty())
                    mErrors.push_back(fmt::format("{}: \"{}\" has no {}", file, key, language));
                else if (placeholdersOf(text) != expected || expected.find("% ") != expected.npos)
                    mErrors.push_back(fmt::format("{}: \"{}\" needs the same %s in all languages, and each percent sign as %%",
                                                  file, key));
            }
        }
    });
}

/// Returns the scripts under the encoded names by which the client finds their modules. An encoded name must be a valid file
/// name.
Files ContentBuilder::scripts() {
    Files files;
    std::set<std::string> usedNames;
    const auto add = [&](const std::string& file) {
        std::string module = file.substr(8, file.size() - 12);  // without "scripts/" and ".lua"
        if (module.find('.') != module.npos) throw FormatError(file + ": a module name cannot contain a dot");
        const auto depth = std::ranges::count(module, '/');
        std::ranges::replace(module, '/', '.');
        const std::string encoded = scriptPath(module);
        const bool isPlain = std::ranges::all_of(encoded, [](unsigned char c) { return c > ' ' && c < 127; });
        if (!isPlain || !isSafePath(encoded) || std::ranges::count(encoded, '/') != depth)
            throw FormatError(file + ": this file name cannot be encoded, choose another name or scrambleShift");
        if (!usedNames.insert(encoded).second) throw FormatError(file + ": another module has the same encoded name");
        files.emplace_back(encoded, read(file));
        if (const auto error = findEncodingError(files.back().second); !error.empty())
            throw FormatError(fmt::format("{} {}", file, error));
        checkScript(files.back().second, file);
    };
    std::vector<std::string> sources = filesIn("scripts");
    std::erase_if(sources, [](const std::string& file) { return !file.ends_with(".lua"); });
    for (const std::string& file : sources) collectErrors(file, [&] { add(file); });
    for (const std::string& file : sources) checkRequiredModules(file, usedNames);
    return files;
}

/// Reports modules that a script requires by a constant name, but that do not exist. Their author would not notice: an update
/// keeps scripts that the new release lacks, so only new players miss them.
void ContentBuilder::checkRequiredModules(const std::string& file, const std::set<std::string>& scriptNames) {
    static const std::regex commentOrRequire(R"re(--.*|\brequire\s*\(?\s*["']([\w.]+)["'](?!\s*\.\.))re");
    const std::string source = read(file);
    for (std::sregex_iterator found(source.begin(), source.end(), commentOrRequire), end; found != end; ++found)
        if (const std::string module = (*found)[1]; !module.empty() && !scriptNames.contains(scriptPath(module)))
            mErrors.push_back(file + ": there is no module " + module);
}

// ------------------------------------------------------------------ archives and manifests

/// Writes an archive to `resources`, unless it exists undamaged and its content is unchanged. Returns its entry for the manifest.
AssetMd5Cfg ContentBuilder::writeArchive(const std::string& name, Files files, bool encrypted) {
    std::string input = std::to_string(FormatVersion) + (encrypted ? BuildSettings::get().text("aesKey") : "");
    for (const auto& [file, bytes] : files) {
        input += fmt::format("\n{} {}\n", file, bytes.size());
        input += bytes;
    }
    const std::string source = md5Hex(input);

    const std::string path = "resources/" + name;
    mExpectedFiles.insert(path);
    Value& cached = (*mCache)[name];
    if (textOf(memberOf(cached, "source")) != source ||
        textOf(memberOf(cached, "md5")) != md5Hex(readFile(mOut + path).value_or(""))) {
        for (auto& [file, bytes] : files)
            if (encrypted) bytes = Util::AESUtils::AESEncrypt(bytes);
        removeFiles(mOut + CacheFile);  // after an interruption the next run builds everything again
        const std::string archive = makeZip(files);
        writeFile(mOut + path, archive);
        mWrittenFiles.push_back(name);
        cached = std::make_shared<ValueMap>(ValueMap{
            {"source", source}, {"md5", md5Hex(archive)}, {"size", static_cast<int64_t>(archive.size())}});
    }
    return {name, textOf(memberOf(cached, "md5")), numberOf(memberOf(cached, "size")) / 1024};
}

void ContentBuilder::buildBundles() {
    const Value bundles = parseJson(read("bundles.json"), "bundles.json");
    for (const auto& [name, definition] : mapOf(bundles)) {
        if (name == "Resources")
            for (const auto& [file, bytes] : assetsIn(definition)) writeIfChanged("package/Resources/" + file, bytes);
        else
            addBundle(name, definition);
    }
    const std::string needs = manifest(bundles);
    const AssetMd5Cfg entry = writeArchive("AssetBundle", {{"index.json", R"({"assets": {"AssetBundleManifest": )"
                                                                 R"({"kind": "text", "file": "manifest.json"}}})"},
                                                  {"manifest.json", needs}}, false);
    mServerManifest.mAssetDict[entry.mAssetName] = mPackageManifest.mAssetDict[entry.mAssetName] = entry;
    copyToPackage(entry.mAssetName);
}

void ContentBuilder::addBundle(const std::string& name, const Value& definition) {
    if (!isSafePath(name)) throw FormatError("bundles.json: \"" + name + "\" is not a valid bundle name");
    if (listOf(memberOf(definition, "files")).empty() && memberOf(definition, "installed").isNull())
        throw FormatError("bundles.json: " + name + " has no files");
    Files files = assetsIn(definition);
    const auto assets = std::make_shared<ValueMap>();
    const auto scenes = std::make_shared<Args>();
    for (const auto& [file, bytes] : files) {
        (*assets)[file] = std::make_shared<ValueMap>(ValueMap{{"kind", assetKind(file)}, {"file", file}});
        if (file.starts_with("scenes/")) scenes->push_back(file);
    }
    const auto index = std::make_shared<ValueMap>(ValueMap{{"assets", assets}, {"scenes", scenes}});
    files.insert(files.begin(), {"index.json", toJson(index)});

    const AssetMd5Cfg bundle = writeArchive(bundleFile(name), std::move(files), false);
    mServerManifest.mAssetDict[bundle.mAssetName] = bundle;
    if (const Value& shipped = memberOf(definition, "shipped"); shipped.isNull() || !shipped.as<bool>()) return;
    mPackageManifest.mAssetDict[bundle.mAssetName] = bundle;
    copyToPackage(bundle.mAssetName);
}

/// Returns the dependencies of each bundle as JSON, direct and indirect ones, in the order in which they must be loaded.
std::string ContentBuilder::manifest(const Value& bundles) const {
    const auto dependencies = std::make_shared<ValueMap>();
    for (const auto& [name, definition] : mapOf(bundles)) {
        if (name == "Resources") continue;
        const auto needs = std::make_shared<Args>();
        std::vector<std::string> path;  // from `name` to the bundle that is visited
        const std::function<void(const std::string&)> collect = [&](const std::string& of) {
            const Value& bundle = memberOf(bundles, of);
            if (bundle.isNull())
                throw FormatError("bundles.json: there is no bundle " + of + ", which " + path.back() + " needs");
            if (std::ranges::find(path, of) != path.end()) throw FormatError("bundles.json: " + of + " depends on itself");
            path.push_back(of);
            for (const Value& need : listOf(memberOf(bundle, "needs"))) collect(need.as<std::string>());
            path.pop_back();
            if (!path.empty() && std::ranges::find(*needs, Value(bundleFile(of))) == needs->end())
                needs->push_back(bundleFile(of));
        };
        collect(name);
        (*dependencies)[bundleFile(name)] = needs;
    }
    return toJson(dependencies);
}

/// Writes the header and the file list of a folder. The versions in the header are digests, so that clients download every
/// change. A package without all bundles has no bundle version: this tells the client that it must update before it can play.
void ContentBuilder::writeManifests(const std::string& folder, const AssetMd5Mgr& list) {
    const bool isComplete = list.mAssetDict.size() == mServerManifest.mAssetDict.size();
    mHeader.assetBundleVersion = isComplete ? md5Hex(list.text()) : "";
    writeIfChanged(folder + AssetMd5Mgr::FileName, list.text());
    writeIfChanged(folder + AppHeader::ResHdrFileName, mHeader.text("1980-01-01 00:00:00"));  // fixed, for reproducible output
}

/// Copies an archive from `resources` to `package`.
void ContentBuilder::copyToPackage(const std::string& name) {
    const std::string path = "package/AssetBundle/" + name;
    mExpectedFiles.insert(path);
    const auto bytes = readFile(mOut + "resources/" + name);
    if (readFile(mOut + path) != bytes) writeFile(mOut + path, bytes.value());
}

void ContentBuilder::writeIfChanged(const std::string& name, const std::string& bytes) {
    mExpectedFiles.insert(name);
    if (readFile(mOut + name) == bytes) return;
    writeFile(mOut + name, bytes);
    mWrittenFiles.push_back(name);
}

void ContentBuilder::removeStaleFiles() const {
    for (const std::string folder : {"package/", "resources/"})
        for (const std::string& file : listFiles(mOut + folder))
            if (!mExpectedFiles.contains(folder + file)) removeFiles(mOut + folder + file);
}

BuildReport ContentBuilder::build() {
    try {
        if (const auto text = readFile(mOut + CacheFile)) mCache = parseJson(*text, CacheFile).as<Value::Map>();
    } catch (const std::exception&) {  // without a valid cache everything is built again
    }

    addFileToErrors("version.json", [&] {
        const Value version = parseJson(read("version.json"), "version.json");
        for (const auto& [key, value] : mapOf(version)) mHeader.SetValue(key, value.as<std::string>());
    });
    Files configs = tables();
    std::ranges::move(texts(), std::back_inserter(configs));
    mHeader.configVersion = writeArchive("Configs.bin", std::move(configs), true).mMd5;
    mHeader.luaCodeVersion = writeArchive("Lua.bin", scripts(), true).mMd5;
    copyToPackage("Configs.bin");
    copyToPackage("Lua.bin");
    addFileToErrors("bundles.json", [&] { buildBundles(); });
    writeManifests("resources/", mServerManifest);
    writeManifests("package/AssetBundle/", mPackageManifest);
    for (const std::string& page : listFiles(mContent + "pages"))
        writeIfChanged("resources/pages/" + page, read("pages/" + page));
    removeStaleFiles();
    if (!mWrittenFiles.empty()) writeFile(mOut + CacheFile, toJson(mCache, 1));
    return {std::move(mWrittenFiles), std::move(mErrors)};
}
}  // namespace

std::string bundleFile(std::string name) {
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
    return name + ".ab";
}

BuildReport buildContent(const std::string& content, const std::string& out) { return ContentBuilder(content, out).build(); }
