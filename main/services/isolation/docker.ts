/*
 * Runs commands in Docker containers through its command line client. `run` first sees to the
 * image, building it if needed, then starts a container that mounts the given folder at `/work`
 * and is removed when it ends. `health` only asks whether the engine answers, and builds nothing.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { platform } from '../../platform/index.ts'
import { type IsolationProfile, inOneStream, notRun, runRedacted } from './profile.ts'

/**
 * The image is looked up by this tag alone, so a changed `DOCKERFILE` does not reach a machine
 * that already has an image under it.
 */
const IMAGE_TAG = 'varova-isol:latest'
const DOCKERFILE = [
  'FROM node:20-bookworm-slim',
  'RUN apt-get update && apt-get install -y --no-install-recommends python3 python3-pip python3-venv git ca-certificates ripgrep && rm -rf /var/lib/apt/lists/*',
  'RUN ln -sf /usr/bin/python3 /usr/local/bin/python',
  'WORKDIR /work',
  'CMD ["bash"]',
].join('\n')

const ASK_TIMEOUT_MS = 15_000
const BUILD_TIMEOUT_MS = 420_000

interface Call {
  cwd?: string
  timeoutMs?: number
  signal?: AbortSignal | undefined
}

/** The client finds its engine by the user's own environment, of which the container sees nothing. */
const docker = (args: string[], call: Call = {}) =>
  runRedacted('docker', args, {
    cwd: platform().paths.home(),
    timeoutMs: ASK_TIMEOUT_MS,
    env: process.env,
    ...call,
  })

/** A container of its own for each command. */
export const dockerProfile: IsolationProfile = {
  async health(signal) {
    // Asking for the server's version makes the client contact the engine; the client's own
    // version would prove nothing about it.
    const { output, exitCode, ended } = await docker(['version', '--format', '{{.Server.Version}}'], {
      signal,
    })
    const version = output.trim()
    if (exitCode === 0 && version !== '')
      return { available: true, detail: `docker engine ${version.slice(0, 20)} reachable` }
    // Here the client itself could not be run. Below, it ran but got no usable answer from the
    // engine.
    if (ended === 'failed')
      return {
        available: false,
        detail: `docker not runnable: ${version}`,
        hint: 'install Docker Desktop / dockerd',
      }
    return {
      available: false,
      detail: `docker CLI failed: ${version.slice(-160)}`,
      hint: 'install Docker Desktop / dockerd and ensure your user is in the docker group',
    }
  },

  async run({ command, folder, timeoutMs, networkMode, signal }) {
    // A build has its own limit of 420 seconds, so a first run can take far longer than
    // `timeoutMs`.
    const fault = await ensureIsolationImage(signal)
    if (fault !== null)
      return notRun('docker:image', `ISOLATION IMAGE UNAVAILABLE: ${fault}\nCommand NOT executed.`)

    // The random name keeps parallel runs apart and lets `docker kill` find this container later.
    const name = `varova-isol-${randomUUID()}`
    const args = ['run', '--rm', '--name', name]
    // Any mode other than `bridge` ends up without a network.
    args.push('--network', networkMode === 'bridge' ? 'bridge' : 'none')
    args.push('--cpus', '2', '--memory', '2g')
    // On Windows `C:\work\app` becomes `C:/work/app:/work`.
    args.push('-v', `${resolve(folder).replaceAll('\\', '/')}:/work`, '-w', '/work', '-e', 'CI=1')
    args.push(IMAGE_TAG, 'bash', '-lc', inOneStream(command))
    const { output, exitCode, ended } = await docker(args, { cwd: folder, timeoutMs, signal })
    // Only the client has ended then: the container would work on in the user's folder.
    if (ended === 'timeout' || ended === 'abort') await docker(['kill', name])
    // A command that exits with an error has still run; `ran` is false only when the client
    // failed.
    return { ran: ended !== 'failed', output, exitCode, via: `docker:${IMAGE_TAG}:${networkMode}` }
  },
}

/** Builds the image when it is missing, which takes minutes. Null when it is there, else why not. */
async function ensureIsolationImage(signal: AbortSignal | undefined): Promise<string | null> {
  // Any failure leads to a build, also an unreachable engine; the build then fails too and
  // supplies the reason.
  if ((await docker(['image', 'inspect', IMAGE_TAG], { signal })).exitCode === 0) return null
  // This folder is the build context, so the user's project is not sent to the engine.
  const folder = join(platform().paths.userData(), 'isol')
  try {
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'Dockerfile'), DOCKERFILE)
  } catch (error) {
    return `image build error: ${messageOf(error)}`
  }
  const built = await docker(['build', '-t', IMAGE_TAG, folder], {
    cwd: folder,
    timeoutMs: BUILD_TIMEOUT_MS,
    signal,
  })
  // The end of the output is kept, where a failed build tells its error.
  return built.exitCode === 0 ? null : `image build failed: ${built.output.slice(-240)}`
}
