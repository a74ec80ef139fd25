/*
 * Declares the columns of each table as a macro that takes another macro `C` and applies it to
 * pairs of type and name. `CONFIG_FIELD` turns such a pair into a member of the row, and `COLUMN`
 * in tables.cpp turns it into a descriptor with name, type and offset, so the two cannot drift
 * apart. `CONFIG_TABLES` does the same one level up, with pairs of table and row. A list must be
 * called like its table plus `_COLUMNS`, because the macros paste that name together, and it
 * begins with the id.
 */
#pragma once
// The 68 tables of the game's data: one list of columns for each, in the order of a row's text form. Members, reading,
// text form and the access of scripts all come from these lists. The order of the tables is the order of loading.
//
// A new column: add it here and to content/tables. A new table: its list, its line in CONFIG_TABLES, its file.

#define ItemConfig_COLUMNS(C) C(Int, id) C(Int, title) C(Int, type) C(Int, numMax) C(Int, iconSprite) C(Int, desc) \
    C(Int, typeName) C(Int, quality) C(Int, equipSlot) C(Int, attributeType)
// `C(Bool, loop)` becomes the member `column::Bool loop{};` and the descriptor `{"loop",
// &columnType<column::Bool>, offsetof(Self, loop)}`. The braces make numbers start at 0 and flags
// at false.
#define EffectConfig_COLUMNS(C) C(Int, id) C(Bool, loop) C(Bool, particle) C(Int, mountType) C(Int, modelId) \
    C(Int, audio)
// `payDollar` has the precision of a 32-bit float: 0.99 prints as 0.99, but becomes about
// 0.9900000095 as a double, so a comparison with the double 0.99 fails. `isShouldReport` is a
// number, not a flag, so its text form is 1 rather than True.
#define PayConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, pay) C(Float, payDollar) C(Int, isShouldReport)
// `name` is text here, in MapEventConfig and in AudioConfig, but a number in tables such as
// SkillConfig. `Column::get<column::Text>` finds it here and returns null there.
#define BuffConfig_COLUMNS(C) C(Int, id) C(Text, name) C(Int, skill) C(Int, type) C(Bool, loop) C(Int, effectId) \
    C(Float, time) C(Float, interval) C(Float, speed) C(Float, multspeed) C(Bool, canLogic) C(Int, attacktype) \
    C(Float, propertyvalue) C(Float, propertyvalue2) C(Bool, replace) C(Int, times) C(Bool, drugeffect) \
    C(Bool, isDebuff) C(Int, buffIcon)
// Test an `Objects` column before use, as in `if (row->reward)`, because the row may have no cell
// for it.
#define NpcTaskConfig_COLUMNS(C) C(Int, id) C(Int, title) C(Objects, finishCondition_c) C(Objects, reward) \
    C(Int, getDesc) C(Int, finishDesc) C(Int, unfinishDesc)
#define TaskConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, title) C(Int, desc) C(Int, sort)
// Comments must stay above a list: within it, the backslash would join the next line to a `//`
// comment, and the columns there would vanish. The lists of a row are separate vectors, and
// nothing here ties their lengths together, so check each length before using an index from
// another list. `normalmonsters`, `elitistmonsters` and `bossmonsters` are single strings, whose
// inner structure is left to the code that uses them.
#define MapConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, audio) C(Int, bossaudio) C(Int, bossBGM) C(Int, modelId) \
    C(Ints, poisonouses) C(Ints, events) C(Floats, eventtime) C(Ints, eventkill) C(Floats, detectinterval) \
    C(Ints, perBornCount) C(Float, w) C(Float, h) C(Int, bosseffect) C(Ints, killcount) C(Ints, existmonsters) \
    C(Ints, normalcount) C(Text, normalmonsters) C(Ints, elitistcount) C(Ints, elitistpercount) \
    C(Text, elitistmonsters) C(Ints, bosscount) C(Ints, bosspercount) C(Text, bossmonsters) C(Int, iconSprite) \
    C(Int, bossIconSprite1) C(Int, bossIconSprite2) C(Int, bossIconSprite3) C(Int, deadIcon1) C(Int, deadIcon2) \
    C(Int, deadIcon3) C(Int, cost) C(Objects, reward1) C(Objects, reward2) C(Objects, reward3) C(Ints, potcount) \
    C(Int, potid) C(Int, rewardGet) C(Int, bossnum)
