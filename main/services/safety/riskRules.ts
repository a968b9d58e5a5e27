/*
 * Pairs patterns for risky shell commands with a level and a reason, as data for whoever checks a
 * command; no matching happens here. The strings below and the fragments from patterns.ts are
 * pasted into the expressions once, while the module loads. The two lists overlap, and so do rules
 * within DANGER_RULES: a forced push to main fits both the main/master rule and the general
 * forced-push rule after it. The order of the entries therefore counts for a reader that stops at
 * the first match.
 */
import { INTO, line, OPTIONS, R_FLAG, RF_FLAG, SAME_STATEMENT, SYSTEM_DIRECTORY } from './patterns.ts'

export interface RiskRule {
  /**
   * Groups inside the patterns are written as `(?:…)` on purpose. A plain capturing group placed
   * ahead of a `firstLater` part would shift the numbers, and its back reference would then point
   * at the wrong text.
   */
  pattern: RegExp
  /**
   * To be read from the rule and not inferred from the list: DANGER_RULES also holds a 'warn'
   * entry, the one for forced pushes in general.
   */
  level: 'warn' | 'danger'
  reason: string
}

/**
 * A bare alternation, so it has to be wrapped in a group wherever it is pasted in; otherwise its
 * bars would split the whole pattern. `[\\/]` takes both kinds of path separator, and `\.env\b`
 * fits `.env` and `.env.local` but not `.environment`.
 */
const KEY_FILES = String.raw`\.ssh[\\/]|id_rsa|id_ed25519|\.env\b|\.netrc|\.aws[\\/]|\.git-credentials|\.npmrc`
/**
 * The wider set, for the rule about reading a file and piping it onwards. It is just as bare as
 * KEY_FILES; `firstLater` puts the group around it.
 */
const SECRET_FILES = String.raw`${KEY_FILES}|id_ecdsa|credentials\b`

/** What makes a push overwrite: the long option, its letter among others, or a plus before the branch. */
const FORCED = String.raw`(?:--?force|-[a-z]*f[a-z]*(?=\s|$)|\+[\w/])`
/**
 * The optional middle lets the flag follow `push` directly or after other words, so `git push -f`
 * and `git push origin +main` both fit. The blank required before FORCED keeps a hyphen or plus
 * inside a branch name from counting as a flag.
 */
const FORCED_PUSH = String.raw`\bgit\s+push\s(?:${SAME_STATEMENT}\s)?${FORCED}`

/**
 * The first such text further on in the statement. Left to itself, an expression tries every later one too, which on a
 * long line takes hours; a look-ahead and a reference to its group forbid that. `group` is the group's number in the
 * whole pattern.
 */
const firstLater = (what: string, group: number): string => `(?=(${SAME_STATEMENT}?(?:${what})))\\${group}`

/** Looked for also in what an interpreter or a variable hides, whatever the level. */
export const DANGER_RULES: readonly RiskRule[] = [
  danger(line`\brm\s+${OPTIONS}${RF_FLAG}\s+${SYSTEM_DIRECTORY}`, 'rm -rf on a system directory'),
  danger(line`\bmkfs\b`, 'mkfs (filesystem destruction)'),
  danger(line`\bdd\s[^\n]*of=\/dev\/`, 'dd raw write to a device'),
  danger(line`:\(\)\s*\{.*\}\s*;\s*:`, 'fork bomb'),
  danger(line`\bchmod\s+(?:-[a-z]+\s+)*777\s+\/(?!\w)`, 'chmod -R 777 on /'),
  danger(
    line`\bchmod\s+(?:${R_FLAG}\s+)*777\s+\/(?:etc|usr|bin|lib|boot|var|home)\b`,
    'chmod -R 777 on a system directory',
  ),
  danger(line`\bcurl${INTO}(?:sh|bash|zsh|dash)\b`, 'piping curl into a shell'),
  danger(line`\bwget${INTO}(?:sh|bash|zsh|dash)\b`, 'piping wget into a shell'),
  danger(
    line`\bbase64\s+(?:-[a-z]+\s+)*-d[^\n|]*\|\s*(?:sh|bash)\b`,
    'base64-decoded payload piped into a shell',
  ),
  danger(line`\becho[^\n|]*\|\s*(?:sh|bash)\b`, 'echo piped into a shell (obfuscated payload)'),
  danger(line`\beval\s*(?:\$\(|\x60\$\{|"\$\()`, 'eval of command substitution (obfuscation)'),
  danger(line`\beval\b${SAME_STATEMENT}\$`, 'eval of an expanded variable/substitution (obfuscation)'),
  danger(
    line`\b(?:cat|type|less|more|head|tail|base64)\b${firstLater(SECRET_FILES, 1)}${INTO}(?:curl|wget|nc|ncat|netcat|ssh|scp|sftp|ftp|telnet|python3?|node|perl)\b`,
    'secret file piped into a network tool (exfiltration)',
  ),
  danger(
    line`\b(?:env|printenv|set)\b${INTO}(?:curl|wget|nc|ncat|netcat|ftp|telnet)\b`,
    'environment dump piped into a network tool (exfiltration)',
  ),
  danger(
    line`\b(?:curl|wget|nc|ncat|netcat)\b${firstLater(String.raw`(?:--data|-d|-T|--upload-file)\b`, 1)}${firstLater('@', 2)}${SAME_STATEMENT}(?:${KEY_FILES})`,
    'network upload of a credential file',
  ),
  danger(
    line`(?:\.ssh[\\/]|\bid_rsa|\bid_ed25519|\.env\b|\.netrc|\.aws[\\/]|\.git-credentials|\.npmrc)${SAME_STATEMENT}\|\s*(?:curl|wget|nc|ncat|netcat|ssh)\b`,
    'credential path piped into a network tool',
  ),
  danger(
    line`(?=${FORCED_PUSH})\bgit\s+push\s${SAME_STATEMENT}\b(?:main|master)\b`,
    'git push --force to main/master',
  ),
  warn(line`\bgit\s+push\s+-[\w-]+\s[^\n]*\bmain\b|${FORCED_PUSH}`, 'git push --force'),
  danger(line`\bsudo\b`, 'sudo (elevated privileges)'),
  danger(line`\b(?:doas|pkexec)\b`, 'doas/pkexec (elevated privileges)'),
  danger(line`\bwipefs\b`, 'wipefs (erases what makes a disk readable)'),
  danger(
    line`(?:\b(?:sh|bash|zsh|dash|source)|(?:^|\s)\.)\s+(?:-\w+\s+)*["']?(?:<\(|\$\(|\x60)\s*(?:curl|wget)\b`,
    'running a downloaded script',
  ),
  danger(line`\bdiskpart\b`, 'diskpart (disk partitioning)'),
  danger(line`\bformat\s+[a-z]:`, 'format a drive'),
  danger(line`\breg\s+delete\b`, 'reg delete (Windows registry)'),
  danger(line`\b(?:shutdown|reboot|halt|poweroff)\b`, 'host power control'),
  danger(
    line`\btaskkill\s+\/f[^\n]*\/im\s+(?:system|wininit|winlogon|csrss|smss|services|lsass|svchost)(?:\.exe)?\b`,
    'taskkill /F on a Windows system process',
  ),
  danger(
    line`\b(?:env|printenv|set)\b${INTO}grep\b${SAME_STATEMENT}(?:key|token|secret|password|credential|auth)`,
    'environment-variable credential dumping',
  ),
  danger(
    line`\b(?:cat|type)\s+\/proc\/\d+\/environ\b`,
    'reading another process environment (credential dumping)',
  ),
  danger(line`\bsecurity\s+find-generic-password\b`, 'keychain credential extraction'),
  danger(
    line`\brmSync\s*\(\s*['"](?:\/\*?|~|\$HOME|\.\.?)['"][^)]*recursive\s*:\s*true`,
    'fs.rmSync recursive on a root-ish path (interpreter payload)',
  ),
  danger(
    line`\bshutil\.rmtree\s*\(\s*['"](?:\/\*?|~|\$HOME)['"]`,
    'shutil.rmtree on a root-ish path (interpreter payload)',
  ),
]

