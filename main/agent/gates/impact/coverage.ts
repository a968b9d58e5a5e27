import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { readFolderFile } from '../../../services/files/folderFile.ts'

/** Reading a larger report would hold up the program for longer than the tests that it saves. */
const MAX_BYTES = 16 * 1024 * 1024

/** The first that names a file is believed. */
const REPORTS: readonly [path: string, coveredIn: (text: string) => string[]][] = [
  ['coverage/coverage-final.json', withStatementsRun],
  ['coverage/coverage-summary.json', withLinesCovered],
  ['.nyc_output/coverage-final.json', withStatementsRun],
  ['coverage.xml', withLinesHit],
]

/** Tells of an absolute path whether the project's last coverage report saw tests run that file. */
export function coverageOf(root: string): (path: string) => boolean {
  for (const [path, coveredIn] of REPORTS) {
    const keys = coveredIn(reportText(root, path))
    if (keys.length === 0) continue
    const covered = new Set(keys.map((key) => placeOf(root, key).toLowerCase()))
    return (file) => covered.has(file.toLowerCase())
  }
  return () => false
}

function reportText(root: string, path: string): string {
  const file = readFolderFile(root, path, MAX_BYTES)
  return file && file.size <= MAX_BYTES ? file.bytes.toString('utf8') : ''
}

function placeOf(root: string, key: string): string {
  try {
    return key.startsWith('file://') ? fileURLToPath(key) : resolve(root, key)
  } catch {
    return key
  }
}

function withStatementsRun(text: string): string[] {
  return keysWhere(text, ({ s, statementMap }) => {
    if (!isRecord(s) || !isRecord(statementMap)) return false
    return Object.entries(s).some(([id, count]) => Number(count) > 0 && isRecord(statementMap[id]))
  })
}

function withLinesCovered(text: string): string[] {
  return keysWhere(text, ({ lines }) => isRecord(lines) && Number(lines.covered) > 0)
}

const keysWhere = (text: string, isCovered: (file: Record<string, unknown>) => boolean): string[] =>
  Object.entries(parseRecord(text) ?? {}).flatMap(([key, file]) =>
    isRecord(file) && isCovered(file) ? [key] : [],
  )

/** Cobertura's XML holds one `class` element for each file or part of one. */
function withLinesHit(text: string): string[] {
  return text.split('</class>').flatMap((part) => {
    const key = [...part.matchAll(/<class\s[^<>]*\bfilename="([^"]+)"/g)].at(-1)?.[1]
    return key && /<line\s+number="\d+"\s+hits="0*[1-9]/.test(part) ? [key] : []
  })
}