// `rewards` and `rewards1` differ in type: the first is a JSON list, the second a pointer to a
// vector of integers, null if the row has no cell. Their text forms are `List<object>` and
// `List<int>`.
#define MapEventConfig_COLUMNS(C) C(Int, id) C(Text, name) C(Text, progressdesc) C(Bool, showEvent) C(Bool, showTask) \
    C(Int, type) C(Int, monsterid) C(Int, skillid) C(Float, time) C(Float, delay) C(Floats, targets) \
    C(Objects, rewards) C(Ints, rewards1) C(Floats, propertyvalues) C(Float, radius) C(Int, count) \
    C(Float, anglespeed) C(Int, effect) C(Int, subevent)
#define MapPoisonousConfig_COLUMNS(C) C(Int, id) C(Ints, times) C(Floats, radiuses) C(Float, interval) \
    C(Float, hurtRadio)
#define MapPropConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, poolType) C(Int, preLoadNum) C(Int, modelId) \
    C(Int, minNum) C(Int, expNum) C(Int, buffId) C(Int, effectId) C(Objects, skills) C(Int, sectprob) \
    C(Float, radius) C(Int, itemId) C(Float, pickedRange) C(Int, skillid) C(Ints, value) C(Float, time)
// `initial`, `skillpool` and `sect` are read in dash_upgrades.h: a dash upgrade has `initial` true
// and `skillpool` false. With `sect` 0 it suits heroes of all schools, with 2 only those of school
// 2. A `sect` left at its default of 0 therefore means all schools, not none.
#define SkillConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, times) C(Bool, passive) C(Int, detailCtr) \
    C(Bool, skillpool) C(Ints, mutualskills) C(Ints, unlockskills) C(Int, sect) C(Int, audio) C(Int, desc) \
    C(Int, icon) C(Int, influenceInfo) C(Int, skillStory) C(Bool, initial)
#define PositiveSkillConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Ints, passive) C(Float, cd) C(Float, delay) \
    C(Float, interval) C(Float, time) C(Float, radius) C(Float, targetradius) C(Int, times) \
    C(Float, reduceattackspeed) C(Int, buff) C(Ints, bullets) C(Ints, effects) C(Float, angle) C(Float, angle2) \
    C(Ints, audio) C(Int, maxmultiple) C(Int, multinternval)
// The name `posiveskills` is C++ member, column name in the file and script key in one. Another
// spelling has to be introduced in the data and in the scripts at the same time.
#define PassiveSkillConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Ints, posiveskills) C(Ints, attrtype) \
    C(Floats, attrvalue) C(Bool, issect) C(Int, icon) C(Bool, replace) C(Int, equipid)
#define MonsterSkillConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Float, cd) C(Float, delay) C(Float, interval) \
    C(Float, time) C(Int, times) C(Float, radius) C(Ints, bullet) C(Ints, effects) C(Float, angle) C(Ints, audio) \
    C(Int, monsterId) C(Ints, buffId) C(Int, preaudio) C(Float, attackDis) C(Float, moveSpeed) C(Float, moveTime) \
    C(Float, triggerDis) C(Int, count)
// `hp` is the only `Long` column of these lists. It can exceed 2147483647, where the neighbouring
// `atk` ends, so keep calculations with it in 64 bits.
#define MonsterConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, modelId) C(Bool, boss) C(Bool, elite) C(Bool, pot) \
    C(Ints, skills) C(Float, warnDis) C(Float, radius) C(Int, dieAudio) C(Int, hitaudio) C(Int, hiteffect) \
    C(Bool, dizzy) C(Int, maxNum) C(Int, ai) C(Ints, propid) C(Ints, propratio) C(Int, atk) C(Long, hp) C(Int, speed) \
    C(Int, borntype) C(Float, moveDis) C(Bool, flightunit)
#define HeroConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, schtype) C(Int, modelId) C(Int, logic) \
    C(Int, bornEffect) C(Int, defaultSkill) C(Int, skillDelay) C(Float, radius) C(Int, dieAudio) C(Int, iconSprite) \
    C(Int, professionIcon) C(Int, silhouette) C(Int, spine) C(Int, successaudio) C(Int, hitaudio) C(Int, hiteffect) \
    C(Int, dashSkill) C(Ints, skillradio) C(Ints, positiveskillradio) C(Ints, schpositiveskillradio)
