#include "assets/bundle_mgr.h"

#include <SDL_image.h>

#include <filesystem>

#include "assets_test.h"
#include "platform/files/texture.h"
#include "platform/ui/canvas.h"
#include "platform/scene/template.h"

using testing::ElementsAre;
using testing::HasSubstr;

class BundlesTest : public AssetsTest {
   protected:
    BundlesTest() {
        for (const char* key : {"p.ab", "q.ab", "res/r.ab", "loop1.ab", "loop2.ab"}) bundle(key, "text", {"note"}, key);
    }
    void writeManifest() {
        manifest(R"({"p.ab": ["res/r.ab"], "q.ab": ["res/r.ab"], "res/r.ab": [], "loop1.ab": ["loop2.ab"],
                     "loop2.ab": ["loop1.ab"]})");
    }
    BundleMgr& bundles = BundleMgr::GetInstance();
};

TEST_F(BundlesTest, StayLoadedWhileDependentsDo) {
    EXPECT_FALSE(bundles.PreLoadBundle("p")) << "bundles need the manifest";
    writeManifest();
    const auto p = bundles.LoadBundle("P"), q = bundles.LoadBundle("q"), r = bundles.LoadBundle("Res/R");
    EXPECT_EQ(bundles.LoadBundle("p"), p);
    EXPECT_EQ(r->ReferCount(), 2);
    EXPECT_EQ(p->ReferCount(), 0);
    const auto kept = std::dynamic_pointer_cast<TextAsset>(r->LoadAsset("note"));
    bundles.RemoveBundle("p");
    EXPECT_EQ(bundles.LoadBundle("res/r"), r);
    EXPECT_EQ(r->ReferCount(), 1);
    bundles.RemoveBundle("q");
    EXPECT_NE(bundles.LoadBundle("res/r"), r);
    EXPECT_EQ(kept->bytes, "res/r.ab");
    EXPECT_EQ(r->LoadAsset("note"), nullptr);
    EXPECT_THAT(problems, ElementsAre("Asset Not in Bundle  assetName=note"));

    EXPECT_TRUE(bundles.PreLoadBundle("loop1")) << "bundles that depend on each other";
}

/// The atlas is loaded when a template first uses one of its sprites.
TEST_F(BundlesTest, SpritesLoadTheirAtlas) {
    const std::string file = "Assets/Res/Atlas/mainAtlas.spriteatlas";
    bundle("res/atlas.ab", assetKind(file), {file}, R"({"sun": "glyph://🌅"})");
    manifest(R"({"res/atlas.ab": []})");
    const auto picture = [](const std::string& name) {
        return Template::parse(R"({"components": [{"class": "Image", "fields": {"spriteName": ")" + name + R"("}}]})", "a.json")
            ->instantiate().get<canvas::Image>()->sprite;
    };
    ASSERT_TRUE(picture("mainAtlas/sun"));
    EXPECT_EQ(picture("mainAtlas/sun")->url, "glyph://🌅");
    EXPECT_FALSE(picture("mainAtlas/moon"));
    EXPECT_THAT(problems, ElementsAre("there is no image \"mainAtlas/moon\""));
}

TEST_F(BundlesTest, LoadErrorsAreLogged) {
    writeManifest();
    writeFile(path("AssetBundle/broken.ab"), "no archive");
    writeFile(path("outside.ab"), "");
    for (const char* name : {"missing", "broken", "../outside"}) {
        problems.clear();
        EXPECT_EQ(bundles.LoadPrefab(name, "note"), nullptr);
        EXPECT_THAT(problems, ElementsAre(HasSubstr(std::string("AssetManager Don't have AssetBundle name=") + name + ".ab")));
    }
    problems.clear();
    EXPECT_EQ(bundles.LoadPrefab("p", "nothing"), nullptr);
    EXPECT_EQ(bundles.LoadAudioClip("p", "note"), nullptr);
    EXPECT_TRUE(problems.empty());
}

/// Only a wrong checksum shows that another copy of the bundle would help.
TEST_F(BundlesTest, OnlyDamagedBundlesAreDeleted) {
    writeManifest();
    const std::string unreadable = path("AssetBundle/unreadable.ab");
    std::filesystem::create_symlink("unreadable.ab", unreadable);  // a link to itself, which cannot be opened
    EXPECT_FALSE(bundles.PreLoadBundle("unreadable"));
    EXPECT_TRUE(std::filesystem::is_symlink(unreadable));

    const std::string file = path("AssetBundle/q.ab");
    std::string bytes = readRequiredFile(file);
    bytes[bytes.find("q.ab")] ^= 1;
    writeFile(file, bytes);
    problems.clear();
    EXPECT_EQ(bundles.LoadPrefab("q", "note"), nullptr);
    EXPECT_THAT(problems, ElementsAre(HasSubstr("q.ab: a is damaged")));
    EXPECT_FALSE(fileExists(file));
}

TEST_F(BundlesTest, VideosLoadWithoutAManifest) {
    bundle("film.ab", "video", {"videos/a.json"}, R"({"length": 2, "pictures": ["ui://a/b"]})");
    const auto video = bundles.LoadVideoClip("film", "videos/a.json");
    ASSERT_TRUE(video);
    EXPECT_EQ(video->length, 2);
}

TEST_F(BundlesTest, NewSceneReplacesTheOldOne) {
    manifest(R"({"scene.ab": []})");
    bundle("scene.ab", "template", {"scenes/a.json"}, R"({"name": "a", "objects": [{"name": "new"}]})", R"(["scenes/a.json"])");
    SceneObject::create("old");
    SceneObject::create("kept").keepAcrossScenes();
    int entered = 0;
    bundles.LoadSceneAsync("missing", "a", [&] { ++entered; });
    frames(3);
    EXPECT_TRUE(SceneObject::find("old") && entered == 0);

    bundles.LoadSceneAsync("scene", "a", [&] {
        ++entered;
        EXPECT_TRUE(SceneObject::find("new"));
    });
    frames(3);
    EXPECT_EQ(entered, 1);
    EXPECT_TRUE(SceneObject::find("kept"));
    EXPECT_FALSE(SceneObject::find("old"));
    removeFiles(path("AssetBundle/scene.ab"));
    EXPECT_FALSE(bundles.PreLoadBundle("scene")) << "a scene's bundle is released after loading the scene";
}

TEST_F(BundlesTest, ReadsPngAndJpeg) {
    const std::shared_ptr<SDL_Surface> drawn(SDL_CreateRGBSurfaceWithFormat(0, 3, 2, 24, SDL_PIXELFORMAT_RGB24), SDL_FreeSurface);
    IMG_SavePNG(drawn.get(), path("png").c_str());
    IMG_SaveJPG(drawn.get(), path("jpeg").c_str(), 90);
    const auto sizeOf = [](const std::string& bytes) {
        try {
            const auto picture = std::dynamic_pointer_cast<Texture>(makeAsset("picture", bytes, "a"));
            return fmt::format("{}x{}", picture->width, picture->height);
        } catch (const FormatError& error) {
            return std::string(error.what());
        }
    };
    const std::string png = *readFile(path("png")), jpeg = *readFile(path("jpeg"));
    EXPECT_EQ(sizeOf(png), "3x2");
    EXPECT_EQ(sizeOf(jpeg), "3x2");
    EXPECT_EQ(sizeOf(png.substr(0, png.find("IDAT"))), "a ends before its pixels");
}
