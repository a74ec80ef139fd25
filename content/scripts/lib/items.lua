-- Ids, names, icons and counts of items.
local Text = require "lib.text"

local Items = {
    Stones = 1, Coins = 2, Dew = 3, Insight = 4, Stamina = 5, Fortune = 6, RelicShard = 13,
    WishRibbon = 5110, Invitation = 5111, Needle = 5112,
}
--- The tab of the shop that sells a currency.
Items.shopTab = {
    [Items.Stones] = 6, [Items.Coins] = 5, [Items.Stamina] = 5, [Items.Dew] = 1, [Items.WishRibbon] = 2,
    [Items.Fortune] = 3, [Items.RelicShard] = 3,
}
Items.schools = {[2] = "sword", [3] = "thunder", [4] = "ice"}  -- pages of the components Portrait and Card
local FirstPill, LastPill = 52, 56  -- item types
local MonsterIcons = 12100  -- icon ids of monsters, by type

-- Row for items that a newer server may have, but these tables do not.
local unknown = {title = 0, quality = 0, type = 0, iconSprite = 0, desc = 0, typeName = 0}

local function row(id)
    return ItemConfig.GetInstance:GetConfigItem(id) or unknown
end

function Items.name(id) return Text.byId(row(id).title) end
function Items.quality(id) return row(id).quality end
function Items.description(id) return Text.byId(row(id).desc) end

--- Returns quality and type: "Epic · Headwear". The quality of equipment can differ from that in its row.
function Items.kindText(id, quality)
    return Text.byId(1100 + (quality or row(id).quality)) .. " · " .. Text.byId(row(id).typeName)
end

--- Returns the address of an icon in UIResConfig.
function Items.iconById(id)
    local picture = UIResConfig.GetInstance:GetConfigItem(id)
    return picture and picture.icon or "glyph://❔"
end

--- Returns the icon of an item. Pills are balls in the colour of their quality.
function Items.icon(id)
    local item = row(id)
    if item.type >= FirstPill and item.type <= LastPill then return "ui://common/PillIcon#" .. item.quality end
    return Items.iconById(item.iconSprite)
end

--- Returns the portrait of a hero for a row of HeroConfig.
function Items.heroPortrait(hero) return "ui://common/Portrait#" .. (Items.schools[hero.schtype] or "sword") end

--- Returns the icon of a monster. Monsters of one type have the same last two digits in all dungeons.
function Items.monsterIcon(id) return Items.iconById(MonsterIcons + id % 100) end

--- Returns the icon as a character for use within a text.
function Items.iconCharacter(id)
    return Items.iconById(row(id).iconSprite):sub(#"glyph://" + 1)
end

--- Returns how many of an item the player has. Stamina is not in the bag.
function Items.countOwned(id)
    if id == Items.Stamina then return PlayerDataMgr.GetInstance.mPowerNum end
    return GoodDataMgr.GetInstance:GetGoodNum(id)
end

return Items
