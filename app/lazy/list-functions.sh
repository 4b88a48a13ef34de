#!/bin/sh
# Lists the functions of the named libraries for StandIns.S. Data isn't among them: a program that uses a library's
# variable is linked with that library as usual.
set -e

# Not what the libraries have from others.
prefixes='(av|sws|swr|curl_|gnutls_|archive_|pa_|snd_|spvc_|XRR|XTest|dvdnav_|DVD|ifo)'

for library in "$@"; do
    soname=$(objdump -p "$library" | awk '$1 == "SONAME" { print $2 }')
    nm -D --defined-only "$library" | awk '$2 ~ /[Ti]/ { sub(/@.*/, "", $3); print $3 }' | grep -E "^$prefixes" | sort -u |
        sed "s/.*/function &, $soname/"
done
