# Functions that install missing packages and build, for other scripts. Source this file in the project's folder.

# ./test, ./bench and ./package have no options: any argument that begins with a dash, such as --help, prints the comment at their
# top.
case $0:$1 in *test:-* | *bench:-* | *package:-*)
    sed -n '2,/^[^#]/s/^# \?//p' "${0##*/}"
    exit
esac

trap 'exit 130' INT  # Ctrl+C ends the script silently, not only the build
mkdir -p build || exit 1
locked=$(find build -maxdepth 2 ! -writable ! -type l -print -quit)
if [ -n "$locked" ]; then
    reason=$(LC_ALL=C touch -c "$locked" 2>&1)
    reason=${reason##*: }
    echo "cannot write $locked (owner $(stat -c %U "$locked")): ${reason:-write-protected}" >&2
    exit 1
fi

# install_packages: installs the packages of tools/packages.txt that are missing.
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
            { tail -5 build/install.log >&2; echo "cannot install the packages, see build/install.log" >&2; exit 1; }
    fi
    cp tools/packages.txt $stamp
}

# build FOLDER TARGETS...: builds the targets in build/FOLDER, which CMake configures with CMAKE_OPTIONS. Prints nothing when
# they are up to date.
build() {
    local folder=build/$1
    shift
    mkdir -p $folder
    exec 9>$folder/lock  # two builds at a time would damage the folder
    flock -n 9 || { echo "waiting for another build of $folder"; flock 9; }
    # CMake's cache holds absolute paths: a moved or copied project must be configured anew.
    local configured_for=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' $folder/CMakeCache.txt 2>/dev/null)
    if [ ! -f $folder/build.ninja ] || [ ! "$configured_for" -ef . ]; then
        echo "configuring $folder"
        cmake --fresh -S . -B $folder -G Ninja -DCMAKE_CXX_COMPILER_LAUNCHER=ccache $CMAKE_OPTIONS >$folder/configure.log 2>&1 ||
            { cat $folder/configure.log >&2; exit 1; }
    fi
    ninja $NINJAFLAGS -C $folder "$@" 2>&1 | tee $folder/build.log | show_progress $folder
    [ ${PIPESTATUS[0]} = 0 ] ||
        { grep -m 20 -E 'error:|undefined reference|^FAILED' $folder/build.log >&2; echo "see $folder/build.log" >&2; exit 1; }
    grep 'warning:' $folder/build.log >&2
    exec 9>&-
}

# show_progress FOLDER: reads ninja's output and prints "building FOLDER" at the first real build step; a terminal also shows
# the number of finished steps.
show_progress() {
    local line started=
    while IFS= read -r line; do
        [[ $line =~ ^\[[0-9/]+\]\ (Building|Generating|Linking) ]] || continue
        [ -n "$started" ] || echo "building $1"
        started=yes
        [ ! -t 1 ] || printf '\r%s ' "${line%% *}"
    done
    [ -z "$started" ] || [ ! -t 1 ] || printf '\r\033[K'
}
