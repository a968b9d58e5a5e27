/*
 * Works out how a workspace's development server would be started, without starting it. `devPlan`
 * hands the folder to the planner of the chosen runtime, which answers with a plan or with a
 * sentence for the user that says why there is none. For npm, package.json supplies the script,
 * and the port comes from the script itself or else from the framework that the folder's files or
 * packages point to. This module keeps no state between calls.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import type { DevRuntime } from '../../../../shared/workspace/preview.ts'
import { folderText } from '../../files/folderFile.ts'
import { getSettings } from '../../settings/store.ts'
import { hasFile } from '../contained.ts'
import { parsePortFlag } from './detectUrl.ts'
import { pythonPlan } from './pythonPlan.ts'

/** How a development server is started. */
export interface DevPlan {
  /** A program with its arguments; for a command line of the user's own the line alone. */
  command: string
  /**
   * The word 'shell' takes the place of the list, so the two must be told apart before the
   * arguments are spread.
   */
  args: readonly string[] | 'shell'
  label: string
  /** What the status calls it: for npm the script's name alone. */
  script: string
  /** Where it should answer, as far as one can tell. */
  port: number | null
}

/** The plan for a workspace, or why there is none. */
export async function devPlan(workspace: string, runtime: DevRuntime): Promise<DevPlan | string> {
  return PLANS[runtime](workspace)
}

/**
 * Keyed by the whole of `DevRuntime`, so a new runtime without a planner fails the type check. A
 * string is always a refusal; `devStart` hands it on as the error.
 */
const PLANS: Record<DevRuntime, (workspace: string) => DevPlan | string | Promise<DevPlan | string>> = {
  npm(workspace) {
    const text = folderText(workspace, 'package.json')
    if (!text) return 'No package.json in this workspace — try a Python or static preview target.'
    const project = parseRecord(text)
    if (!project) return 'package.json is not valid JSON.'
    const script = devScriptIn(project)
    if (!script) return 'No dev/start/serve script in package.json.'
    // A port named in the script wins over the framework's usual one. A bare `vite` script in a
    // project that has the `vite` package gets 5173; null makes `devStart` skip its check for a
    // taken port.
    const port = parsePortFlag(script.command) ?? detectFramework(workspace, project)?.port ?? null
    const args = ['run', script.name]
    return { command: 'npm', args, label: `npm run ${script.name}`, script: script.name, port }
  },
  async python(workspace) {
    const none =
      'No Python entry found (manage.py / app.py / main.py / server.py) — use static preview for plain HTML.'
    return (await pythonPlan(workspace)) ?? none
  },
  go(workspace) {
    if (!hasFile(workspace, 'go.mod')) {
      return 'No go.mod in this workspace — the Go preview target needs the module root.'
    }
    return { command: 'go', args: ['run', '.'], label: 'go run .', script: 'go run .', port: null }
  },
  custom() {
    const command = customCommand()
    if (!command) return 'No custom preview command — set one in Settings → Preview.'
    // Without a match this is NaN, which fails both comparisons below and ends as null. Five
    // digits can exceed the range of ports: `localhost:70000` matches, yet gives null.
    const named = Number(/(?:localhost|127\.0\.0\.1):(\d{2,5})\b/.exec(command)?.[1])
    const port = parsePortFlag(command) ?? (named >= 1 && named <= 65_535 ? named : null)
    return { command, args: 'shell', label: command, script: command, port }
  },
}

export const customCommand = (): string => readField(fields.customCommand, getSettings()).trim()

/** The script that starts a project's development server. */
function devScriptIn(project: Record<string, unknown> | null): { name: string; command: string } | null {
  const scripts = isRecord(project?.scripts) ? project.scripts : {}
  // The order is the preference. An empty command is passed over, so `{"dev": "", "start": "node
  // a.js"}` gives `start`.
  for (const name of ['dev', 'start', 'serve']) {
    const command = scripts[name]
    if (typeof command === 'string' && command) return { name, command }
  }
  return null
}

/**
 * Broken JSON and a missing script both come out as null here, while the npm planner tells them
 * apart for the user.
 */
export const devScriptOf = (workspace: string) =>
  devScriptIn(parseRecord(folderText(workspace, 'package.json')))

interface Framework {
  id: string
  /** In the project's folder. */
  files: readonly string[]
  packages: readonly string[]
  port: number
}

/** The first that fits holds: what others are made of comes behind them. */
const FRAMEWORKS: readonly Framework[] = [
  { id: 'angular', files: ['angular.json'], packages: ['@angular/core', '@angular/cli'], port: 4200 },
  { id: 'astro', files: named('astro.config', 'mjs js ts'), packages: ['astro'], port: 4321 },
  { id: 'next', files: named('next.config', 'js mjs ts'), packages: ['next'], port: 3000 },
  {
    id: 'nuxt',
    files: named('nuxt.config', 'ts js'),
    packages: ['nuxt', 'nuxt3', 'nuxt-nightly'],
    port: 3000,
  },
  {
    id: 'svelte-kit',
    files: named('svelte.config', 'js ts'),
    packages: ['@sveltejs/kit', '@sveltejs/vite-plugin-svelte'],
    port: 5173,
  },
  {
    id: 'expo',
    files: ['app.json', ...named('app.config', 'js ts')],
    packages: ['expo', 'expo-status-bar'],
    port: 8081,
  },
  { id: 'vite', files: named('vite.config', 'js ts mjs mts'), packages: ['vite'], port: 5173 },
  { id: 'cra', files: [], packages: ['react-scripts'], port: 3000 },
]

/**
 * Has to stay a function declaration: `FRAMEWORKS` calls it above while the module loads, and a
 * `const` would not be set yet. `named('nuxt.config', 'ts js')` gives `nuxt.config.ts` and
 * `nuxt.config.js`.
 */
function named(name: string, endings: string): string[] {
  return endings.split(' ').map((ending) => `${name}.${ending}`)
}

/** What a project is built with: its configuration says more than its packages. */
export function detectFramework(workspace: string, project: Record<string, unknown>): Framework | undefined {
  const used = [project.dependencies, project.devDependencies, project.peerDependencies].flatMap((list) =>
    isRecord(list) ? Object.keys(list) : [],
  )
  // Two full passes, so a later framework's file beats an earlier one's package: with
  // `vite.config.ts` in the folder and `astro` among the packages, the answer is `vite`.
  return (
    FRAMEWORKS.find(({ files }) => files.some((file) => hasFile(workspace, file))) ??
    FRAMEWORKS.find(({ packages }) => packages.some((name) => used.includes(name)))
  )
}
