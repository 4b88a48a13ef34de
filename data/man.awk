# Makes the manual page of docs/using.md: its chapter about the command line, which --help prints too.
BEGIN {
    print ".TH VANTOREL 1\n.SH NAME\nvantorel \\- play films, music and discs"
    print ".SH SYNOPSIS\n.B vantorel\n[switches] names...\n.SH DESCRIPTION"
}
/^## / { isWanted = $0 == "## The command line"; next }
!isWanted || /^$/ || /^\|---/ || /^\| switch/ { next }
{ gsub(/\\/, "\\e"); gsub(/-/, "\\-"); gsub(/`/, "") }
/^\|/ { split($0, cells, / *\| */); print ".TP\n.B " cells[2] "\n" cells[3]; next }
{ sub(/^vantorel \[switches\] NAMES... /, ""); print }
END {
    print ".SH FILES\n.TP\n.I ~/.config/vantorel/VTLCfg.ini\nthe settings"
    print ".SH SEE ALSO\nThe help that the player\\(aqs menu opens has the keys and the mouse."
}
