return require("lib.screen"):new{component = "lobby/Loading", stage = "gate"}
