/*
 * Checks which commands and written files make a preview candidate, and what that candidate then
 * starts in a given workspace.
 */
import { expect, test } from 'vitest'
import { previewOfCommand, previewOfFile, previewStart } from './previewCandidate.ts'

// In a chain, a later part can count: the tests alone give nothing, but the build after them does.
test.each([
  ['npm run dev', 'npm'],
  ['pnpm build', 'npm'],
  ['python3 -m http.server 8000', 'python'],
  ['go run .', 'go'],
  ['npm test', undefined],
  ['npm install vite', undefined], // maintenance, though it names a server
  ['npm test && npm run build', 'npm'],
  ['ls', undefined],
])('what the command %j can be looked at with: %s', (command, runtime) => {
  expect(previewOfCommand(command, '/w')).toEqual(runtime ? { kind: 'dev', runtime, ws: '/w' } : null)
})

test.each([
  ['site/index.html', { kind: 'static', target: '/w/site' }],
  ['index.html?v=1', { kind: 'static', target: '/w' }],
  ['/tmp/x/index.html', { kind: 'static', target: '/tmp/x' }],
  ['D:\\x\\index.html', { kind: 'static', target: 'D:/x' }],
  ['about.html#top', { kind: 'static', target: '/w/about.html' }], // its folder may have no start page
  ['src/App.tsx', { kind: 'dev', runtime: 'npm' }],
  ['notes.md', null],
])('what starts for the written file %j', (path, start) => {
  // Null for a file with nothing to show, which both checks below pass through.
  const candidate = previewOfFile(path, '/w')
  expect(candidate && previewStart(candidate, '/w')).toEqual(start)
  // A candidate holds only for the workspace it was found in, even when its path is absolute.
  expect(candidate && previewStart(candidate, '/other')).toBe(null)
})
