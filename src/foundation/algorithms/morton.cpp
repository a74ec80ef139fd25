#include "foundation/algorithms/morton.h"

#include "platform/class_binding.h"

static ClassBinding<TreeTest, Component> treeTest("TreeTest", {
    {"Part1By1", &TreeTest::Part1By1},
    {"UnPartBy1", &TreeTest::UnPartBy1},
    {"Morton2", &TreeTest::Morton2},
    {"UnMorton2", &TreeTest::UnMorton2},
    {"Part1By2", &TreeTest::Part1By2},
    {"Part3D1", &TreeTest::Part3D1},
    {"UPart3D1", &TreeTest::UPart3D1},
    {"Morton3", &TreeTest::Morton3},
    {"Moton3d", &TreeTest::Moton3d},
    {"UnMoton3d", &TreeTest::UnMoton3d},
});
