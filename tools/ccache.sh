#!/bin/sh
# Runs the compiler through ccache, with paths relative to the project, so that all checkouts share one cache. CMake uses this
# script as compiler launcher.
project=${0%/tools/*}
export CCACHE_BASEDIR="${CCACHE_BASEDIR:-${project%/*}}" CCACHE_NOHASHDIR=1
# ccache caches precompiled headers only with these settings.
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
# Removes an old precompiled header before it is built again: ccache would take its content for that of the new one and return
# a result of another checkout. Without CCACHE_DEPEND, ccache would return the old one after a change of comments only, and the
# compiler would include the changed files a second time.
for output; do
    case $output in *.gch) rm -f "$output"; export CCACHE_DEPEND=1 ;; esac
done
exec ccache "$@"
