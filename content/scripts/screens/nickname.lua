-- A new player gives himself a name.
local Text = require "lib.text"

local NickName = {}

function NickName:show()
    if self.window then return end
    self.window = UI.Window()
    self.window.contentPane = UI.Package.Create("lobby", "NickName")
    self.window:Show()
    local view, ok = self.window.contentPane, self.window.contentPane:GetChild("ok")
    ok.onClick:Add(function()
        local name = view:GetChild("name").text
        if name == "" then return end
        ok.waiting = true
        SceneMgr.GetInstance:SendMsg(ESceneEvent.CreateName, {name})
    end)
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent.NickNameFail, function()
        ok.waiting = false
        view:Fill{problem = Text.say("name_taken")}
    end, self)
end

function NickName:close()
    if not self.window then return end
    NotifyMgr.GetInstance:UnLuaMsg(GameEvent.NickNameFail, self)
    self.window:Dispose()
    self.window = nil
end

return NickName
