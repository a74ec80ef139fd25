/*
 * Turns a folder of content into what the server hands out and what the client's package carries.
 * Tables and texts go into one encrypted archive and scripts into another, while assets go into
 * bundles as bundles.json groups them. Digests of the sources, kept from the last run, tell which
 * archives can stay as they are. Each file written or confirmed is recorded as expected, and at
 * the end the rest below the two output folders is removed, so that step has to come last. Faults
 * of single files are gathered for the report, while faults in the build's own descriptions end it
 * with an exception.
 */
#include "pack/content_builder.h"

#include <fmt/format.h>
#include <tinyxml2.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "foundation/aes_utils.h"
#include "foundation/build_settings.h"
#include "foundation/script_paths.h"
#include "pack/template_composer.h"
#include "platform/files/assets.h"
#include "platform/files/cipher.h"
#include "platform/files/json.h"
#include "platform/media/media.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/ui/package.h"
#include "platform/scripts/script.h"
#include "startup/release_manifest.h"

namespace fs = std::filesystem;

namespace {
using Files = std::vector<std::pair<std::string, std::string>>;  // names and bytes

/// Rises when the same sources give other bytes than before.
constexpr int FormatVersion = 1;
// This file is not packed itself. The effects that it describes are, each as a template of its
// own.
constexpr const char* EffectList = "templates/effects/list.json";
// Lies beside the package and resources folders, not in them, so removeStaleFiles never meets it.
constexpr const char* Known = "known.json";  // what each packed file was made of

class ContentBuilder {
   public:
    // Both paths get their slash here, and everything below joins names to them by plain addition.
    // A wrong content folder fails at once, before anything in the output is touched.
    ContentBuilder(std::string content, std::string out) : mContent(std::move(content) + "/"), mOut(std::move(out) + "/") {
        if (!fs::is_directory(mContent)) throw IoError(mContent + " is no folder of content");
    }
    BuildReport build();

   private:
    template <class Act>
    void collectErrors(const std::string& file, Act act);
    std::string read(const std::string& file) const;
    std::vector<std::string> filesIn(const std::string& path) const;
    Files assetsIn(const Value& bundle);
    void addCheckedAsset(Files& files, const std::string& name, std::string bytes);

    Files tables() const;
    Files texts();
    Files scripts();
    AssetMd5Cfg writeArchive(const std::string& name, Files files, bool encrypted);
    void buildBundles();
    void addBundle(const std::string& name, const Value& about);
    std::string manifest(const Value& bundles) const;
    void writeManifests(const std::string& folder, const AssetMd5Mgr& list);
    void copyToPackage(const std::string& name);
    void writeIfChanged(const std::string& name, const std::string& bytes);
    void removeStaleFiles() const;

