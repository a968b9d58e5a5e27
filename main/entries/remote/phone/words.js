/** Each text in English and Arabic. */
const WORDS = /** @type {const} */ ({
  noCode: [
    'This link has no pairing code. Scan the fresh QR from Settings.',
    'هذا الرابط بلا رمز اقتران — امسح رمز QR الجديد من الإعدادات.',
  ],
  unreachable: [
    'Cannot reach the desktop — same Wi-Fi/hotspot? Check the firewall and port.',
    'تعذّر الوصول إلى الحاسوب — نفس شبكة الواي فاي؟ تحقق من الجدار الناري والمنفذ.',
  ],
  waiting: ['Waiting for pairing…', 'بانتظار الاقتران…'],
  working: ['Working…', 'جارٍ العمل…'],
  idle: ['Idle — send a task from your phone.', 'خامل — أرسل مهمة من هاتفك.'],
  connecting: ['Connecting…', 'جارٍ الاتصال…'],
  placeholder: ['Message VAVEDI…', 'راسل VAVEDI…'],
  send: ['Send', 'إرسال'],
  stop: ['Abort', 'إيقاف'],
  approve: ['Approve once', 'اسمح مرة'],
  deny: ['Deny', 'رفض'],
})

/** What a request is about. */
const KINDS = new Map([
  ['write', 'كتابة'],
  ['delete', 'حذف'],
  ['command', 'أمر'],
  ['escape', 'خارج المجلد'],
  ['doom_loop', 'تكرار'],
])

/**
 * Read once when the module loads, so say() and kindName() keep to one language until the page is
 * loaded again. A tag that begins with "ar" counts, in either case: "ar-EG" gives true, and
 * say('send') takes index 1, 'إرسال', while "en-US" gives false and index 0, 'Send'.
 * kindName('write') then gives 'كتابة' or plain 'write'.
 */
export const isArabic = /^ar/i.test(navigator.language)

/** @param {keyof typeof WORDS} key */
export const say = (key) => WORDS[key][isArabic ? 1 : 0]

/** @param {string} kind */
export const kindName = (kind) => (isArabic && KINDS.get(kind)) || kind
