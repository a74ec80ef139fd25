-- The 3D stages behind the lobby's screens. At most one is visible.
local Stage = {}
local heroModels = {}  -- stage to the hero model on it

function Stage.show(name)
    local all = SceneObject.Find("stages")
    for i = 0, all and all.transform.childCount - 1 or -1 do
        local stage = all.transform:GetChild(i).gameObject
        stage:SetActive(stage.name == name)
    end
end

--- Shows the middle of a stage at this distance from the left edge of the screen, in UI units.
function Stage.moveTo(name, x)
    local all = SceneObject.Find("stages")
    local camera = all and all.transform:Find(name .. "/camera")
    if not camera then return end
    camera = camera.gameObject:GetComponent("Camera")
    camera.center = {x / UI.Root.width, camera.center.y}
end

--- Shows the hero's model on a stage that has a place for it.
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

--- Applies the light of the lobby. Dungeons have their own.
function Stage.applyLobbyLight()
    local map = SceneObject.Find("map")
    local light = map and map:GetComponent("MapScene")
    if light then light:ShowNightAmbient(true) end
end

return Stage
