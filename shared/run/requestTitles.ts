import type { ApprovalRequestEvent } from './events.ts'

/** The titles that the agent's tools give their requests. */
const TITLES = new Map([
  ['Run command', 'تشغيل أمر'],
  ['Run risky command', 'تشغيل أمر قد يضر'],
  ['Run DANGEROUS command', 'تشغيل أمر خطِر'],
  ['Create file', 'إنشاء ملف'],
  ['Edit file', 'تعديل ملف'],
  ['Overwrite UNREAD file', 'استبدال ملف لم يُقرأ'],
  ['Delete (to trash)', 'حذف (إلى سلة المهملات)'],
  ['Delete permanently', 'حذف نهائي'],
  ['Move (replace)', 'نقل مع استبدال'],
  ['Move / rename', 'نقل / إعادة تسمية'],
  ['Read a secret file outside the workspace', 'قراءة ملف سري خارج مساحة العمل'],
  ['Control the desktop', 'التحكم في سطح المكتب'],
  ['Launch application', 'تشغيل تطبيق'],
  ['Launch risky application', 'تشغيل تطبيق قد يضر'],
  ['Launch DANGEROUS application', 'تشغيل تطبيق خطِر'],
  ['Create document', 'إنشاء مستند'],
  ['Replace document', 'استبدال مستند'],
  ...['PDF', 'DOCX', 'XLSX', 'PPTX'].flatMap((format): [string, string][] => [
    [`Create ${format}`, `إنشاء ملف ${format}`],
    [`Replace ${format}`, `استبدال ملف ${format}`],
  ]),
  ['Create CSV file', 'إنشاء ملف CSV'],
  ['Replace CSV file', 'استبدال ملف CSV'],
  ['Save base64 output', 'حفظ نص Base64'],
  ['Save decoded bytes', 'حفظ ما فُكّ ترميزه'],
  ['Generate AI image', 'توليد صورة بالذكاء الاصطناعي'],
  ['Convert media', 'تحويل وسائط'],
  ['Debug program (runs it under a debugger)', 'تشغيل برنامج تحت المنقّح'],
  ['Evaluate in the debugger (may change something)', 'تنفيذ تعبير في المنقّح (قد يغيّر شيئاً)'],
  ['Install language server', 'تثبيت خادم لغة'],
  ['Start language server', 'تشغيل خادم لغة'],
  ['Save a skill', 'حفظ مهارة'],
  ['Agent question', 'سؤال من الوكيل'],
  ['Run the hooks of this folder?', 'هل تُشغَّل أوامر هذا المجلد؟'],
  ['Task budget reached — continue working?', 'بلغت المهمة ميزانيتها — هل يتابع الوكيل؟'],
])

/** The titles that name a server. Its name, in any language, keeps its own direction. */
const SERVER_TITLES: readonly [RegExp, string][] = [
  [
    /^MCP server (".*") changed a tool definition — review$/s,
    'غيّر خادم MCP \u2068$1\u2069 تعريف أداة — راجعه',
  ],
  [/^MCP server (".*") needs your input$/s, 'خادم MCP \u2068$1\u2069 يحتاج إلى إجابتك'],
  [/^Sign in at (\S+) for (".*")\?$/s, 'تسجيل الدخول في \u2068$1\u2069 من أجل \u2068$2\u2069؟'],
]

/** For titles that are not in the list. */
const KINDS = new Map([
  ['write', 'تعديل ملفات'],
  ['delete', 'حذف'],
  ['command', 'تشغيل أمر'],
  ['mcp', 'استدعاء أداة MCP'],
  ['escape', 'الوصول إلى خارج مساحة العمل'],
])

/** What a request is called in the user's language. */
export function requestTitle(
  {
    kind,
    title: asked,
    payload,
  }: Pick<ApprovalRequestEvent, 'kind' | 'title'> & Partial<Pick<ApprovalRequestEvent, 'payload'>>,
  isArabic: boolean,
): string {
  // The page tells the reason in a line of its own.
  const title = payload?.reason ? asked.replace(/ \([a-z ]+\)$/, '') : asked
  const ofServer = kind === 'mcp_elicitation' && SERVER_TITLES.find(([english]) => english.test(title))
  if (isArabic && ofServer) return title.replace(...ofServer)
  if (!isArabic || /\p{Script=Arabic}/u.test(title)) return title
  const plain = title.replace(/^\[subagent\] /, '')
  // What stands behind a colon is a name.
  const [, what = plain, name = ''] = /^([^:]+)(: .+)$/.exec(plain) ?? []
  const known = TITLES.get(what)
  const arabic = known ? known + name : (KINDS.get(kind) ?? plain)
  return plain === title ? arabic : `[وكيل فرعي] ${arabic}`
}
