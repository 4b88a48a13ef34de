#!/bin/sh
# Writes assembly for C++: for each function of the named libraries a stand-in that jumps through a table. At first the table
# leads to LazyLibraries.cpp, which loads the library and puts the real function there.
set -e

prefixes='(av|sws|swr|curl_|archive_|pa_|snd_|spvc_)'

for library in "$@"; do
    soname=$(objdump -p "$library" | awk '$1 == "SONAME" { print $2 }')
    nm -D --defined-only "$library" | awk -v soname="$soname" '$2 ~ /[TWi]/ { sub(/@.*/, "", $3); print soname, $3 }'
done | grep -E " $prefixes" | sort -u -k2,2 | awk '
    function text(label, value) { printf "%s: .string \"%s\"\n", label, value }
    {
        library[NR] = $1
        name[NR] = $2
    }
    END {
        print "asm(R\"lazy("
        print ".text"
        for (i = 1; i <= NR; i++) {
            printf ".globl %s\n.hidden %s\n.type %s, @function\n", name[i], name[i], name[i]
            printf "%s: jmp *lazyTable+%d(%%rip)\n", name[i], (i - 1) * 8
            printf "lazyFirst%d: pushq $%d\njmp lazyResolve\n", i, i - 1
        }
        print "lazyResolve:" # the arguments of the call survive
        registers = "rax rdi rsi rdx rcx r8 r9 r10"
        count = split(registers, register, " ")
        print "subq $208, %rsp"
        for (i = 1; i <= count; i++) printf "movq %%%s, %d(%%rsp)\n", register[i], 128 + (i - 1) * 8
        for (i = 0; i < 8; i++) printf "movups %%xmm%d, %d(%%rsp)\n", i, i * 16
        print "movq 208(%rsp), %rdi\ncall lazyLoad\nmovq %rax, %r11"
        for (i = 0; i < 8; i++) printf "movups %d(%%rsp), %%xmm%d\n", i * 16, i
        for (i = 1; i <= count; i++) printf "movq %d(%%rsp), %%%s\n", 128 + (i - 1) * 8, register[i]
        print "addq $216, %rsp\njmp *%r11"

        print ".section .rodata"
        for (i = 1; i <= NR; i++) text("lazyName" i, name[i])
        for (i = 1; i <= NR; i++) if (!(library[i] in known)) text("lazyLibrary" (known[library[i]] = i), library[i])
        print ".section .data.rel, \"aw\"\n.balign 8\n.globl lazyTable, lazyNames, lazyLibraries\n.hidden lazyTable, lazyNames, lazyLibraries"
        print "lazyTable:"
        for (i = 1; i <= NR; i++) print ".quad lazyFirst" i
        print "lazyNames:"
        for (i = 1; i <= NR; i++) print ".quad lazyName" i
        print "lazyLibraries:"
        for (i = 1; i <= NR; i++) print ".quad lazyLibrary" known[library[i]]
        print ".text\n)lazy\");"
    }'
