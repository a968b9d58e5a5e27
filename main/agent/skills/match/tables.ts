/** Words in a row, as they are written. The matcher brings them into the form of its own words. */
const words = (text: string): string[] => text.trim().split(/\s+/)

/** Words that say nothing about a task. */
export const SKILL_STOPWORDS = words(`
  the a an and or but for to of in on at by from with as is are be do does did can could would should
  will this that these those it its my our your me us you please want need make create build write add
  get set new using use about into how what when where which who why any all في من على الى عن مع هذا
  هذه كيف ما لماذا يرجى اريد اعمل اصنع قم
`)

/** What can be done to anything. Such a word never finds a skill by itself. */
export const GENERIC_SKILL_VERBS = words(`
  fix fixed fixing check checked checking review reviewed reviewing verify verified verifying find
  found look looking try trying handle handled ensure improve improved change changed update updated
  show tell explain help start stop run running keep let better thing things way ways افحص تحقق راجع
  تأكد حل بحث استخدم اقم اقوم اجعل اكتب
`)

/** Words of one field each: a task about a "report" may want the skill for "pdf". */
export const SKILL_CONCEPT_GROUPS: readonly string[][] = [
  words('pdf report doc document documents docs docx تقرير تقارير مستند مستندات وثيقة وثائق'),
  words('arabic rtl عربي عربية العربية عربى'),
  words('xlsx excel spreadsheet csv sheet جدول جداول'),
  words('pptx presentation slides powerpoint عرض شرائح'),
  words('debug bug error fix issue خطأ اخطاء علة تصحيح اصلاح'),
  words('test tests testing spec pytest اختبار اختبارات'),
  words('git commit branch merge pull push فرع دمج التزام'),
  words('security audit vulnerability secure أمان حماية'),
  words('web website browser frontend site صفحة موقع'),
  words('code typescript javascript python api function كود دالة برمجة'),
  words('image photo picture صورة صور'),
  words('video media audio فيديو صوت'),
]

/** What a file in the workspace says about the work that is done there. */
export const SKILL_EXT_CONCEPTS: ReadonlyMap<string, string[]> = new Map(
  Object.entries({
    '.pdf': 'pdf document report',
    '.docx': 'docx document word',
    '.doc': 'doc document word',
    '.xlsx': 'xlsx excel spreadsheet',
    '.xls': 'xls excel spreadsheet',
    '.csv': 'csv spreadsheet',
    '.pptx': 'pptx presentation slides',
    '.md': 'docs documentation markdown',
    '.ts': 'typescript code javascript',
    '.tsx': 'typescript react code',
    '.js': 'javascript code',
    '.jsx': 'javascript react code',
    '.py': 'python code',
    '.go': 'golang code',
    '.rs': 'rust code',
    '.java': 'java code',
    '.html': 'html web frontend',
    '.css': 'css web frontend',
    '.json': 'json config data',
    '.db': 'database sql',
    '.sqlite': 'database sql',
    '.png': 'image asset',
    '.jpg': 'image asset',
    '.jpeg': 'image asset',
    '.svg': 'image asset vector',
    '.mp4': 'video media',
    '.mp3': 'audio media',
  }).map(([extension, concepts]) => [extension, words(concepts)]),
)

/** Beside these, no folder whose name begins with a dot. */
export const UNSCANNED_FOLDERS: ReadonlySet<string> = new Set(
  words('node_modules dist dist-electron build out coverage __pycache__ vendor tmp'),
)
