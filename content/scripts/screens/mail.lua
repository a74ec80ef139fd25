-- Letters, and what lies in them.
local Items = require "lib.items"
local List = require "lib.list"
local Notice = require "lib.notice"
local Page = require "lib.page"
local Text = require "lib.text"

local Mail = Page:new{title = "mail", events = {"UpdateMails", "RefreshMails"}}

function Mail:rows()
    return List.of(MailMgr.GetInstance:GetMails(), function(letter)
        local best = letter.mMail.items.Count > 0 and letter:GetTopQuality()
        return {
            item = best and {id = best.id, count = best.num, quality = best.quality > 0 and best.quality or nil}
                or {icon = "glyph://✉"},
            name = letter.mTitle, text = letter.mSender .. " · " .. os.date("%Y-%m-%d", letter.mMail.time),
            click = function()
                Notice.ask{icon = "glyph://✉", title = letter.mTitle, text = letter.mContent, no = false}
            end,
            action = best and {text = Text.say("take"), ask = {"MailGet", {letter.mId}},
                               reason = letter.mMail.isGet ~= 0 and Text.say("done") or nil},
        }
    end)
end

function Mail:foot()
    local unread = List.of(MailMgr.GetInstance:GetNotReadMail(), function(letter) return letter.mId end)
    return {text = Text.say("letters_stay"),
            actions = {{text = Text.say("take_all"), ask = {"MailGet", unread}, reason = #unread == 0 and Text.say("nothing") or nil}}}
end

return Mail
