#!/bin/sh
# Runs the compiler through ccache, with paths relative to the project, so that all checkouts share one cache. CMake uses this
# script as compiler launcher.
project=${0%/tools/*}
export CCACHE_BASEDIR="${CCACHE_BASEDIR:-${project%/*}}" CCACHE_NOHASHDIR=1
# Precompiled headers are built without ccache, and a checksum of the files in them stands for their content: the headers
# themselves differ in each checkout, but the objects built with them can be shared.
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_PCH_EXTSUM=1
for output; do
    case $output in *.gch)
        "$@" || exit
        # `$output.d` has the form "OUTPUT: FILE FILE \". The files in CMakeFiles only name the others by absolute paths.
        sed 's/ *\\$//; 1s/^[^ ]*://' "$output.d" | xargs md5sum | grep -v /CMakeFiles/ | cut -d ' ' -f 1 | sort |
            md5sum >"$output.sum"
        exit ;;
    esac
done
cache=$(ccache --get-config cache_dir)
mkdir -p "$cache" 2>/dev/null
[ -w "$cache" ] || export CCACHE_DIR="$project/build/ccache"  # a container may have no home folder
exec ccache "$@"