#define PetConfig_COLUMNS(C) C(Int, id) C(Int, modelId) C(Int, logic) C(Ints, skills) C(Float, radius) \
    C(Int, dieAudio) C(Int, hitaudio) C(Int, ai)
#define ExpConfig_COLUMNS(C) C(Int, id) C(Int, exp)
#define LevelNameConfig_COLUMNS(C) C(Int, id) C(Int, minLevel) C(Int, midLevel) C(Int, maxLevel) C(Int, maxLevelIcon) \
    C(Ints, effect)
// The lower-case first letter is part of the name that `fileName()` returns and of the key in
// `configRes()`, so look-ups by name need exactly `levelExpConfig`.
#define levelExpConfig_COLUMNS(C) C(Int, id) C(Int, exp) C(Int, lvupBigID) C(Int, missionVar) C(Int, freeExp) \
    C(Int, freeExpMax)
// `type` is text here and in RelicConfig, but an integer in the other tables that have such a
// column.
#define AcupointConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Text, type) C(Int, acupointType) C(Int, unlockLevel) \
    C(Int, attrId) C(Int, acupointIcon) C(Int, bgDes)
#define HeroAcupointConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, professionIcon) C(Int, classType) \
    C(Int, className) C(Ints, acupointList) C(Ints, cost) C(Int, bgDes)
#define AudioConfig_COLUMNS(C) C(Int, id) C(Text, name) C(Int, type) C(Int, level) C(Bool, loop) C(Float, delay) \
    C(Int, modelId)
#define EquipmentAttConfig_COLUMNS(C) C(Int, id) C(Int, skillid) C(Int, professionClass) C(Ints, attrRed) \
    C(Int, setsId) C(Int, professionIcon) C(Int, gif) C(Int, attrGreen) C(Int, attrBlue) C(Int, attrPurple) \
    C(Int, attrOrange)
#define EnhanceConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, level) C(Int, atk) C(Int, hp) C(Int, qi) \
    C(Text, meterial)
#define SetsConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Ints, attrSets) C(Int, gif) C(Ints, equips)
#define UIResConfig_COLUMNS(C) C(Int, id) C(Text, icon)
#define ModelConfig_COLUMNS(C) C(Int, id) C(Text, bundle) C(Text, asset) C(Int, preload)
#define UIBundleConfig_COLUMNS(C) C(Int, id) C(Text, pkg) C(Text, pkgid) C(Text, bundle)
#define VideoConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Text, url) C(Int, resid) C(Int, aspecttype)
#define BulletConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, skill) C(Int, startpos) C(Int, hitbuff) \
    C(Int, ownerbuff) C(Int, hurtType) C(Float, damagemult) C(Float, delay) C(Float, anglespeed) C(Float, w) \
    C(Float, h) C(Float, radius) C(Float, radius2) C(Int, angle) C(Float, time) C(Float, time2) C(Float, speed) \
    C(Float, speed2) C(Ints, audioId) C(Int, modelId) C(Int, effectId) C(Int, triggerbullet) C(Float, interval) \
    C(Int, hiteffect) C(Int, pierce)
// The order of the columns has no bearing on the language numbers: `languageOf` picks `cn` for 2,
// `en` for 0 and `tw` for 1 by member pointer. A further language needs a column here and a case
// there. Without the case, look-ups return the id as text.
#define LanguageConfig_COLUMNS(C) C(Int, id) C(Text, cn) C(Text, en) C(Text, tw)
#define NpcConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, npcStatus) C(Int, npcTalk) C(Int, icon) C(Int, painting) \
    C(Objects, listFunction) C(Objects, listChat)
#define CityExpConfig_COLUMNS(C) C(Int, id) C(Int, exp)
#define CityBuildingConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Objects, unlockCondition_c) C(Int, painting) \
    C(Int, icon) C(Int, effect) C(Ints, subEffect) C(Text, prefix) C(Int, unlockIcon) C(Int, desc) C(Int, vaguemask)
#define DrugConfig_COLUMNS(C) C(Int, id) C(Int, desc) C(Int, costState) C(Int, useMax) C(Int, type) C(Int, typec) \
    C(Int, effectc) C(Int, period) C(Int, placeId) C(Int, drugSort) C(Int, isSpecial)
