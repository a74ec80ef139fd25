return require("lib.screen").new("lobby/Loading")
