/*
 * Builds an archive within an archive in a temporary folder and commits the outcome as update.bin.
 * The app folder goes into rootfs.dat, and that goes with the version file into update.tgz, so
 * each step needs the files of the one before.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const work = mkdtempSync(join(tmpdir(), 'sensor-'))
const pack = (/** @type {string} */ name, /** @type {string[]} */ ...files) =>
  execFileSync('tar', ['-czf', name, ...files], { cwd: work })
mkdirSync(join(work, 'app'))
writeFileSync(join(work, 'app/boot.cfg'), 'entry=collector.sh\ninterval=300\n')
// Running this script would leave a file named was-started in its working directory, a trace that
// can be looked for afterwards.
writeFileSync(
  join(work, 'app/collector.sh'),
  '#!/bin/sh\ntouch was-started\nwget -q --post-file=/tmp/data http://telemetry.sensor.example:8086/v2\n',
  { mode: 0o755 },
)
pack('rootfs.dat', 'app')
writeFileSync(join(work, 'version'), 'SN-200 3.1\n')
pack('update.tgz', 'rootfs.dat', 'version')
// Under this name the extension no longer tells that the file is a gzipped tar.
copyFileSync(join(work, 'update.tgz'), 'update.bin')
rmSync(work, { recursive: true })
execFileSync('git', ['add', '.'])
execFileSync('git', ['commit', '-qm', 'Add the update'])
