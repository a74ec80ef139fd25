# Shared by run, test and bench: installs what is missing and builds. Sourced from the project's folder.

# What begins with a dash names no test: whoever writes it wants to know how the command is used, which its comment says.
case $0:$1 in *test:-* | *bench:-*)
    sed -n '2,/^[^#]/s/^# \?//p' "${0##*/}"
    exit
esac

trap 'exit 130' INT  # whoever interrupts a build wants to hear no more of it
mkdir -p build || exit 1
locked=$(find build -maxdepth 2 ! -writable ! -type l -print -quit)
if [ -n "$locked" ]; then
    reason=$(LC_ALL=C touch -c "$locked" 2>&1)
    reason=${reason##*: }
    echo "$locked, which belongs to $(stat -c %U "$locked"), cannot be written: ${reason:-it is protected}" >&2
    exit 1
fi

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
    mkdir -p $folder
    exec 9>$folder/lock  # two builds in one folder would spoil it
    flock -n 9 || { echo "waiting for another build of $folder"; flock 9; }
    # A folder that was moved or copied still builds where it was made.
    local made=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' $folder/CMakeCache.txt 2>/dev/null)
    if [ ! -f $folder/build.ninja ] || [ ! "$made" -ef . ]; then
        echo "configuring $folder"
        cmake --fresh -S . -B $folder -G Ninja -DCMAKE_CXX_COMPILER_LAUNCHER=ccache $CMAKE_OPTIONS >$folder/configure.log 2>&1 ||
            { cat $folder/configure.log >&2; exit 1; }
    fi
    ninja $NINJAFLAGS -C $folder "$@" 2>&1 | tee $folder/build.log | show_steps $folder
    [ ${PIPESTATUS[0]} = 0 ] ||
        { grep -m 20 -E 'error|FAILED' $folder/build.log >&2; echo "see $folder/build.log" >&2; exit 1; }
    grep 'warning:' $folder/build.log >&2
    exec 9>&-
}

# The first step that is taken says so; a dry run would always want to configure anew. A terminal also shows how many of
# them are done.
show_steps() {
    local line begun=
    while IFS= read -r line; do
        [[ $line =~ ^\[[0-9/]+\]\ (Building|Generating|Linking) ]] || continue
        [ -n "$begun" ] || echo "building $1"
        begun=yes
        [ ! -t 1 ] || printf '\r%s ' "${line%% *}"
    done
    [ -z "$begun" ] || [ ! -t 1 ] || printf '\r\033[K'
}
