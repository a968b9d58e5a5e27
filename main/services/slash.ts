import { readdirSync } from 'node:fs'
import { join, parse } from 'node:path'
import type { SlashCommand } from '../../shared/bridge/agent.ts'
import { TASK_MODES, type TaskMode } from '../../shared/run/vocabulary.ts'
import { platform } from '../platform/index.ts'
import { readFolderFile } from './files/folderFile.ts'

const FILE_NAME = /^[a-z0-9][a-z0-9_-]*\.md$/
const HEAD_BYTES = 4096
const MAX_DESCRIPTION = 100

/** The user's own command files and those of a workspace, which go before them. */
export function listSlashCommands(workspace = ''): SlashCommand[] {
  const commands = new Map<string, SlashCommand>()
  for (const command of [...commandsOf('user'), ...(workspace ? commandsOf('workspace', workspace) : [])])
    commands.set(command.name, command)
  return [...commands.values()].sort((one, other) => one.name.localeCompare(other.name))
}

function commandsOf(source: SlashCommand['source'], workspace = ''): SlashCommand[] {
  const folder =
    source === 'user'
      ? join(platform().paths.dotFolder(), 'commands')
      : join(workspace, '.varova', 'commands')
  return namesIn(folder).flatMap((file) => {
    const command = { name: file.slice(0, -'.md'.length), source, path: join(folder, file) }
    const head = textOf(command, workspace, HEAD_BYTES)
    if (head === null) return []
    const description = describe(head)
    return [{ ...command, ...(description && { description }) }]
  })
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => FILE_NAME.test(name))
  } catch {
    return []
  }
}

/** The whole text of a command; empty when it cannot be read. */
const loadCommandBody = (command: SlashCommand, workspace = ''): string => textOf(command, workspace) ?? ''

/** The user's own files may be links to anywhere. Those of a workspace, which others may have made, stay inside. */
function textOf({ source, path }: SlashCommand, workspace: string, maxBytes?: number): string | null {
  const root = source === 'user' ? parse(path).root : workspace
  return readFolderFile(root, path, maxBytes)?.bytes.toString() ?? null
}

/** The first line that says something, without the marks of a heading. */
export function describe(text: string): string | undefined {
  const line = text.split(/\r?\n/).find((each) => each.trim())
  const said = line?.trim().replace(/^#{1,6}\s+/, '')
  return said && said.length > MAX_DESCRIPTION ? `${said.slice(0, MAX_DESCRIPTION - 1)}…` : said
}

/** Puts what was typed behind a command in the places that its text has for it. */
export function expandCommand(body: string, typed: string): string {
  const all = typed.trim()
  const words = all.split(/\s+/)
  return body.replaceAll('$ARGUMENTS', () => all).replace(/\$([1-9])/g, (_, place) => words[place - 1] ?? '')
}

export type SlashDispatch =
  | { kind: 'pass' }
  | { kind: 'task-mode'; command: string; taskMode: TaskMode; notice: string }
  | { kind: 'custom'; command: string; expanded: string }
  | { kind: 'unknown'; command: string; notice: string }

/** What a message means that may be a command. A path such as "/usr/bin/node" is none. */
export function dispatchSlashCommand({ raw, workspace }: { raw: string; workspace?: string }): SlashDispatch {
  const [, name, typed = ''] = /^\/([a-z0-9][a-z0-9_-]*)(?:\s+(.*))?$/i.exec(raw.trim()) ?? []
  if (!name) return { kind: 'pass' }
  const command = name.toLowerCase()
  const taskMode = TASK_MODES.find((mode) => mode === command)
  if (taskMode) return { kind: 'task-mode', command, taskMode, notice: SWITCHED[taskMode] }
  const expanded = expandedCommand(command, typed, workspace)
  return expanded === null
    ? { kind: 'unknown', command, notice: unknown(command) }
    : { kind: 'custom', command, expanded }
}

/** The text of a command with its arguments; null when there is no such command, or nothing in it. */
export function expandedCommand(name: string, typed: string, workspace = ''): string | null {
  const found = listSlashCommands(workspace).find((command) => command.name === name)
  const body = found ? loadCommandBody(found, workspace) : ''
  return body.trim() ? expandCommand(body, typed) : null
}

const SWITCHED: Record<TaskMode, string> = {
  build: `Switched to BUILD mode — full access, apply then verify with tests (persists for this session).
تم التبديل إلى وضع البناء — تنفيذ كامل مع التحقق بالاختبارات (يستمر لهذه الجلسة).`,
  plan: `Switched to PLAN mode — read-only: produce the step-by-step plan (plan.md + propose_plan); edits/commands are denied (persists for this session).
تم التبديل إلى وضع الخطة — قراءة فقط: قدّم خطة تنفيذ (plan.md + propose_plan) دون تعديل الملفات (يستمر لهذه الجلسة).`,
  debug: `Switched to DEBUG mode — debugging protocol + automatic post-fix test loop (persists for this session).
تم التبديل إلى وضع تصحيح الأخطاء — بروتوكول تشخيص + حلقة اختبارات تلقائية بعد الإصلاح (يستمر لهذه الجلسة).`,
  review: `Switched to REVIEW mode — read-only review; a structured review report is produced at the end (persists for this session).
تم التبديل إلى وضع المراجعة — قراءة فقط مع تقرير مراجعة منظم في نهاية التشغيل (يستمر لهذه الجلسة).`,
}

const unknown = (
  command: string,
) => `Unknown command /${command} — nothing was sent to the model. Type /help for the available commands. If you meant a file path, drop the leading "/" or rephrase.
أمر غير معروف /${command} — لم يُرسل شيء إلى النموذج. اكتب /help لعرض الأوامر المتاحة. إن كان المقصود مسار ملف فاحذف الشرطة المائلة أو أعد الصياغة.`
