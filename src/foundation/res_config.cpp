#include "foundation/res_config.h"

#include "platform/system/device.h"

std::string ResConfig::internalResDir() { return device().packagedFolder + resoucesDirName; }
std::string ResConfig::externalResDir() { return device().dataFolder + resoucesDirName; }
std::string ResConfig::scriptFilesDir() { return device().dataFolder + "ScriptFiles/"; }

std::vector<std::string>& ResConfig::sPreLoadBundles() {
    static std::vector<std::string> names;
    return names;
}

OrderedMap<std::string, ResConfig::ResAtlas>& ResConfig::sAtlasDict() {
    static OrderedMap<std::string, ResAtlas> all;
    return all;
}

void ResConfig::CreateAtlasRes() { sAtlasDict()["mainAtlas"] = {"res/atlas", "Assets/Res/Atlas/mainAtlas.spriteatlas"}; }
