// Stand-ins for the functions of the listed libraries, one for each line "function NAME". A stand-in jumps to the place that
// its entry names: at first to lazyResolve, after the first call to the function itself. The layout of an entry is that of
// LazyLibraries.cpp.

.macro function name:req
    .text
    .globl \name
    .hidden \name
    .type \name, @function
\name:
    leaq entry\@(%rip), %r11
    jmp *(%r11)

    .data
entry\@:
    .quad lazyResolve, name\@

    .section .rodata.str1.1, "aMS", @progbits, 1
name\@: .string "\name"
.endm

// The entry is in %r11. Every register that may hold an argument has its value back when the function is entered.
// https://gitlab.com/x86-psABIs/x86-64-ABI section 3.2.3
    .text
    .type lazyResolve, @function
lazyResolve:
    .cfi_startproc
    subq $200, %rsp
    .cfi_adjust_cfa_offset 200
    .set place, 0
    .irp register, rax, rdi, rsi, rdx, rcx, r8, r9
    movq %\register, place(%rsp)
    .set place, place + 8
    .endr
    .irp number, 0, 1, 2, 3, 4, 5, 6, 7
    movups %xmm\number, 64 + 16 * \number(%rsp)
    .endr

    movq %r11, %rdi
    call lazyLoad
    movq %rax, %r11

    .irp number, 0, 1, 2, 3, 4, 5, 6, 7
    movups 64 + 16 * \number(%rsp), %xmm\number
    .endr
    .set place, 0
    .irp register, rax, rdi, rsi, rdx, rcx, r8, r9
    movq place(%rsp), %\register
    .set place, place + 8
    .endr
    addq $200, %rsp
    .cfi_adjust_cfa_offset -200
    jmp *%r11
    .cfi_endproc

#include LAZY_FUNCTIONS

    .section .note.GNU-stack, "", @progbits
