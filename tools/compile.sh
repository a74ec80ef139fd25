#!/bin/sh
# Compiles through ccache, so that a second checkout takes from the cache what the first one built.
project=${0%/tools/*}
export CCACHE_BASEDIR="${CCACHE_BASEDIR:-${project%/*}}" CCACHE_NOHASHDIR=1
# A precompiled header is only cached with these.
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
# An old one would stand for the content of the new one: ccache would give what another checkout made of it.
for output; do
    case $output in *.gch) rm -f "$output" ;; esac
done
exec ccache "$@"
