/*
 * Puts Arabic in place of the fixed English notes in an approval request, while commands, paths
 * and other data stay as they are. requestDetail sends the text through NOTES one pattern after
 * another; the risk note is taken apart into its reasons, and reasonOf looks each of them up in
 * REASONS. Both tables have to match the English wording to the letter: a note that is reworded
 * elsewhere raises no error here but stays English. The lookarounds in the patterns tie a note to
 * its place without consuming the neighbouring text, which therefore survives the replacement.
 */
import type { ApprovalRequestEvent } from '../../shared/run/events.ts'

/** Why a command is held to be risky. One that is not in the list stays as it is. */
const REASONS = new Map([
  ['rm -rf on a system directory', 'حذف مجلد من مجلدات النظام'],
  ['rm with recursive+force targeting / or ~ or a system directory', 'حذف جذر القرص أو مجلدك أو مجلد نظام'],
  ['recursive-force rm', 'حذف مجلد بكل ما فيه دون سؤال'],
  ['recursive rm', 'حذف مجلد بكل ما فيه'],
  ['mkfs (filesystem destruction)', 'تهيئة قرص ومحو ما عليه'],
  ['dd raw write to a device', 'كتابة مباشرة على جهاز'],
  ['redirect into a block device', 'كتابة مباشرة على قرص'],
  ['fork bomb', 'أمر يتكاثر حتى يجمّد الجهاز'],
  ['chmod -R 777 on /', 'فتح القرص كله للكتابة للجميع'],
  ['chmod -R 777 on a system directory', 'فتح مجلد نظام للكتابة للجميع'],
  ['chmod 777 (world-writable)', 'فتح الملف للكتابة للجميع'],
  ['recursive chown on an absolute path', 'تغيير مالك مجلد بكل ما فيه'],
  ['piping curl into a shell', 'تشغيل ما يُنزَّل من الشبكة'],
  ['piping wget into a shell', 'تشغيل ما يُنزَّل من الشبكة'],
  ['running a downloaded script', 'تشغيل ما يُنزَّل من الشبكة'],
  ['base64-decoded payload piped into a shell', 'تشغيل أمر مخفي بترميز base64'],
  ['echo piped into a shell (obfuscated payload)', 'تشغيل أمر مخفي في نص'],
  ['eval of command substitution (obfuscation)', 'تشغيل أمر لا يظهر نصه'],
  ['eval of an expanded variable/substitution (obfuscation)', 'تشغيل أمر لا يظهر نصه'],
  ['secret file piped into a network tool (exfiltration)', 'إرسال ملف سري عبر الشبكة'],
  ['environment dump piped into a network tool (exfiltration)', 'إرسال متغيرات البيئة عبر الشبكة'],
  ['network upload of a credential file', 'رفع ملف مفاتيح إلى الشبكة'],
  ['credential path piped into a network tool', 'إرسال ملف مفاتيح عبر الشبكة'],
  ['git push --force to main/master', 'الكتابة فوق الفرع الرئيسي في المستودع البعيد'],
  ['git push --force', 'الكتابة فوق ما في المستودع البعيد'],
  ['sudo (elevated privileges)', 'تشغيل بصلاحيات المدير'],
  ['doas/pkexec (elevated privileges)', 'تشغيل بصلاحيات المدير'],
  ['wipefs (erases what makes a disk readable)', 'محو ما يجعل القرص مقروءاً'],
  ['diskpart (disk partitioning)', 'تقسيم القرص'],
  ['format a drive', 'تهيئة قرص ومحو ما عليه'],
  ['reg delete (Windows registry)', 'حذف من سجل ويندوز'],
  ['host power control', 'إيقاف الجهاز أو إعادة تشغيله'],
  ['taskkill /F on a Windows system process', 'إنهاء عملية من عمليات النظام'],
  ['taskkill /F (forced termination)', 'إنهاء عملية بالقوة'],
  ['kill -9 (SIGKILL)', 'إنهاء عملية بالقوة'],
  ['batch process kill', 'إنهاء عدة عمليات معاً'],
  ['environment-variable credential dumping', 'قراءة المفاتيح من متغيرات البيئة'],
  ['reading another process environment (credential dumping)', 'قراءة مفاتيح عملية أخرى'],
  ['keychain credential extraction', 'استخراج كلمات المرور من سلسلة المفاتيح'],
  ['fs.rmSync recursive on a root-ish path (interpreter payload)', 'حذف جذر القرص أو مجلدك'],
  ['shutil.rmtree on a root-ish path (interpreter payload)', 'حذف جذر القرص أو مجلدك'],
  ['git reset --hard (discards changes)', 'التخلي عن التغييرات غير المحفوظة في git'],
  ['git clean -f (deletes untracked files)', 'حذف الملفات التي لا يتتبعها git'],
  ['git checkout -- . (discards working tree)', 'التخلي عن التغييرات غير المحفوظة في git'],
  ['git restore . (discards working tree)', 'التخلي عن التغييرات غير المحفوظة في git'],
  ['package publish (public, hard to undo)', 'نشر حزمة للعموم، ويصعب التراجع عنه'],
  ['destructive docker cleanup', 'حذف حاويات Docker أو بياناتها'],
  ['irreversible file wipe', 'محو ملف بلا رجعة'],
  ['del /s or /q (recursive/quiet delete)', 'حذف دون سؤال'],
  ['rmdir /s (recursive delete)', 'حذف مجلد بكل ما فيه'],
  ['SQL DROP (destructive)', 'حذف جدول أو قاعدة بيانات'],
  ['SQL TRUNCATE (destructive)', 'إفراغ جدول من بياناته'],
  ['too long to be rated as a whole', 'أطول من أن يُفحص كاملاً'],
  ['feeding /dev/zero or /dev/urandom into a command', 'مدخلات لا تنتهي'],
  ['redirect overwriting a system path', 'الكتابة فوق ملف من ملفات النظام'],
  [
    'encoded payload (PowerShell -EncodedCommand / base64 pipe / hex escape) — review the decoded content first',
    'أمر مخفي بالترميز: راجع نصه الأصلي أولاً',
  ],
  ['command assembled from a variable or substitution (indirection)', 'أمر يتكوّن أثناء التشغيل'],
  ['destructive pattern behind variable/substitution indirection', 'أمر متلف يتكوّن أثناء التشغيل'],
  ['destructive pattern hidden inside an inline interpreter payload', 'أمر متلف مخفي في نص برمجي'],
])

