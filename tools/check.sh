#!/bin/bash
# Rules of the code that the compiler does not know. Prints every line that breaks one.
cd "$(dirname "$0")/.." || exit 1
bad=0

# A room includes those before it in this list, never those after it.
rooms=(platform foundation config assets net flow ui lobby battle services startup scenes)
for ((i = 0; i < ${#rooms[@]}; i++)); do
    later=$(IFS='|'; echo "${rooms[*]:i+1}|renderer")
    grep -rnE "^#include \"($later)/" "src/${rooms[i]}" && { echo "  ${rooms[i]} must not include a later room"; bad=1; }
done
grep -rnE '^#include "' src/renderer | grep -vE '#include "(platform|renderer)/' && { echo "  renderer reads platform alone"; bad=1; }

# Inside the battle a header includes itself and what stands in a line above it. A .cpp may look everywhere.
floors=(core 'ai buffs crowd effects passives' 'map models' bullets skills monster_skills run units 'camera_mgr hud' game_mgr)
for ((i = 0; i < ${#floors[@]}; i++)); do
    for room in ${floors[i]}; do
        others=$(printf '%s\n' ${floors[*]:i} | grep -vx "$room" | paste -sd '|')
        find src/battle -path "src/battle/$room.h" -o -path "src/battle/$room/*.h" | xargs -r grep -HnE "^#include \"battle/($others)[/.]" &&
            { echo "  headers of battle/$room must not include this"; bad=1; }
    done
done

# g++ 12 frees texts and captures twice when a ?:, a brace or a capturing lambda stands in a co_yield line.
grep -rnE '^[^/]*co_yield.*(\?|\{|")' src --include=*.cpp --include=*.h | grep -v '\[this\]' &&
    { echo "  a co_yield line holds only names, numbers and plain calls"; bad=1; }
exit $bad
