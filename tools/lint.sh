#!/bin/bash
# Checks rules of the code that the compiler does not know, and prints every line that breaks one.
cd "$(dirname "$0")/.." || exit 1
bad=0

# Modules from the lowest to the highest: each may include only those before it. No module includes the renderer.
modules=(platform foundation config assets net flow ui lobby battle services startup scenes)
for ((i = 0; i < ${#modules[@]}; i++)); do
    forbidden=$(IFS='|'; echo "${modules[*]:i+1}|renderer")
    grep -rnE "^#include \"($forbidden)/" "src/${modules[i]}" &&
        { echo "  ${modules[i]} must not include a higher module"; bad=1; }
done
grep -rnE '^#include "' src/renderer | grep -vE '#include "(platform|renderer)/' &&
    { echo "  renderer may include only platform"; bad=1; }

# Layers of the battle, from the lowest to the highest: the rows of the table in docs/architecture.md. A header may include its
# own folder and lower layers, but neither higher layers nor other folders of its layer. A .cpp file may include any of them.
mapfile -t layers < <(sed -n '/^## Battle$/,/^##* /s/^| \(`[^|]*`\) |.*/\1/p' docs/architecture.md | tr -d '`')
((${#layers[@]})) || { echo "docs/architecture.md has no table with the layers of the battle"; bad=1; }
for ((i = 0; i < ${#layers[@]}; i++)); do
    for module in ${layers[i]}; do
        forbidden=$(printf '%s\n' ${layers[*]:i} | grep -vx "$module" | paste -sd '|')
        find src/battle -path "src/battle/$module.h" -o -path "src/battle/$module/*.h" |
            xargs -r grep -HnE "^#include \"battle/($forbidden)[/.]" &&
            { echo "  headers of battle/$module must not include this"; bad=1; }
    done
done

# Scripts run in the middle of most C++ functions, so records that they can use live until the end of the frame: see makeRecord().
bound=$(grep -rhoE 'ClassBinding<[A-Za-z_:]+' src | sed 's/.*[<:]//' | sort -u | paste -sd '|')
grep -rnE "make_shared<(([a-z]+::)*($bound|[A-Za-z]*CfgItem|Row)|msg::[A-Za-z]+)>" src &&
    { echo "  create objects that scripts can use with makeRecord"; bad=1; }

# g++ 12 destroys temporaries of a co_yield expression twice: texts, captures, and what stands in ?: or braces.
grep -rnE '^[^/]*co_yield.*(\?|\{|")' src --include=*.cpp --include=*.h | grep -v '\[this\]' &&
    { echo "  a co_yield line may hold only names, numbers and plain calls"; bad=1; }

# Texts that have one line for each row or node may be longer: tables, also those in pages, and behaviour trees.
LC_ALL=C.UTF-8 grep -rnE '^.{131}' --include=*.{cpp,h,lua,sh,md} --exclude=*_trees.cpp \
    README.md benches content docs src tests tools | grep -vE '^[^:]*\.md:[0-9]+: *\|' &&
    { echo "  lines may have at most 130 columns"; bad=1; }
exit $bad