/** What stands in a request beside its own data, as a pattern of the English text. */
const NOTES: readonly [RegExp, (...groups: string[]) => string][] = [
  [
    /^\[risk: (WARN|DANGER) — (.*)\](?=\n)/,
    (_, level, reasons = '') =>
      `${level === 'DANGER' ? 'خطر' : 'تنبيه'}: ${reasons.split('; ').map(reasonOf).join('؛ ')}`,
  ],
  [
    /(?<= — )approve to read real values; deny keeps them masked\.$/,
    () => 'اسمح لقراءة القيم الحقيقية؛ الرفض يبقيها مخفية.',
  ],
  [/(?<=\n(?:folder|\d+ bytes) → )move to trash$/, () => 'النقل إلى سلة المهملات'],
  [/(?<=\n(?:folder|\d+ bytes) → )PERMANENTLY delete$/, () => 'حذف نهائي'],
  [
    /(?<=\n)It may run code of this project \(build scripts, plugins\)\.$/,
    () => 'قد يشغّل شيفرة من هذا المشروع (برامج البناء والإضافات).',
  ],
  [
    /(?<=\n)This installs a global tool on this machine \(one time only\)\.$/,
    () => 'يثبّت هذا أداة عامة على هذا الجهاز (مرة واحدة فقط).',
  ],
  [
    /^This server changed the definition of tool\(s\) (.*) after they were approved\. .* before allowing another call\.(?=\n)/,
    (_, names = '') =>
      `غيّر هذا الخادم تعريف ما سبق أن وافقت عليه: \u2068${names}\u2069. قد يغيّر الوصف الجديد أو مخطط المدخلات ما يراه النموذج أو ما يفعله. راجع التعريف الجديد قبل السماح باستدعاء آخر.`,
  ],
  [/^(\S+) will receive this access\.$/, (_, host = '') => `سيحصل \u2068${host}\u2069 على هذا الوصول.`],
  [/(?<=:\n)\(as it was accepted before\)$/gm, () => '(كما وافقت عليه من قبل)'],
  [
    /^task budget exhausted: (\S+) spent, limit (\S+)\. .*\n\nApprove to keep going .* summary\.$/,
    (_, spent = '', limit = '') =>
      `أُنفق \u2068${spent}\u2069 من \u2068${limit}\u2069. اسمح ليتابع الوكيل بمبلغ \u2068${limit}\u2069 آخر، وسيسألك من جديد عند بلوغه. وإن رفضت فسيختم عمله بملخص لما أُنجز.`,
  ],
  [/(?<=\n)Reason:(?= .*\n.+$)/, () => 'السبب:'],
  [/(?<=\n)Installs debugpy first:/, () => 'يثبّت debugpy أولاً:'],
  [/(?<=\n)Evaluates at(?= .+:\d+: )/g, () => 'يُنفَّذ عند'],
]

/** What a request says, with the agent's own notes in the user's language. What it asks for stays as it is. */
export function requestDetail({ detail }: Pick<ApprovalRequestEvent, 'detail'>, isArabic: boolean): string {
  // The notes arrive in English already, so the patterns run for Arabic only.
  if (!isArabic) return detail
  // Each pattern works on what the ones before it have left, and one that does not match changes
  // nothing. The replacement is a function, so a "$" in an amount or a name is not read as a
  // replacement pattern. It receives the whole match first, then the groups, which is why the
  // translators skip their first parameter. "[risk: WARN — recursive rm; git push --force]"
  // becomes the word for a warning and two translated reasons; the line break after the bracket
  // stays, since it is only looked at.
  return NOTES.reduce(
    // Among commands and paths, which run from left to right, a note keeps its own direction. A blank at its end
    // would move to its far side.
    (text, [english, arabic]) => text.replace(english, (...groups) => `\u2067${arabic(...groups)}\u2069`),
    detail,
  )
}

/**
 * Takes one reason at a time. The risk note is split at "; ", so a key of REASONS that contained
 * this pair of characters could never be found.
 */
function reasonOf(reason: string): string {
  // The whole text is compared, with its case and brackets: "git push --force" and "git push
  // --force to main/master" are two entries, and neither stands in for the other.
  const known = REASONS.get(reason)
  // Reasons about an inline interpreter are known by their beginning, so whatever follows these
  // words is left out of the Arabic. The table is asked first, which lets an exact entry win over
  // this general one. Any other reason is returned in English, so the user still sees it.
  return known ?? (reason.startsWith('inline interpreter payload') ? 'برنامج مكتوب داخل الأمر نفسه' : reason)
}
