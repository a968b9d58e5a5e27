/*
 * Finds the likely cause of a failed command by trying a fixed list of patterns on its exit code
 * and output. The first entry that fits wins, so the order of the list is part of the logic. An
 * entry may bring a fix, built from the command and its folder when the report is written; if none
 * fits, the diagnosis names just the exit code.
 */
import { stripVTControlCharacters } from 'node:util'
import { firstExecutable, installHintFor } from './installHints.ts'

export interface Diagnosis {
  diagnosis: string
  /**
   * Set for the one cause whose fix is dropped when a more precise hint about the test script
   * exists.
   */
  kind?: 'missing script'
  /** Absent where only the output itself can tell. */
  fix?(command: string, cwd: string): string
}

interface Cause extends Diagnosis {
  fits(output: string, exitCode: number): boolean
}

/** Why a command failed, by its exit code and what it printed. */
export function diagnoseCommandFailure(exitCode: number, output: string): Diagnosis {
  // Colour codes would hide words from the patterns: the m that ends "[31m" would touch EACCES,
  // and the word boundary before it would be gone.
  const text = stripVTControlCharacters(output)
  return (
    CAUSES.find((cause) => cause.fits(text, exitCode)) ?? {
      diagnosis: `command exited with a non-zero status (${exitCode}) — the cause is in the error output tail below.`,
    }
  )
}

const NO_PROGRAM = /command not found|is not recognized|\bspawn failed\b|could not determine command/i
const NOT_FOUND = 'command not found — the executable/script does not exist on PATH (or the path is wrong).'

/** The most specific first: the first that fits is the answer. */
const CAUSES: readonly Cause[] = [
  {
    // Both conditions count: a program that prints "timed out" and ends by itself has another exit
    // code, and goes on to the later causes.
    fits: (output, exitCode) => exitCode === -1 && /timed out/i.test(output),
    diagnosis: 'command timed out — the configured timeout was reached and the process was killed.',
  },
  {
    fits: (output, exitCode) => exitCode === -1 && /aborted/i.test(output),
    diagnosis: 'command was aborted by the user/host before it finished.',
  },
  {
    kind: 'missing script',
    fits: (output) => /\bmissing script\b/i.test(output),
    diagnosis: 'missing script — package.json has no script with that name.',
    fix: () => 'list the scripts in package.json and use an existing name, or use /test <cmd>.',
  },
  {
    // Code 127 is enough without any output. It must be tried before the missing file below, whose
    // message a shell can also print for a program it cannot find.
    fits: (output, exitCode) => exitCode === 127 || NO_PROGRAM.test(output),
    diagnosis: NOT_FOUND,
    fix: (command) => installHintFor(firstExecutable(command)),
  },
  {
    // The program ran and missed a file: installing the program again would not help.
    fits: (output) => /\benoent\b|no such file or directory/i.test(output),
    diagnosis: NOT_FOUND,
    fix: () => 'check every path in the command and the working directory, then retry.',
  },
  {
    // Code 126 is the shell's answer for a file that it found but could not execute.
    fits: (output, exitCode) =>
      exitCode === 126 ||
      /permission denied|\beacces\b|access is denied|operation not permitted/i.test(output),
    diagnosis: 'permission denied — the user lacks rights to run the command or access a path.',
    fix: () => 'run with elevated privileges or change the file/folder permissions, then retry.',
  },
  {
    fits: (output) =>
      /modulenotfounderror|module not found|cannot find module|\bcannot find package\b/i.test(output),
    diagnosis: 'missing dependency — a required Node/Python package is not installed.',
    fix: (_command, cwd) => `install the missing package in ${cwd} (npm install / pip install) then retry.`,
  },
  {
    fits: (output) =>
      /syntaxerror|unexpected token|parse error|unexpected end of input|is not a valid/i.test(output),
    diagnosis: 'syntax error — the command or a source file has invalid syntax.',
    fix: () => 'fix the syntax error shown in the error output tail, then retry.',
  },
  {
    fits: (output) => /eaddrinuse|address already in use/i.test(output) || saysPortInUse(output),
    diagnosis: 'port already in use — another process is listening on that port.',
    fix: () => 'stop the process holding the port or pick a different port, then retry.',
  },
  {
    // The bare word "network" fits many outputs, so this entry has to stay behind the more telling
    // ones.
    fits: (output) =>
      /econnrefused|enotfound|getaddrinfo|fetch failed|network is unreachable|\bnetwork\b/i.test(output),
    diagnosis: 'network failure — host unreachable, DNS error, or connection refused.',
    fix: () => 'check connectivity/DNS or the URL, then retry.',
  },
  {
    // Takes the -1 that no entry above has explained, so it has to come last.
    fits: (_output, exitCode) => exitCode === -1,
    diagnosis: 'command could not be started (no exit code reported).',
  },
]

/** In two steps: one pattern for it takes quadratic time on the long lines of bundled code. */
function saysPortInUse(output: string): boolean {
  return output.split('\n').some((line) => {
    const port = line.search(/port\s/i)
    // Looks from the first "port" to the end of the line: "Port 5173 is in use" fits, while "in
    // use" ahead of the port does not.
    return port >= 0 && /in use/i.test(line.slice(port))
  })
}
