import { readFile, realpath } from 'node:fs/promises'
import type { DebugProtocol } from '@vscode/debugprotocol'
import type { Inspector } from './inspector.ts'

/** Sets the breakpoints of one file, whether it is loaded yet or not. */
export async function setBreakpoints(
  { source: { path = '' }, breakpoints = [] }: DebugProtocol.SetBreakpointsArguments,
  inspector: Inspector,
): Promise<DebugProtocol.SetBreakpointsResponse['body']> {
  const text = await readFile(path, 'utf8').catch(() => null)
  const lines = text === null ? 0 : text.split('\n').length
  const urlRegex = urlPattern([path, await realpath(path).catch(() => path)])
  for (const { line, condition } of breakpoints) {
    await inspector
      .send('Debugger.setBreakpointByUrl', { lineNumber: line - 1, urlRegex, condition })
      // The same line may be named twice.
      .catch(() => {})
  }
  return { breakpoints: breakpoints.map(({ line }) => ({ line, verified: line <= lines })) }
}

/**
 * The addresses under which Node.js may know a file. Its two kinds of modules spell them differently, so every
 * character counts as it is and encoded.
 */
function urlPattern(paths: readonly string[]): string {
  const spelled = [...new Set(paths)].map((path) => [...path.replaceAll('\\', '/')].map(eitherWay).join(''))
  return `^file:///?(?:${spelled.join('|')})(?:\\?.*)?$`
}

function eitherWay(character: string): string {
  if (/[\w/.-]/.test(character)) return character === '.' ? '\\.' : character
  const encoded = [...Buffer.from(character)].map(
    (byte) => `%${byte.toString(16).toUpperCase().padStart(2, '0')}`,
  )
  return `(?:${character.replace(/[\\^$*+?()[\]{}|]/, '\\$&')}|${encoded.join('')})`
}