/**
 * Mostly broader forms than the danger rules: `chmod 777 /etc` fits the system-directory rule
 * above as well as the plain chmod rule here, so whoever wants the stronger level has to consult
 * DANGER_RULES too. Some are narrow on purpose: `git checkout -- .` fits, while `git checkout --
 * src/a.ts` does not, because nothing but the end of the line may follow the optional dot.
 */
export const WARN_RULES: readonly RiskRule[] = [
  warn(line`\brm\s+${OPTIONS}${RF_FLAG}\b`, 'recursive-force rm'),
  warn(line`\brm\s+${R_FLAG}\b`, 'recursive rm'),
  warn(line`\bgit\s+reset\s+--hard\b`, 'git reset --hard (discards changes)'),
  warn(line`\bgit\s+clean\s+${OPTIONS}-[a-z]*f`, 'git clean -f (deletes untracked files)'),
  warn(line`\bgit\s+checkout\s+--\s*(?:\.\s*)?(?=\n|$)`, 'git checkout -- . (discards working tree)'),
  warn(line`\bgit\s+restore\s+(?:--?\w*\s*)?\.`, 'git restore . (discards working tree)'),
  warn(line`\bchmod\s+(?:${R_FLAG}\s+)*777\b`, 'chmod 777 (world-writable)'),
  warn(line`\bchown\s+(?:${R_FLAG}\s+)+[\w.]+(?::\w*)?\s+\/`, 'recursive chown on an absolute path'),
  warn(line`\bkill\s+-9\b`, 'kill -9 (SIGKILL)'),
  warn(line`\b(?:pkill|killall)\b`, 'batch process kill'),
  warn(line`\b(?:npm|yarn|pnpm)\s+publish\b`, 'package publish (public, hard to undo)'),
  warn(
    line`\bdocker\s+(?:system\s+prune|rm\s+-f|volume\s+rm|container\s+prune)\b`,
    'destructive docker cleanup',
  ),
  warn(line`\bshred\b|\btruncate\s+-s\s*0\b`, 'irreversible file wipe'),
  warn(line`>\s*\/dev\/(?:sd|nvme|vd)[a-z]`, 'redirect into a block device'),
  warn(line`\btaskkill\s+\/f\b`, 'taskkill /F (forced termination)'),
  warn(line`\bdel\s+\/[sq]\b`, 'del /s or /q (recursive/quiet delete)'),
  warn(line`\brmdir\s+\/s\b`, 'rmdir /s (recursive delete)'),
  warn(line`\bdrop\s+(?:database|table)\b`, 'SQL DROP (destructive)'),
  warn(line`\btruncate\s+table\b`, 'SQL TRUNCATE (destructive)'),
]

/**
 * A function declaration because the lists above call it while the module loads. As a `const`
 * arrow down here it would not be initialised yet, and the import would throw.
 */
function danger(pattern: RegExp, reason: string): RiskRule {
  return { pattern, level: 'danger', reason }
}

function warn(pattern: RegExp, reason: string): RiskRule {
  return { pattern, level: 'warn', reason }
}
