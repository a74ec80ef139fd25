# Shared by run, test and bench: installs what is missing and builds. Sourced from the project's folder.

install_packages() {
    local stamp=build/packages.txt missing
    cmp -s tools/packages.txt $stamp && return
    missing=$(comm -23 <(sort tools/packages.txt) \
        <(dpkg-query -W -f='${db:Status-Abbrev} ${Package}\n' 2>/dev/null | sed -n 's/^ii  *//p' | sort -u))
    if [ -n "$missing" ]; then
        echo "installing" $missing
        local root=
        [ "$(id -u)" = 0 ] || root=sudo
        { $root apt-get update -qq && $root env DEBIAN_FRONTEND=noninteractive \
            apt-get install -y -qq --no-install-recommends $missing; } >build/install.log 2>&1 ||
            { tail -5 build/install.log >&2; echo "the packages cannot be installed, see build/install.log" >&2; exit 1; }
    fi
    cp tools/packages.txt $stamp
}

# build FOLDER TARGETS... : as build/FOLDER, with what CMAKE_OPTIONS says. Silent when nothing is to be done.
build() {
    local folder=build/$1
    shift
    if [ ! -f $folder/build.ninja ]; then
        echo "configuring $folder"
        mkdir -p $folder
        cmake -S . -B $folder -G Ninja -DCMAKE_CXX_COMPILER_LAUNCHER=ccache $CMAKE_OPTIONS >$folder/configure.log 2>&1 ||
            { cat $folder/configure.log >&2; exit 1; }
    fi
    # The first step that is taken says so; a dry run would always want to configure anew.
    ninja $NINJAFLAGS -C $folder "$@" 2>&1 | tee $folder/build.log | {
        grep -qm 1 -E '\] (Building|Generating|Linking)' && echo "building $folder"
        cat >/dev/null
    }
    [ ${PIPESTATUS[0]} = 0 ] ||
        { grep -m 20 -E 'error|FAILED' $folder/build.log >&2; echo "see $folder/build.log" >&2; exit 1; }
}
