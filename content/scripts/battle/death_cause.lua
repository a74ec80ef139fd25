-- Whose blow felled the hero, in words for his player; nothing while he stands.
local Text = require "lib.text"
local MonsterNames = 35100  -- names of monsters by their kind; 0 is the poisoned ground, 99 the weather

return function()
    local hero = UnitMgr.GetInstance.Major
    if not hero or not hero.Die then return end
    local kind = hero.mLastHurtSkill // 10 % 100  -- casts have the number of their monster's kind and one more digit
    return Text.get("felled_by", Text.byId(MonsterNames + kind))
end
