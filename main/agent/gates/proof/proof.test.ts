/*
 * Takes packages through building, saving, rendering and checking, with real files in temporary
 * folders and a real key. The first three tests start from sealed, which makes new folders and a
 * new key at each call. The second and third then change a text, a file or a variable and look at
 * the verdict or grade that follows. The last works on the key file alone.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { buildProofPackage, saveProofPackage } from './build.ts'
import { sha256 } from './hash.ts'
import { keyIdOf, loadSigningKey, publicKeyB64Of } from './key.ts'
import { proofToMarkdown } from './markdown.ts'
import { verifyProofPackage } from './verify.ts'

/** A run that changed one file, made one and deleted one, sealed and saved. */
async function sealed() {
  const [home, workspace] = [tempFolder(), tempFolder()]
  const [changed, made, gone] = ['price.js', 'new.js', 'gone.js'].map((name) => join(workspace, name)) as [
    string,
    string,
    string,
  ]
  // The third file is never written, yet it has a hash from before, which is how a deleted file
  // looks to the builder.
  writeFileSync(changed, 'after')
  writeFileSync(made, 'made')
  const key = loadSigningKey(home)
  const proof = await buildProofPackage(
    {
      durationMs: 12.4,
      task: { kind: 'chat', prompt: 'fix it, the password=hunter2hunter2' },
      model: { provider: 'custom', model: 'm' },
      workspace,
      verdict: 'proven',
      gates: { redGreen: 'ok', mutationGate: 'killed-enough', fakeTests: 'clean', regressions: 'none' },
      beforeHashes: new Map([
        [changed, sha256('before')],
        [made, ''],
        [gone, sha256('gone')],
      ]),
      touchedFiles: [changed, made, gone, changed],
      commands: [{ command: 'npm test', exitCode: 0 }],
      tests: { runs: [{ phase: 'green', command: 'node -e 0', exitCode: 0, at: '' }], regressions: [] },
      mutation: null,
      fakeTests: null,
      claimAudit: { total: 3, unsupported: 1, claims: [] },
      critic: null,
    },
    key,
  )
  const file = await saveProofPackage(proof, join(home, 'proofs'))
  // Reads the saved file anew at each call; change edits the raw text before it is parsed.
  const load = (change = (text: string) => text) => JSON.parse(change(readFileSync(file, 'utf8')))
  return { home, workspace, changed, key, proof, load }
}

test('a package tells what became of each file, and keeps no secret', async () => {
  const { proof, load } = await sealed()
  // Four touched paths give three entries, since one is listed twice, in the order of first
  // mention.
  expect(proof.fingerprint.files).toMatchObject([
    { path: 'price.js', status: 'modified', shaBefore: sha256('before'), shaAfter: sha256('after') },
    { path: 'new.js', status: 'added', shaBefore: null, bytesAfter: 4 },
    { path: 'gone.js', status: 'missing-at-verify', shaAfter: null },
  ])
  expect(JSON.stringify(load())).not.toContain('hunter2')
  // Of 3 claims 1 is unsupported, which leaves 2/3.
  expect(proofToMarkdown(proof)).toMatch(
    /^## ✅ Varova Proven Change — PROVEN\n[\s\S]*\| Claim audit \| 2\/3 claims evidenced \|[\s\S]*\$ npm test {2}→ {2}exit 0/,
  )
})

test('a package holds as long as neither it nor the files are changed', async () => {
  const { workspace, changed, load } = await sealed()
  const verify = (change?: (text: string) => string) => verifyProofPackage(load(change), { workspace })
  // Two files are checked, not three, because the deleted one has no hash to compare. Nobody
  // vouches for a key made a moment ago, hence 'embedded-only'.
  expect(await verify()).toMatchObject({ verdict: 'valid', filesChecked: 2, authenticity: 'embedded-only' })
  expect(await verify((text) => text.replace('"proven"', '"failed"'))).toMatchObject({
    verdict: 'signature-invalid',
    signatureValid: false,
  })
  // The re-run takes place only because the package records a test run with exit code 0, which the
  // 3 then contradicts.
  const rerunTestCommand = 'exit 3'
  expect(await verifyProofPackage(load(), { workspace, rerunTestCommand })).toMatchObject({
    verdict: 'rerun-mismatch',
    rerun: { exitCode: 3 },
  })

  writeFileSync(changed, 'after!')
  const drifted = await verify()
  expect(drifted).toMatchObject({ verdict: 'drifted', drift: [{ path: 'price.js' }] })
  expect(drifted.detail).toContain('TREE DRIFTED: 1/2 file(s) no longer match the proof (price.js)')
  // Without a workspace the changed file goes unnoticed and the signature alone decides.
  expect(await verifyProofPackage(load())).toMatchObject({ verdict: 'valid', filesChecked: 0 })
})

test('a key is graded by whoever vouches for it', async () => {
  const { home, key, load } = await sealed()
  const grade = async () => (await verifyProofPackage(load())).authenticity
  vi.stubEnv('VAROVA_VERIFY_PUB', publicKeyB64Of(key))
  expect(await grade()).toBe('trusted')
  // The first variable still vouches for the key, so the grade below also shows that a release key
  // outranks a trusted one.
  const released = join(home, 'release.pub')
  writeFileSync(released, `${publicKeyB64Of(key)}\n`)
  vi.stubEnv('VAROVA_RESOURCES', released)
  expect(await grade()).toBe('release')
})

test('only a key that is missing or useless is replaced', () => {
  const home = tempFolder()
  const path = join(home, 'proof-ed25519.pem')
  const id = () => keyIdOf(publicKeyB64Of(loadSigningKey(home)))
  const first = id()
  expect(id()).toBe(first)
  // This text is no PEM, so the next load makes a new key and writes it over the file.
  writeFileSync(path, 'torn')
  expect(id()).not.toBe(first)
  // Any fault but a missing file: the key may be whole.
  rmSync(path)
  // A folder in the key's place makes the read fail with an error other than that of a missing
  // file, and loadSigningKey passes it on.
  mkdirSync(path)
  expect(() => loadSigningKey(home)).toThrow('EISDIR')
})
