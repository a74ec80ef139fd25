-- Films of VideoConfig, above everything else. They close at their end or with a tap.
local Timer = require "lib.timer"
local Window = require "lib.window"
local subscribe = require "lib.subscribe"

local Video = {Story = 1}
local subtitles = {[Video.Story] = {[0] = "Quiet", [3] = "Noise", [6] = "Broom"}}  -- below the picture, from these seconds on
local window, video

local function close()
    if not window then return end
    if video and not IsNull(video) then video:StopVideo() end  -- whoever signs out takes it away
    Window.close(window)
    window, video = nil, nil
end

function Video.play(id)
    close()
    LuaUIHelper.AddPackageByName("story")
    local shown, view = Window.open("story/Film", nil, {Escape = close, Enter = close, Space = close})
    window = shown
    view.onClick:Add(close)
    for second, word in pairs(subtitles[id] or {}) do
        Timer.after(second, function()
            if window == shown and not IsNull(view) then view:GetChild("words").url = "ui://story/" .. word end
        end)
    end
    video = VideoComponent.CreateVideo(view, id)
    if not video then close() end
end

subscribe("VideoOver", close)

return Video
