/**
 * Programs that run whatever they are told, and builtins that change what the next words mean: a rule for one of them
 * would be a rule for everything.
 */
const RUNS_ANYTHING = new Set(
  `sh bash zsh dash ash ksh csh tcsh fish busybox cmd powershell pwsh
  python pypy node nodejs deno bun tsx ts-node perl ruby php lua awk gawk mawk sed tclsh osascript
  env xargs parallel sudo doas pkexec su runas exec command builtin eval source . nohup nice setsid timeout watch
  stdbuf script ssh chroot unshare flock start wsl
  psql mysql mariadb sqlite mongo mongosh ed ex vi vim nvim emacs gdb lldb debug_start debug_eval
  export declare typeset readonly set unset shopt alias enable hash trap`.split(/\s+/),
)
/** Of programs with subcommands: those that run another program, or keep a setting that does. */
const RUNS_ANYTHING_BELOW = new Set(['exec', 'x', 'dlx', 'config'])
/** Words by which a tool that only looks around runs a program, deletes or writes. */
const ACTING_WORDS: Readonly<Record<string, RegExp>> = {
  find: /^-(?:exec|ok|delete|fprint|fls)/,
  fd: /^(?:-[a-z]*x|--exec)/i,
  rg: /^--(?:pre|hostname-bin)(?:=|$)/,
  git: /^(?:-[Ox]|--(?:open-files-in-pager|output|ext-diff|upload-pack|receive-pack|exec)\b|(?:foreach|run)$)/,
  sort: /^(?:-[a-z]*o|--(?:output|compress-program)\b)/,
  tar: /^(?:-[a-z]*I|--(?:to-command|checkpoint-action|use-compress-program)\b)/,
}

/** A word that stands for itself alone: nothing in it that a shell would replace, and nothing that can't be seen. */
const PLAIN = /^[^\s\p{C}=$*?~[\]{}()!%^"'`\\]+$/u

/** Whether nobody can say today what a rule for these words, program and subcommand, would let through tomorrow. */
export function isOpenEnded([head = '', ...rest]: readonly string[], sub: string | undefined): boolean {
  const program = programName(head)
  if (!PLAIN.test(head) || RUNS_ANYTHING.has(program.replace(/(?<=[a-z])[\d.]+$/, ''))) return true
  if (
    sub !== undefined &&
    (!PLAIN.test(sub) || sub.startsWith('-') || RUNS_ANYTHING_BELOW.has(sub.toLowerCase()))
  )
    return true
  const acting = Object.hasOwn(ACTING_WORDS, program) ? ACTING_WORDS[program] : undefined
  return acting !== undefined && rest.some((word) => acting.test(word))
}

/** `/bin/RM` and `rm.exe` are `rm`. */
export const programName = (head: string): string =>
  head
    .toLowerCase()
    .replace(/^.*[\\/]/, '')
    .replace(/\.(?:exe|cmd|bat|com)$/, '')
