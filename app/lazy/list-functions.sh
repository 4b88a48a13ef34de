#!/bin/sh
# Lists the functions of the named libraries for StandIns.S. Data isn't among them: a program that uses a library's
# variable is linked with that library as usual.
set -e

# Not what the libraries have from others.
prefixes='(av|sws|swr|curl_|gnutls_|archive_|pa_|snd_|spvc_|XRR|XTest|dvdnav_|DVD|ifo)'

nm -D --defined-only "$@" | awk '$2 ~ /[Ti]/ { sub(/@.*/, "", $3); print "function " $3 }' | grep -E "^function $prefixes" | sort -u
