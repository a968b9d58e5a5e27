import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { toolContext } from '../../../test/support/toolContext.ts'
import { approveReadPath, maskSecretValues } from './secrets.ts'

test('only credentials outside the workspace are asked for', async () => {
  const { ctx, asked } = toolContext('/ws', { allow: false })
  expect(await approveReadPath('/ws/.env', ctx, 'read_file')).toBe(true)
  expect(await approveReadPath('/etc/hosts', ctx, 'read_file')).toBe(true)
  expect(await approveReadPath('/home/.env', { ...ctx, fullAccess: true }, 'read_file')).toBe(true)
  expect(asked).toEqual([])
  expect(await approveReadPath('/home/.env', ctx, 'read_file')).toBe(false)
  expect(asked).toMatchObject([{ kind: 'escape', payload: { path: '/home/.env' } }])
})

test('a link does not hide where it leads', async () => {
  const root = tempFolder()
  const workspace = join(root, 'ws')
  mkdirSync(workspace)
  for (const file of ['id_rsa', 'ws/.env', 'plain.txt']) writeFileSync(join(root, file), '')
  symlinkSync('../id_rsa', join(workspace, 'notes.txt'))
  symlinkSync('../plain.txt', join(workspace, 'plain.txt'))
  symlinkSync('.env', join(workspace, 'env.txt'))
  const { ctx, asked } = toolContext(workspace)
  for (const name of ['plain.txt', 'env.txt', 'notes.txt'])
    await approveReadPath(join(workspace, name), ctx, 'read_file')
  expect(asked.map(({ payload }) => payload.path)).toEqual([join(root, 'id_rsa')])
})

const MASK = '••••••MASKED'

test.each([
  ['export API_KEY=abc', `export API_KEY=${MASK}`],
  ['DB_URL = postgres://u:p@h/db\r', `DB_URL = ${MASK}\r`],
  ['//r.test/:_authToken=abc', `//r.test/:_authToken=${MASK}`],
  ['machine h login ada password abc', `machine h login ada password ${MASK}`],
  ['  password\n  abc', `  password\n  ${MASK}`],
  ['  "apiKey": "a\\"bc",', `  "apiKey": "${MASK}",`],
  ['{"id":"7","client_secret":"abc","port":1}', `{"id":"7","client_secret":"${MASK}","port":1}`],
  ['PORT=3000', 'PORT=3000'],
  ['# API_KEY=', '# API_KEY='],
  ['TOKEN= # none yet', 'TOKEN= # none yet'],
])('%s is shown as %s', (line, shown) => {
  expect(maskSecretValues(line)).toBe(shown)
})

test('a private key keeps its number of lines and nothing else', () => {
  const key = ['-----BEGIN RSA PRIVATE KEY-----', 'MIIE', 'PORT=1', '-----END RSA PRIVATE KEY-----']
  expect(maskSecretValues([...key, 'PORT=1'].join('\n')).split('\n')).toEqual([
    '-----BEGIN PRIVATE KEY (MASKED)-----',
    MASK,
    MASK,
    '-----END RSA PRIVATE KEY-----',
    'PORT=1',
  ])
  expect(maskSecretValues(`CERT="${key.join('\n')}"`)).not.toContain('MIIE')
})
