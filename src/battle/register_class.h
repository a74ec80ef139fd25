#pragma once

/// Where the behaviour trees of monsters make themselves known. There are none before there is a battle.
struct RegisterClass {
    static void RegisterFuncs() {}
};
