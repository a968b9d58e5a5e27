import { readdirSync } from 'node:fs'
import { folderText } from '../../files/folderFile.ts'
import { pickPython } from '../../shell/python.ts'
import { hasFile } from '../contained.ts'
import type { DevPlan } from './plan.ts'

/** How a folder's Python code is started; null when there is none. */
export async function pythonPlan(workspace: string): Promise<DevPlan | null> {
  const found = findEntry(workspace)
  if (!found) return null
  const python = (await pickPython()) ?? 'python'
  const label = `${python} ${found.runs}`
  // "-u" lets each line out at once: the address stands in one of them.
  const args = ['-u', ...found.runs.split(' '), ...(found.more ?? [])]
  return { command: python, args, label, script: label, port: found.port }
}

interface Entry {
  /** The arguments that matter, as the label shows them. */
  runs: string
  more?: string[]
  port: number
}

function findEntry(workspace: string): Entry | null {
  const first = (...names: string[]) => names.find((name) => hasFile(workspace, `${name}.py`))
  if (first('manage')) return { runs: 'manage.py runserver', more: ['8000'], port: 8000 }
  const needs = `${folderText(workspace, 'requirements.txt')}\n${folderText(workspace, 'pyproject.toml')}`
  const uses = (name: string) => new RegExp(`(?<![\\w-])${name}(?![\\w-])`, 'i').test(needs)
  const app = first('main', 'app', 'server')
  if (app && (uses('uvicorn') || uses('fastapi'))) {
    return { runs: `-m uvicorn ${app}:app`, more: ['--port', '8000'], port: 8000 }
  }
  const script = first('app', 'main', 'server', 'run')
  if (script) return { runs: `${script}.py`, port: uses('flask') ? 5000 : 8000 }
  if (!needs.trim() && !readdirSync(workspace).some((name) => /\.pyw?$/i.test(name))) return null
  return { runs: '-m http.server 8000', more: ['--bind', '127.0.0.1'], port: 8000 }
}
