# Joins INI files: each section appears once, with its lines in the order in which they came.
BEGIN { printf "\xef\xbb\xbf" }
{ sub(/\r$/, ""); sub(/^\xef\xbb\xbf/, "") }
/^\[.*\]$/ { section = $0; if (!(section in lines)) { order[++count] = section; lines[section] = "" } next }
/^;/ || /^$/ { next }
{ lines[section] = lines[section] $0 "\n" }
END { for (i = 1; i <= count; i++) printf "%s\n%s\n", order[i], lines[order[i]] }
