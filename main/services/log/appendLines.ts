import { closeSync, fstatSync, openSync, readSync, writeFileSync } from 'node:fs'

/** Appends whole lines to a file. A line that a kill or a full disk has torn is ended first: it swallows none of these. */
export function appendLines(path: string, lines: string): void {
  const file = openSync(path, 'a+', 0o600)
  try {
    writeFileSync(file, (endsInLine(file) ? '' : '\n') + lines)
  } finally {
    closeSync(file)
  }
}

function endsInLine(file: number): boolean {
  const { size } = fstatSync(file)
  const last = Buffer.alloc(1)
  return size === 0 || readSync(file, last, 0, 1, size - 1) === 0 || last.toString() === '\n'
}
