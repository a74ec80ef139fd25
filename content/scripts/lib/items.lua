-- Items of all kinds: what they are called, how they look, how many of them the player has.
local Text = require "lib.text"

local Items = {}
local Stamina, FirstPill, LastPill = 5, 52, 56
local schools = {[2] = "sword", [3] = "thunder", [4] = "ice"}

-- What these tables do not know, though a newer server may.
local unknown = {title = 0, quality = 0, type = 0, iconSprite = 0, desc = 0, typeName = 0}

local function row(id)
    return ItemConfig.GetInstance:GetConfigItem(id) or unknown
end

function Items.name(id) return Text.byId(row(id).title) end
function Items.quality(id) return row(id).quality end
function Items.description(id) return Text.byId(row(id).desc) end

--- "Epic · Headwear". A piece of gear may be better than its kind.
function Items.kindText(id, quality)
    return Text.byId(1100 + (quality or row(id).quality)) .. " · " .. Text.byId(row(id).typeName)
end

--- The address of a picture of the tables.
function Items.iconById(id)
    local picture = UIResConfig.GetInstance:GetConfigItem(id)
    return picture and picture.icon or "glyph://❔"
end

--- Pills are balls in the colour of their quality, all others have a picture of their own.
function Items.icon(id)
    local item = row(id)
    if item.type >= FirstPill and item.type <= LastPill then return "ui://common/Orb#" .. item.quality end
    return Items.iconById(item.iconSprite)
end

--- A hero's face, from his row of the tables.
function Items.heroPortrait(hero) return "ui://common/Portrait#" .. (schools[hero.schtype] or "sword") end

--- The picture as a letter, for use within a text.
function Items.iconCharacter(id)
    return Items.iconById(row(id).iconSprite):sub(#"glyph://" + 1)
end

--- Currencies and stamina lie in the profile, everything else in the bag.
function Items.countOwned(id)
    if id == Stamina then return PlayerDataMgr.GetInstance.mPowerNum end
    return GoodDataMgr.GetInstance:GetGoodNum(id)
end

return Items
