-- Returns a text that names what killed the hero, or nil while the hero is alive.
local Text = require "lib.text"
local MonsterNames = 35100  -- text ids of monster names by type; type 0 is the poisoned ground, 99 the weather

return function()
    local hero = UnitMgr.GetInstance.Major
    if not hero or not hero.Die then return end
    local kind = hero.mLastHurtSkill // 10 % 100  -- the id of a monster's skill is its type and one more digit
    return Text.get("felled_by", Text.byId(MonsterNames + kind))
end
