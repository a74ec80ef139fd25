-- Letters, and what lies in them.
local Kit = require "lib.kit"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Mail = Page:new{title = "mail", events = {"UpdateMails", "RefreshMails"}}

function Mail:rows()
    return List.of(MailMgr.GetInstance:GetMails(), function(letter)
        local best = letter:GetTopQuality()
        local isRead = letter.mMail.isGet ~= 0
        return {
            key = letter.mId, letter = letter, name = letter.mTitle,
            item = best and Price.ofItems({best})[1] or {icon = "glyph://✉"}, text = letter.mSender,
            action = {text = Text.say(best and "take" or "put_away"), ask = {"MailGet", {letter.mId}},
                      over = isRead and Text.say("done")},
        }
    end)
end

function Mail:detail(row)
    local letter = row.letter
    return {item = {icon = "glyph://✉", quality = 0}, name = letter.mTitle, text = letter.mContent,
            kind = letter.mSender .. " · " .. os.date("%Y-%m-%d", letter.mMail.time),
            rows = Kit.contents(Price.ofItems(letter.mMail.items))}
end

function Mail:foot()
    local unread = List.of(MailMgr.GetInstance:GetNotReadMail(), function(letter) return letter.mId end)
    return {text = Text.say("letters_stay"),
            actions = {{text = Text.say("take_all"), ask = {"MailGet", unread},
                        reason = #unread == 0 and Text.say("nothing_new")}}}
end

return Mail
