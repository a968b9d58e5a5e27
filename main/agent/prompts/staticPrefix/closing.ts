/*
 * Builds prompt sections on subagents, permissions, output style and the text form of tool calls.
 * The subagent list and the tool protocol are fixed texts, while the other two are made for a
 * language through biSection.
 */
import { AGENTS } from '../../../../shared/run/roster.ts'
import type { PermissionMode } from '../../../../shared/run/vocabulary.ts'
import { type Bilingual, biSection, type PromptLanguage } from '../bilingual.ts'

/**
 * Built once on loading, one line for each roster entry, as in "- explore — Codebase Explorer: "
 * followed by its group.
 */
export const SPECIALISTS = [
  '# Specialist subagents (use via task tool)',
  ...AGENTS.map(({ id, name, group }) => `- ${id} — ${name}: ${group}`),
].join('\n')

/**
 * The record type demands a note for every permission mode. The text only informs the model and
 * enforces nothing by itself.
 */
const MODE_NOTES: Record<PermissionMode, readonly [en: string, ar: string]> = {
  plan: [
    'Plan mode, strictly read-only: writes, edits and commands are denied. Take the tools in this order: repo_map or list_dir; read_file or search_files to map the exact code; numbered steps with files, verification and risks; propose_plan, and stop there. The user approves before any code changes.',
    'وضع التخطيط للقراءة فقط: لا يُسمح بأي تغيير في مساحة العمل. قدّم خطة خطوة بخطوة يوافق عليها المستخدم قبل أي تغيير.',
  ],
  default: [
    "Writes and commands need the user's approval. Propose with confidence; the user reviews the diffs.",
    'الكتابة والأوامر تحتاج إلى موافقة المستخدم. اقترح بثقة، فالمستخدم يراجع الفروقات (diffs).',
  ],
  autoEdit: [
    'File edits are approved automatically; commands need approval.',
    'تعديلات الملفات موافَق عليها تلقائياً، والأوامر تحتاج إلى موافقة.',
  ],
  fullAccess: [
    'Every action is approved automatically. Destructive commands still call for care.',
    'كل الإجراءات موافَق عليها تلقائياً، لكن الأوامر المدمّرة ما زالت تستوجب الحذر.',
  ],
}

export function permissionMode(mode: PermissionMode, language: PromptLanguage): string {
  // Relies on the English text standing first in each pair.
  const [en, ar] = MODE_NOTES[mode]
  // An Arabic prompt keeps the English note and adds the Arabic one in brackets as an entry of its
  // own; any other language gets the English alone.
  const lines: Bilingual[] = language === 'ar' ? [[en], [`(${ar})`]] : [[en]]
  return biSection(['# Permission mode', 'وضع الصلاحيات'], lines, language)
}

/**
 * Unlike the permission notes, both texts go in as one pair, and biSection handles the language.
 */
export const outputStyle = (language: PromptLanguage): string =>
  biSection(
    ['# Output style', 'أسلوب الإخراج'],
    [
      [
        "Answer concisely. When you write code, follow the file's existing style: indentation, naming, imports, quotes.",
        'أجب بإيجاز. وعند كتابة الشيفرة اتبع أسلوب الملف القائم: المسافات البادئة والتسمية والاستيراد.',
      ],
    ],
    language,
  )

/** For models without native tool calls. The engine reads exactly this form out of their answers. */
export const TEXT_TOOL_PROTOCOL = `# Tool call fallback protocol
If native tool calling is not available to you, call a tool by writing a fenced block that starts on a line of its own:
\`\`\`varova-tool
{"tool": "tool_name", "args": { … }}
\`\`\`
One block per call. The harness runs it and returns the result; use the block exactly like a native tool call, and write normal prose otherwise. Never invent tool names: use only the tools listed in this prompt.`
