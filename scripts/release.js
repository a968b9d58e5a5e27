// `npm run release -- "What is new"`: the files of an update feed, to be put on a server as they are.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { ensureBuild, ensurePackages } from './setup.js'

ensurePackages()
await ensureBuild()

const { version } = JSON.parse(readFileSync('package.json', 'utf8'))
const file = `varova-${version}.tgz`
rmSync('dist/release', { recursive: true, force: true })
mkdirSync('dist/release')

// The packages are in `dist/` already.
const parts = [
  'bin',
  'dist/cli',
  'dist/code',
  'dist/documents',
  'dist/main',
  'dist/page',
  'resources',
  'package.json',
]
const { status } = spawnSync('tar', ['-czf', `dist/release/${file}`, ...parts], { stdio: 'inherit' })
if (status !== 0) process.exit(1)

const archive = readFileSync(`dist/release/${file}`)
const release = {
  version,
  notes: process.argv.slice(2).join(' '),
  file,
  size: archive.length,
  sha512: createHash('sha512').update(archive).digest('hex'),
}
writeFileSync('dist/release/latest.json', `${JSON.stringify(release, null, 2)}\n`)
process.stdout.write(`dist/release/ holds version ${version}\n`)
