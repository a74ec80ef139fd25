-- What the scenes show. Of the lobby's stages one can be seen at a time, or none behind a page that fills the screen.
local Stage = {}
local heroModels = {}  -- by stage: the hero who stands there

function Stage.show(name)
    local all = SceneObject.Find("stages")
    for i = 0, all and all.transform.childCount - 1 or -1 do
        local stage = all.transform:GetChild(i).gameObject
        stage:SetActive(stage.name == name)
    end
end

--- Puts the hero's figure where the stage has room for one.
function Stage.showHero(name, hero)
    local all = SceneObject.Find("stages")
    local place = all and all.transform:Find(name .. "/hero")
    local old = heroModels[name]
    if not place or old and old.model == hero.modelId and not IsNull(old.figure) then return end
    if old and not IsNull(old.figure) then old.figure:Destroy() end
    local figure = PoolMgr.GetInstance:LoadPrefab(hero.modelId)
    heroModels[name] = {model = hero.modelId, figure = figure}
    if not figure then return end
    figure.transform:SetParent(place, false)
    figure.transform.localPosition = {0, 0, 0}
end

--- The lobby's light. Realms bring their own.
function Stage.applyLobbyLight()
    local map = SceneObject.Find("map"):GetComponent("MapScene")
    if map then map:ShowNightAmbient(true) end
end

return Stage
