-- Films of VideoConfig, above everything else. They close at their end or with a tap.
local Window = require "lib.window"
local on = require "lib.on"

local Film = {Story = 1}
local window, video

local function close()
    if not window then return end
    if video then video:StopVideo() end
    Window.close(window)
    window = nil
end

function Film.play(id)
    LuaUIHelper.AddPackageByName("story")
    local view
    window, view = Window.open("story/Film")
    video = VideoComponent.CreateVideo(view, id)
    view.onClick:Add(close)
end

on("VideoOver", close)

return Film
