import { statSync } from 'node:fs'
import { resolve } from 'node:path'
import { PROVIDER_IDS, type ProviderId } from '../../../shared/models/providers.ts'
import { PERMISSION_MODES, type PermissionMode } from '../../../shared/run/vocabulary.ts'

export interface TaskOptions {
  /** Empty when none was given. */
  task: string
  mode: PermissionMode
  workspace: string
  provider: ProviderId
  model: string
  baseUrl: string
  apiKey: string
  /** Characters of a failed tool result that are printed. */
  maxPrint: number
  images: string[]
}

export const USAGE = `Varova CLI — headless coding agent

Usage: varova "task description" [--mode plan|default|autoEdit|fullAccess] [--workspace dir]
       [--provider openai|anthropic|openrouter|ollama|gemini|zai|deepseek|custom]
       [--model name] [--base-url url] [--api-key key]
       [--image file.png]… attach screenshots for vision models

Env: PLIMO_BASE_URL, PLIMO_API_KEY, PLIMO_MODEL, PLIMO_PROVIDER, PLIMO_MODE, VAROVA_HOME
`

/** What was typed can't be worked with. The message says all there is to say. */
export class OptionError extends Error {}

/** Each takes the next argument, whatever that is, and answers with what it sets. */
const OPTIONS = new Map<string, (value: string, options: TaskOptions) => Partial<TaskOptions>>([
  ['--mode', (value) => (value ? { mode: modeOf(value) } : {})],
  ['--workspace', (value) => ({ workspace: folderOf('--workspace', value) })],
  ['--provider', (value) => ({ provider: providerOf(value) })],
  ['--model', (model) => ({ model })],
  ['--base-url', (baseUrl) => ({ baseUrl })],
  ['--api-key', (apiKey) => ({ apiKey })],
  ['--print-cap', (value, { maxPrint }) => ({ maxPrint: Number(value) || maxPrint })],
  ['--image', (value, { images }) => ({ images: [...images, pathOf('--image', value)] })],
])

/** Whatever is no option, or the value of one, is a word of the task. */
export function readTaskArgs(args: readonly string[], env: NodeJS.ProcessEnv = process.env): TaskOptions {
  const options: TaskOptions = {
    task: '',
    mode: modeOf(env.PLIMO_MODE || 'fullAccess'),
    workspace: process.cwd(),
    provider: providerOf(env.PLIMO_PROVIDER || 'custom'),
    model: env.PLIMO_MODEL || 'gpt-4o',
    baseUrl: env.PLIMO_BASE_URL ?? '',
    apiKey: env.PLIMO_API_KEY ?? '',
    maxPrint: 400,
    images: [],
  }
  const words: string[] = []
  const rest = [...args]
  for (let arg = rest.shift(); arg !== undefined; arg = rest.shift()) {
    const read = OPTIONS.get(arg)
    if (read) Object.assign(options, read(rest.shift() ?? '', options))
    else words.push(arg)
  }
  return { ...options, task: words.join(' ').trim() }
}

/** A mistyped "plan" must not become a run that writes. */
const modeOf = (value: string) => oneOf(PERMISSION_MODES, '--mode', value)

const providerOf = (value: string) => oneOf(PROVIDER_IDS, '--provider', value)

function oneOf<T extends string>(known: readonly T[], option: string, value: string): T {
  const found = known.find((each) => each === value)
  if (found) return found
  throw new OptionError(`${option} is one of ${known.join(', ')}, not "${value}".`)
}

function pathOf(option: string, value: string): string {
  if (value) return resolve(value)
  throw new OptionError(`${option} needs a path.`)
}

function folderOf(option: string, value: string): string {
  const path = pathOf(option, value)
  if (statSync(path, { throwIfNoEntry: false })?.isDirectory()) return path
  throw new OptionError(`${option}: there is no folder ${path}.`)
}
