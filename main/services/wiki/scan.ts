import { createHash } from 'node:crypto'
import { lstat, open, readdir } from 'node:fs/promises'
import { extname, join } from 'node:path'

const MAX_FILES = 350
const MAX_DEPTH = 6
const MAX_BYTES = 512_000
const FILE_SNIPPET_CHARS = 2400
/** However many files are passed over, the walk comes to an end. */
const MAX_ENTRIES = 50_000

const SKIP_DIRS = new Set(
  '.git node_modules dist build out .next .nuxt .svelte-kit .venv venv env __pycache__ target vendor coverage .cache .varova .idea .vscode Pods DerivedData .gradle bin obj secrets credentials .ssh .aws .gnupg'.split(
    ' ',
  ),
)
const READABLE_EXT = new Set(
  '.ts .tsx .js .jsx .mjs .cjs .py .rb .go .rs .java .kt .kts .swift .c .h .cpp .hpp .cs .php .vue .svelte .astro .md .mdx .json .yml .yaml .toml .sql .html .css .scss .sh .ps1 .dart .lua .ex .exs .clj'.split(
    ' ',
  ),
)
const SECRET_NAME =
  /token|secret|credential|password|passwd|api[-_]?key|private[-_]?key|\.env|\.(?:pem|key|pfx|jks|p12|keystore)$|(?:^|[-_.])(?:keys?|sa|service[-_]account)(?:$|[-_.])/i

export interface FoundFile {
  /** From the workspace, with forward slashes. */
  rel: string
  path: string
  size: number
  mtimeMs: number
}

export interface WikiSourceFile extends FoundFile {
  /** How it begins, on one line. */
  head: string
}

/** Files of a project that may be shown to others, folder by folder. Links are not followed. */
export async function* walkProject(
  workspace: string,
  { maxDepth, maxBytes, takes }: { maxDepth: number; maxBytes: number; takes(name: string): boolean },
): AsyncGenerator<FoundFile> {
  let entriesLeft = MAX_ENTRIES
  yield* visit('', 0)

  async function* visit(folder: string, depth: number): AsyncGenerator<FoundFile> {
    for (const entry of await readdir(join(workspace, folder), { withFileTypes: true }).catch(() => [])) {
      if (entriesLeft-- <= 0) return
      const rel = folder ? `${folder}/${entry.name}` : entry.name
      if (entry.isDirectory()) {
        if (depth < maxDepth && !SKIP_DIRS.has(entry.name)) yield* visit(rel, depth + 1)
      } else if (entry.isFile() && takes(entry.name) && !SECRET_NAME.test(entry.name)) {
        const path = join(workspace, rel)
        const file = await lstat(path).catch(() => null)
        if (file?.isFile() && file.size <= maxBytes)
          yield { rel, path, size: file.size, mtimeMs: file.mtimeMs }
      }
    }
  }
}

/** The sources that a wiki is written from. */
export async function scanWorkspace(workspace: string): Promise<WikiSourceFile[]> {
  const files: WikiSourceFile[] = []
  let visited = 0
  const readable = walkProject(workspace, {
    maxDepth: MAX_DEPTH,
    maxBytes: MAX_BYTES,
    takes: (name) => READABLE_EXT.has(extname(name).toLowerCase()),
  })
  for await (const file of readable) {
    const head = await headOf(file.path)
    if (head !== null) files.push({ ...file, head })
    if (++visited === MAX_FILES) break
  }
  return files
}

async function headOf(path: string): Promise<string | null> {
  const file = await open(path).catch(() => null)
  try {
    const read = await file?.read(Buffer.alloc(FILE_SNIPPET_CHARS), 0, FILE_SNIPPET_CHARS, 0)
    return read ? read.buffer.toString('utf8', 0, read.bytesRead).replace(/\s+/g, ' ').trim() : null
  } catch {
    return null
  } finally {
    await file?.close()
  }
}

/** Changes with the code. */
export const codeSignature = (files: readonly WikiSourceFile[]): string =>
  createHash('sha1')
    .update(files.map(({ rel, size, mtimeMs }) => `${rel}:${size}:${mtimeMs};`).join(''))
    .digest('hex')
