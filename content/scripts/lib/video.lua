-- Plays videos of VideoConfig above all screens. A video closes at its end or with a click.
local Timer = require "lib.timer"
local Window = require "lib.window"
local subscribe = require "lib.subscribe"

local Video = {Story = 1}
-- Video id to subtitles, by the second at which they appear.
local subtitles = {[Video.Story] = {[0] = "Subtitle1", [3] = "Subtitle2", [6] = "Subtitle3"}}
local window, video

local function close()
    if not window then return end
    if video and not IsNull(video) then video:StopVideo() end  -- after signing out the player no longer exists
    Window.close(window)
    window, video = nil, nil
end

function Video.play(id)
    close()
    LuaUIHelper.AddPackageByName("video")
    local shown, view = Window.open("video/VideoWindow", nil, {Escape = close, Enter = close, Space = close})
    window = shown
    view.onClick:Add(close)
    for second, subtitle in pairs(subtitles[id] or {}) do
        Timer.after(second, function()
            if window == shown and not IsNull(view) then view:GetChild("words").url = "ui://video/" .. subtitle end
        end)
    end
    video = VideoComponent.CreateVideo(view, id)
    if not video then close() end
end

subscribe("VideoOver", close)

return Video