#define DrugLevelConfig_COLUMNS(C) C(Int, id) C(Ints, costDurgs)
// `show` is an integer, so scripts get a number, and in Lua 0 counts as true. Compare it with a
// number instead of testing it like a flag.
#define FurnaceConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, dungeon) C(Ints, raiseType) C(Int, furnaceDes) \
    C(Int, icon) C(Int, show)
#define FurnaceLvConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, name) C(Int, levelDes) C(Int, manaCostDown) \
    C(Int, doublePercet) C(Int, level) C(Ints, percent) C(Objects, costMeterial)
#define DrugHoleCountConfig_COLUMNS(C) C(Int, id) C(Objects, cost) C(Int, number)
#define DrugHoleEffectConfig_COLUMNS(C) C(Int, id) C(Objects, cost) C(Int, expBuff)
#define DrugBuffConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, effect) C(Int, time)
#define LvupBigGameConfig_COLUMNS(C) C(Int, id) C(Int, costState) C(Text, stateNode) C(Int, nodeNumber)
#define LvupHugeGameConfig_COLUMNS(C) C(Int, id) C(Int, max) C(Int, ballANumber) C(Int, ballBNumber) C(Int, time) \
    C(Int, number) C(Int, atkTime) C(Ints, atk) C(Int, lighting)
#define LvupHugeBallConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, gas) C(Ints, speed) C(Int, resID)
#define AlchemyConfig_COLUMNS(C) C(Int, id) C(Int, title) C(Int, produceMinID) C(Ints, produceId) \
    C(Ints, produceWeight) C(Ints, percentMeterial) C(Int, iconType) C(Objects, meterial) C(Objects, optionMeterial) \
    C(Int, dungeon) C(Int, typeName) C(Int, desc)
// `cost` is a single integer here and in MapConfig, a vector of integers in HeroAcupointConfig,
// and a JSON list in the other tables that have it.
#define SeedConfig_COLUMNS(C) C(Int, id) C(Int, plantState) C(Int, iconId) C(Int, produceNumber) C(Int, time) \
    C(Int, cost) C(Int, unlock) C(Int, desc)
#define FarmConfig_COLUMNS(C) C(Int, id) C(Objects, cost)
#define SpringConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, level) C(Ints, vars) C(Objects, cost)
#define HeadConfig_COLUMNS(C) C(Int, id) C(Int, resId)
#define ShopConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Objects, reward)
#define PowerConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Objects, cost)
// The three lists are parsed separately: access to `costItem` leaves the text of the other two as
// it is.
#define NormalConfig_COLUMNS(C) C(Int, id) C(Objects, costItem) C(Objects, costMoney) C(Objects, costLuck)
// A list with the id alone is valid. Such a row says just that the id exists, and a look-up serves
// as the test for it.
#define UpConfig_COLUMNS(C) C(Int, id)
#define StepConfig_COLUMNS(C) C(Int, id) C(Objects, cost)
#define SignConfig_COLUMNS(C) C(Int, id) C(Objects, rewards)
#define NewPlayerTaskConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, desc) C(Objects, reward)
#define GuideConfig_COLUMNS(C) C(Int, id)
#define MissionConfig_COLUMNS(C) C(Int, id) C(Int, spineId) C(Int, title) C(Int, desc) C(Int, heroNumber) \
    C(Int, seekTime)
#define RelicLvConfig_COLUMNS(C) C(Int, id) C(Int, relicId) C(Int, level) C(Int, attrId) C(Objects, cost)
#define RelicConfig_COLUMNS(C) C(Int, id) C(Int, stepNumber) C(Int, local) C(Int, classType) C(Ints, path) \
    C(Text, type) C(Int, relicIcon)
#define RelicStepConfig_COLUMNS(C) C(Int, id) C(Int, number)
#define AttrColourConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, type) C(Int, skillLink) C(Int, suitId)
#define StoreConfig_COLUMNS(C) C(Int, id) C(Int, unlock)
#define PayActivity3Config_COLUMNS(C) C(Int, id) C(Ints, groupId)
#define PayIconConfig_COLUMNS(C) C(Int, id) C(Int, icon)
#define TalkConfig_COLUMNS(C) C(Int, id) C(Ints, talkGroup)
// `Name` and `NameLocal` begin with capitals, and both C++ and Lua distinguish case, so `name`
// does not find the first.
#define TalkDetailConfig_COLUMNS(C) C(Int, id) C(Int, Name) C(Int, NameLocal) C(Int, leftSpine) C(Text, leftSkin) \
    C(Int, rightSpine) C(Text, rightSkin) C(Ints, beforeAnimate) C(Ints, afterAnimate) C(Int, talkDes)