    const std::string mContent, mOut;
    // For each archive the digest of its sources and the digest and size of the finished file.
    // Starts empty, which makes every archive anew.
    std::shared_ptr<ValueMap> mCache = std::make_shared<ValueMap>();
    std::vector<std::string> mWrittenFiles, mErrors;
    std::set<std::string> mExpectedFiles;  // all files below mOut that belong there
    // Filled from version.json first, then with the digests of the archives. One header serves
    // both folders, and only its label for the bundles changes between them.
    AppHeader mHeader;
    // A bundle enters the package's list only together with the server's, so the first is always a
    // part of the second. writeManifests relies on this.
    AssetMd5Mgr mServerManifest, mPackageManifest;
};

std::string readOrThrow(const std::string& path) {
    auto bytes = readFile(path);
    if (!bytes) throw IoError(path + " is missing");
    return std::move(*bytes);
}
/// Whoever wants another kind of value does not know in which file it stands.
template <class Act>
void addFileToErrors(const std::string& file, Act act) {
    // Other exceptions pass through as they are; only a CastError gets the file's name put before
    // it.
    try {
        act();
    } catch (const CastError& error) {
        throw FormatError(file + ": " + error.what());
    }
}

std::string ContentBuilder::read(const std::string& file) const { return readOrThrow(mContent + file); }

/// What is wrong with one file is noted, and the others go on.
template <class Act>
void ContentBuilder::collectErrors(const std::string& file, Act act) {
    try {
        // The file's name is added inside, before the message is noted, so even a cast that fails
        // deep in a parser can be traced to its file.
        addFileToErrors(file, act);
    } catch (const std::exception& error) {
        mErrors.emplace_back(error.what());
    }
}

/// The file itself, or everything below a folder, in the order of the names.
std::vector<std::string> ContentBuilder::filesIn(const std::string& path) const {
    // A path that is no folder comes back unchanged, even if nothing is there. The read that
    // follows then throws and names it.
    if (!fs::is_directory(mContent + path)) return {path};
    std::vector<std::string> files = listFiles(mContent + path);
    // The names come relative to the folder; with its path in front they are relative to the
    // content again, as read expects them.
    for (std::string& file : files) file = fs::path(path) / file;
    return files;
}

/// What goes into a bundle, by name.
Files ContentBuilder::assetsIn(const Value& bundle) {
    Files files;
    for (const Value& path : listOf(memberOf(bundle, "files")))
        for (const std::string& file : filesIn(path.as<std::string>()))
            collectErrors(file, [&] {
                // One entry in the bundle becomes many files here. The expanded texts exist only
                // in memory, so addCheckedAsset gets bytes rather than a path.
                if (file != EffectList) return addCheckedAsset(files, file, read(file));
                for (auto& [name, text] : expandEffectList(read(file), file))
                    addCheckedAsset(files, "templates/effects/" + name + ".json", std::move(text));
            });
    // The key is the name inside the bundle and the value the path it is read from. That path is
    // used as it stands, without the content folder in front.
    for (const auto& [file, path] : mapOf(memberOf(bundle, "installed")))
        collectErrors(file, [&, &from = path] { addCheckedAsset(files, file, readOrThrow(from.as<std::string>())); });
    return files;
}

/// Templates and scenes are put together from their parts. Each file is opened as the game will, which finds classes and
/// fields that nobody knows, and what is wrong with a film.
void ContentBuilder::addCheckedAsset(Files& files, const std::string& name, std::string bytes) {
    const std::string kind = assetKind(name);
    // The file's own name gives the bytes at hand, not those on disk. An effect out of the list
    // has no file of its own and could not be composed otherwise.
    const auto readPart = [&](const std::string& part) {
        if (part == name) return bytes;
        if (!fileExists(mContent + part)) throw FormatError(name + ": there is no template " + part);
        return read(part);
    };
    // A fault is noted and the file is still added below, with the bytes it had by then. The
    // caller has to look at the errors in the report, as the archive alone does not show them.
    collectErrors(name, [&] {
        if (kind == "template") bytes = composeTemplate(name, readPart);
        const bool isJson = name.ends_with(".json");
        // The parsed value is dropped; the call is there for the exception it throws on broken
        // JSON.
        if (isJson && kind == "text") parseJson(bytes, name);  // all other kinds read theirs
        // Images, sounds and the like are packed unopened. Of the files that are not JSON, only
        // videos are examined.
        if (!isJson && kind != "video") return;
        const auto asset = makeAsset(kind, bytes, name);
        // A film can be opened and still carry a fault in its own field, so it is turned into an
        // exception here to be noted like the others.
        if (const auto* video = dynamic_cast<const VideoClip*>(asset.get()); video && !video->fault.empty()) throw FormatError(video->fault);
    });
    files.emplace_back(name, std::move(bytes));
}

// ------------------------------------------------------------------ what goes into the archives

Files ContentBuilder::tables() const {
    Files files;
    // Tables are stored by bare file name, without their folder. Nothing is gathered here: a table
    // that cannot be read ends the build.
    for (const std::string& file : filesIn("tables"))
        if (file.ends_with(".txt")) files.emplace_back(fs::path(file).filename(), read(file));
    return files;
}

/// Each text of a UI package that has translations, under the name by which the client looks for it, in one file for each
/// language.
Files ContentBuilder::texts() {
    Value translations;
    collectErrors("texts/ui.json", [&] { translations = parseJson(read("texts/ui.json"), "texts/ui.json"); });
    // Parsed once, ahead of the languages, so a broken package is noted once and not three times.
    std::vector<std::pair<std::string, Value>> packages;
    for (const std::string& file : filesIn("ui"))
        if (file.ends_with(".json")) collectErrors(file, [&] { packages.emplace_back(file, parseJson(read(file), file)); });
    Files files;
    for (const char* language : {"cn", "en", "tw"}) {
        tinyxml2::XMLPrinter xml;
        xml.OpenElement("resources");
        const auto add = [&](const std::string& name, const std::string& key) {
            // Texts without an entry are left out in silence. One that has an entry needs all
            // three languages: with only cn and en, it is written to those two files and noted as
            // an error for tw.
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
        // Closes the resources element, so that even a language without any text gives a complete
        // document.
        xml.CloseElement();
        files.emplace_back(std::string("ui_") + language + ".xml", xml.CStr());
    }
    return files;
}

/// The client finds a module by its scrambled name, which must be a name that every system can store.
Files ContentBuilder::scripts() {
    Files files;
    std::set<std::string> taken;
    const auto add = [&](const std::string& file) {
        // The prefix has 8 characters and the ending 4, hence 12. From "scripts/ui/shop.lua", 19
        // characters long, 7 are taken from position 8: "ui/shop".
        std::string module = file.substr(8, file.size() - 12);  // without "scripts/" and ".lua"
        // Slashes become dots below, so a file "a.b" could not be told from "a/b".
        if (module.find('.') != module.npos) throw FormatError(file + ": a module's name has no dot");
        const auto depth = std::ranges::count(module, '/');
        std::ranges::replace(module, '/', '.');
        const std::string packed = scriptPath(module);
        const bool isPlain = std::ranges::all_of(packed, [](unsigned char c) { return c > ' ' && c < 127; });
        // Scrambling may give characters that a file name cannot hold, or a slash that would add a
        // folder. The count must match the one before: "ui/shop" has one slash, so its packed name
        // must have exactly one.
        if (!isPlain || !isSafePath(packed) || std::ranges::count(packed, '/') != depth)
            throw FormatError(file + ": this name cannot be scrambled, take another");
        // Two modules may differ and still be scrambled to the same name; the later one is refused
        // and the first stays.
        if (!taken.insert(packed).second) throw FormatError(file + ": another module is packed under the same name");
        files.emplace_back(packed, read(file));
        checkScript(files.back().second, file);
    };
    for (const std::string& file : filesIn("scripts"))
        if (file.ends_with(".lua")) collectErrors(file, [&] { add(file); });
    return files;
}

// ------------------------------------------------------------------ packed files

/// One archive in the server's folder, left alone when it was made of the same before and is still whole.
AssetMd5Cfg ContentBuilder::writeArchive(const std::string& name, Files files, bool encrypted) {
    // Everything that shapes the archive goes into this text: format, key where there is one, and
    // each file's name, size and bytes. The size marks where a file ends, so moving bytes from one
    // file to the next changes the digest. A new key makes the encrypted archives anew.
    std::string all = std::to_string(FormatVersion) + (encrypted ? BuildSettings::get().text("aesKey") : "");
    for (const auto& [file, bytes] : files) {
        all += fmt::format("\n{} {}\n", file, bytes.size());
        all += bytes;
    }
    const std::string source = md5Hex(all);

    const std::string path = "resources/" + name;
    // Noted before the comparison, since an archive that is left alone must not be removed as
    // stale either.
    mExpectedFiles.insert(path);
    Value& known = (*mCache)[name];
    // Both digests must fit: the first tells whether the sources changed, the second whether the
    // file on disk is still the one written. A missing file counts as empty bytes, whose digest is
    // not that of an archive.
    if (textOf(memberOf(known, "source")) != source || textOf(memberOf(known, "md5")) != md5Hex(readFile(mOut + path).value_or(""))) {
        // The files are encrypted one by one and zipped afterwards, so their names stay readable
        // in the archive. The digest above was taken from the plain bytes.
        for (auto& [file, bytes] : files)
            if (encrypted) bytes = Util::AESUtils::AESEncrypt(bytes);
        removeFiles(mOut + Known);  // a run that is cut off makes everything again
        const std::string archive = makeZip(files);
        writeFile(mOut + path, archive);
        mWrittenFiles.push_back(name);
        known = std::make_shared<ValueMap>(ValueMap{
            {"source", source}, {"md5", md5Hex(archive)}, {"size", static_cast<int64_t>(archive.size())}});
    }
    // Read from the record whether the archive was made now or earlier, so callers get the same
    // answer either way.
    return {name, textOf(memberOf(known, "md5")), numberOf(memberOf(known, "size")) / 1024};
}

void ContentBuilder::buildBundles() {
    const Value bundles = parseJson(read("bundles.json"), "bundles.json");
    for (const auto& [name, about] : mapOf(bundles)) {
        // This entry is no archive: its files lie loose in the package, and it appears in neither
        // list of bundles nor in the manifest.
        if (name == "Resources")
            for (const auto& [file, bytes] : assetsIn(about)) writeIfChanged("package/Resources/" + file, bytes);
        else
            addBundle(name, about);
    }
    const std::string needs = manifest(bundles);
    // The needs of all bundles travel in an archive of their own, with a fixed index that names
    // its single text. It stands in both lists and is always shipped, as a client has to read it
    // before it can load a bundle with its needs.
    const AssetMd5Cfg list = writeArchive("AssetBundle", {{"index.json", R"({"assets": {"AssetBundleManifest": )"
                                                                 R"({"kind": "text", "file": "manifest.json"}}})"},
                                                  {"manifest.json", needs}}, false);
    mServerManifest.mAssetDict[list.mAssetName] = mPackageManifest.mAssetDict[list.mAssetName] = list;
    copyToPackage(list.mAssetName);
}

// The exceptions thrown here are not gathered: a bundle that is described wrongly ends the build,
// while faults in its assets are only noted.
void ContentBuilder::addBundle(const std::string& name, const Value& about) {
    if (!isSafePath(name)) throw FormatError("bundles.json: a bundle may not be named \"" + name + "\"");
    if (listOf(memberOf(about, "files")).empty() && memberOf(about, "installed").isNull())
        throw FormatError("bundles.json: " + name + " has no files");
    Files files = assetsIn(about);
    const auto assets = std::make_shared<ValueMap>();
    const auto scenes = std::make_shared<Args>();
    for (const auto& [file, bytes] : files) {
        (*assets)[file] = std::make_shared<ValueMap>(ValueMap{{"kind", assetKind(file)}, {"file", file}});
        // Scenes are listed a second time on their own, while still being among the assets.
        if (file.starts_with("scenes/")) scenes->push_back(file);
    }
    const auto index = std::make_shared<ValueMap>(ValueMap{{"assets", assets}, {"scenes", scenes}});
    // Put in front after the loop, so the index does not list itself.
    files.insert(files.begin(), {"index.json", toJson(index)});

    const AssetMd5Cfg bundle = writeArchive(bundleFile(name), std::move(files), false);
    mServerManifest.mAssetDict[bundle.mAssetName] = bundle;
    // Without the field, or with false, the bundle stays on the server only.
    if (const Value& shipped = memberOf(about, "shipped"); shipped.isNull() || !shipped.as<bool>()) return;
    mPackageManifest.mAssetDict[bundle.mAssetName] = bundle;
    copyToPackage(bundle.mAssetName);
}

/// For each bundle all that it needs, directly or not, those first that the others need.
std::string ContentBuilder::manifest(const Value& bundles) const {
    const auto all = std::make_shared<ValueMap>();
    for (const auto& [name, about] : mapOf(bundles)) {
        if (name == "Resources") continue;
        const auto needs = std::make_shared<Args>();
        std::vector<std::string> way;
        // Walks the needs depth first, and way holds the bundles between the start and the current
        // one. If a needs b and b needs c, c is added on the way back first and then b. The start
        // itself is not added, because way is empty by then.
        const std::function<void(const std::string&)> collect = [&](const std::string& of) {
            const Value& bundle = memberOf(bundles, of);
            if (bundle.isNull()) throw FormatError("bundles.json: there is no bundle " + of + ", which " + way.back() + " needs");
            // Only a bundle on the current way closes a circle, which would otherwise recurse
            // without end. Two bundles may well need the same third; it is visited twice and
            // listed once.
            if (std::ranges::find(way, of) != way.end()) throw FormatError("bundles.json: " + of + " needs itself");
            way.push_back(of);
            for (const Value& need : listOf(memberOf(bundle, "needs"))) collect(need.as<std::string>());
            way.pop_back();
            if (!way.empty() && std::ranges::find(*needs, Value(bundleFile(of))) == needs->end()) needs->push_back(bundleFile(of));
        };
        collect(name);
        (*all)[bundleFile(name)] = needs;
    }
    return toJson(all);
}

/// Header and list of one folder. Their labels are digests, so that every edit is a new label and reaches the client. A
/// package that lacks bundles has no label for them: a client knows by it that it cannot play without the server.
void ContentBuilder::writeManifests(const std::string& folder, const AssetMd5Mgr& list) {
    // Comparing the counts is enough, since the package's list never holds a bundle that the
    // server's lacks.
    const bool isWhole = list.mAssetDict.size() == mServerManifest.mAssetDict.size();
    mHeader.assetBundleVersion = isWhole ? md5Hex(list.text()) : "";
    writeIfChanged(folder + AssetMd5Mgr::FileName, list.text());
    writeIfChanged(folder + AppHeader::ResHdrFileName, mHeader.text("1980-01-01 00:00:00"));  // no time: the same content, the same bytes
}

/// Into the package, too.
void ContentBuilder::copyToPackage(const std::string& name) {
    const std::string path = "package/AssetBundle/" + name;
    mExpectedFiles.insert(path);
    // The archive must have gone through writeArchive before, which leaves it on disk in any case.
    // The copy is compared by content, so one that was changed or deleted is restored even when
    // the archive was not made anew.
    const auto bytes = readFile(mOut + "resources/" + name);
    if (readFile(mOut + path) != bytes) writeFile(mOut + path, bytes.value());
}

void ContentBuilder::writeIfChanged(const std::string& name, const std::string& bytes) {
    mExpectedFiles.insert(name);
    // A missing file is not equal to any bytes, not even to none, so an empty file is still
    // created. Unchanged files are not touched and do not appear in the report.
    if (readFile(mOut + name) == bytes) return;
    writeFile(mOut + name, bytes);
    mWrittenFiles.push_back(name);
}

// Anything not in mExpectedFiles goes, so whatever writes into these folders has to record its
// name first.
void ContentBuilder::removeStaleFiles() const {
    for (const std::string folder : {"package/", "resources/"})
        for (const std::string& file : listFiles(mOut + folder))
            if (!mExpectedFiles.contains(folder + file)) removeFiles(mOut + folder + file);
}

BuildReport ContentBuilder::build() {
    try {
        // If the record is missing or broken, the assignment does not happen and the empty map
        // stays.
        if (const auto text = readFile(mOut + Known)) mCache = parseJson(*text, Known).as<Value::Map>();
    } catch (const std::exception&) {  // then everything is made again
    }

    addFileToErrors("version.json", [&] {
        const Value version = parseJson(read("version.json"), "version.json");
        for (const auto& [key, value] : mapOf(version)) mHeader.SetValue(key, value.as<std::string>());
    });
    // Tables and translated texts share one archive, the tables first. The order counts, as it is
    // part of the digest of the sources.
    Files configs = tables();
    std::ranges::move(texts(), std::back_inserter(configs));
    // The digest of the archive is its version. These two are set before the manifests are
    // written, because the header carries them.
    mHeader.configVersion = writeArchive("Configs.bin", std::move(configs), true).mMd5;
    mHeader.luaCodeVersion = writeArchive("Lua.bin", scripts(), true).mMd5;
    copyToPackage("Configs.bin");
    copyToPackage("Lua.bin");
    addFileToErrors("bundles.json", [&] { buildBundles(); });
    // Both lists must be complete by now, since their size and text decide the label for the
    // bundles.
    writeManifests("resources/", mServerManifest);
    writeManifests("package/AssetBundle/", mPackageManifest);
    for (const std::string& page : listFiles(mContent + "pages")) writeIfChanged("resources/pages/" + page, read("pages/" + page));
    removeStaleFiles();
    // Every archive made anew has deleted the record and added itself to this list, so the record
    // is always written back after that. If nothing was written, the old one is still there and
    // still true.
    if (!mWrittenFiles.empty()) writeFile(mOut + Known, toJson(mCache, 1));
    // The lists are moved out, so one builder is good for one build.
    return {std::move(mWrittenFiles), std::move(mErrors)};
}
}  // namespace

// Used for the archive, the lists and the manifest alike, so all agree on the name: "Maps/Town"
// becomes "maps/town.ab". The characters are taken as unsigned because tolower is undefined for
// negative values.
std::string bundleFile(std::string name) {
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
    return name + ".ab";
}

BuildReport buildContent(const std::string& content, const std::string& out) { return ContentBuilder(content, out).build(); }
