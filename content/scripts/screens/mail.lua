-- The player's mails and their attachments.
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"
local Widgets = require "lib.widgets"

local Mail = Page:new{title = "mail", events = {"UpdateMails", "RefreshMails"}}

function Mail:rows()
    return List.map(MailMgr.GetInstance:GetMails(), function(letter)
        local best = letter:GetTopQuality()
        local isRead = letter.mMail.isGet ~= 0
        return {
            key = letter.mId, data = letter, name = letter.mTitle,
            item = best and Price.fromRecords({best})[1] or {icon = "glyph://✉"}, text = letter.mSender,
            action = {text = Text.get(best and "take" or "put_away"), request = {"MailGet", {letter.mId}},
                      finishedText = isRead and Text.get("done")},
        }
    end)
end

function Mail:detail(row)
    local letter = row.data
    return {item = {icon = "glyph://✉", quality = 0}, name = letter.mTitle, text = letter.mContent,
            kind = letter.mSender .. " · " .. os.date("%Y-%m-%d", letter.mMail.time),
            rows = Widgets.rewardRows(Price.fromRecords(letter.mMail.items))}
end

function Mail:footer()
    local unread = List.map(MailMgr.GetInstance:GetNotReadMail(), function(letter) return letter.mId end)
    return {text = Text.get("letters_stay"),
            actions = {{text = Text.get("take_all"), request = {"MailGet", unread},
                        reason = #unread == 0 and Text.get("nothing_new")}}}
end

return Mail
