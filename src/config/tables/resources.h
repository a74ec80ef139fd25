/*
 * Gives each resource an `Int` id and keeps names, bundles and the video `url` as `Text`.
 * `LanguageConfig` has one `Text` column for each language, so another language means another
 * column and not more rows.
 */
#pragma once
#include "config/config_table.h"

// Resources by id: models, sounds, icons, UI packages, videos and texts.

#define ModelConfig_COLUMNS(C) C(Int, id) C(Text, bundle) C(Text, asset) C(Int, preload)
// `preload` is an `Int`, unlike the `Bool` column `loop` of `AudioConfig`.
CONFIG_TABLE(ModelConfig, ModelCfgItem)

#define AudioConfig_COLUMNS(C) C(Int, id) C(Text, name) C(Int, type) C(Int, level) C(Bool, loop) C(Float, delay) \
    C(Int, modelId)
CONFIG_TABLE(AudioConfig, AudioCfgItem)

#define UIResConfig_COLUMNS(C) C(Int, id) C(Text, icon)
CONFIG_TABLE(UIResConfig, UIResCfgItem)

#define UIBundleConfig_COLUMNS(C) C(Int, id) C(Text, pkg) C(Text, pkgid) C(Text, bundle)
CONFIG_TABLE(UIBundleConfig, UIBundleCfgItem)

#define VideoConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Text, url) C(Int, resid) C(Int, aspecttype)
CONFIG_TABLE(VideoConfig, VideoCfgItem)

#define LanguageConfig_COLUMNS(C) C(Int, id) C(Text, cn) C(Text, en) C(Text, tw)
CONFIG_TABLE(LanguageConfig, LanguageCfgItem)