// Calls `T` once for each pair of table and row type. `CreateConfigRes` enters the tables into
// `configRes()` in this order. For T(ExpConfig, ExpCfgItem), the macro `TABLE` takes the columns
// from `ExpConfig_COLUMNS` and defines `ExpCfgItem::allColumns()`. An entry without a list does
// not compile, but a list without an entry gives no error: its table is just not registered.
#define CONFIG_TABLES(T) \
    T(ItemConfig, ItemCfgItem) T(EffectConfig, EffectCfgItem) T(PayConfig, PayCfgItem) \
    T(BuffConfig, BuffCfgItem) T(NpcTaskConfig, NpcTaskCfgItem) T(TaskConfig, TaskCfgItem) \
    T(MapConfig, MapCfgItem) T(MapEventConfig, MapEventCfgItem) T(MapPoisonousConfig, MapPoisonousCfgItem) \
    T(MapPropConfig, MapPropCfgItem) T(SkillConfig, SkillCfgItem) T(PositiveSkillConfig, PositiveSkillCfgItem) \
    T(PassiveSkillConfig, PassiveSkillCfgItem) T(MonsterSkillConfig, MonsterSkillCfgItem) \
    T(MonsterConfig, MonsterCfgItem) T(HeroConfig, HeroCfgItem) T(PetConfig, PetCfgItem) \
    T(ExpConfig, ExpCfgItem) T(LevelNameConfig, LevelNameCfgItem) T(levelExpConfig, levelExpCfgItem) \
    T(AcupointConfig, AcupointCfgItem) T(HeroAcupointConfig, HeroAcupointCfgItem) T(AudioConfig, AudioCfgItem) \
    T(EquipmentAttConfig, EquipmentAttCfgItem) T(EnhanceConfig, EnhanceCfgItem) T(SetsConfig, SetsCfgItem) \
    T(UIResConfig, UIResCfgItem) T(ModelConfig, ModelCfgItem) T(UIBundleConfig, UIBundleCfgItem) \
    T(VideoConfig, VideoCfgItem) T(BulletConfig, BulletCfgItem) T(LanguageConfig, LanguageCfgItem) \
    T(NpcConfig, NpcCfgItem) T(CityExpConfig, CityExpCfgItem) T(CityBuildingConfig, CityBuildingCfgItem) \
    T(DrugConfig, DrugCfgItem) T(DrugLevelConfig, DrugLevelCfgItem) T(FurnaceConfig, FurnaceCfgItem) \
    T(FurnaceLvConfig, FurnaceLvCfgItem) T(DrugHoleCountConfig, DrugHoleCountCfgItem) \
    T(DrugHoleEffectConfig, DrugHoleEffectCfgItem) T(DrugBuffConfig, DrugBuffCfgItem) \
    T(LvupBigGameConfig, LvupBigGameCfgItem) T(LvupHugeGameConfig, LvupHugeGameCfgItem) \
    T(LvupHugeBallConfig, LvupHugeBallCfgItem) T(AlchemyConfig, AlchemyCfgItem) T(SeedConfig, SeedCfgItem) \
    T(FarmConfig, FarmCfgItem) T(SpringConfig, SpringCfgItem) T(HeadConfig, HeadCfgItem) \
    T(ShopConfig, ShopCfgItem) T(PowerConfig, PowerCfgItem) T(NormalConfig, NormalCfgItem) \
    T(UpConfig, UpCfgItem) T(StepConfig, StepCfgItem) T(SignConfig, SignCfgItem) \
    T(NewPlayerTaskConfig, NewPlayerTaskCfgItem) T(GuideConfig, GuideCfgItem) T(MissionConfig, MissionCfgItem) \
    T(RelicLvConfig, RelicLvCfgItem) T(RelicConfig, RelicCfgItem) T(RelicStepConfig, RelicStepCfgItem) \
    T(AttrColourConfig, AttrColourCfgItem) T(StoreConfig, StoreCfgItem) \
    T(PayActivity3Config, PayActivity3CfgItem) T(PayIconConfig, PayIconCfgItem) T(TalkConfig, TalkCfgItem) \
    T(TalkDetailConfig, TalkDetailCfgItem)
