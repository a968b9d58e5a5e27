import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { vi } from 'vitest'
import { tempFolder } from './tempFolder.ts'

/** A repository on branch `main` with these files committed, out of reach of the developer's own git settings. */
export function gitRepo(files: Record<string, string> = {}) {
  const root = tempFolder()
  // A test that a git hook starts would otherwise work on the repository of that hook.
  for (const name of ['GIT_DIR', 'GIT_WORK_TREE', 'GIT_INDEX_FILE']) vi.stubEnv(name, undefined)
  vi.stubEnv('GIT_CONFIG_GLOBAL', '/dev/null')
  vi.stubEnv('GIT_CONFIG_NOSYSTEM', '1')

  const git = (...args: string[]) => execFileSync('git', args, { cwd: root, encoding: 'utf8', stdio: 'pipe' })
  function put(changed: Record<string, string>) {
    for (const [path, content] of Object.entries(changed)) {
      mkdirSync(dirname(join(root, path)), { recursive: true })
      writeFileSync(join(root, path), content)
    }
  }
  git('init', '-q')
  git('symbolic-ref', 'HEAD', 'refs/heads/main')
  git('config', 'user.name', 'Ada')
  git('config', 'user.email', 'ada@localhost')
  put(files)
  if (Object.keys(files).length > 0) {
    git('add', '.')
    git('commit', '-qm', 'first')
  }
  return { root, git, put, text: (path: string) => readFileSync(join(root, path), 'utf8') }
}
