/** Why a phone is refused, or why none can reach this machine. The phone's page carries the whole table. */
export const REMOTE_ERROR_TEXT = {
  INVALID_PAIRING_CODE: {
    en: 'That QR was never issued here. Scan the current QR in Settings.',
    ar: 'هذا الرمز لم يُصدر من هذا الجهاز — امسح رمز QR الحالي من الإعدادات.',
  },
  PAIRING_CODE_MALFORMED: {
    en: 'The pairing code is corrupt. Regenerate the QR in Settings.',
    ar: 'رمز الاقتران تالف — جدّد رمز QR من الإعدادات.',
  },
  PAIRING_CODE_EXPIRED: {
    en: 'This QR expired after 10 minutes. Open Settings for a fresh one.',
    ar: 'انتهت صلاحية رمز QR بعد 10 دقائق — افتح الإعدادات للحصول على رمز جديد.',
  },
  PAIRING_CODE_ALREADY_USED: {
    en: 'This QR was already used by a phone. Scan a fresh one from Settings.',
    ar: 'استُخدم هذا الرمز على هاتف آخر — امسح رمزاً جديداً من الإعدادات.',
  },
  LOCAL_ACCOUNT_MISMATCH: {
    en: 'This link belongs to another OS account. Regenerate it on this machine.',
    ar: 'هذا الرابط يخص حساب نظام آخر — جدّده من هذا الجهاز.',
  },
  DEVICE_REGISTRATION_FAILED: {
    en: 'The phone could not be registered. Check disk permissions and retry.',
    ar: 'تعذّر تسجيل الهاتف — تحقق من صلاحيات القرص وأعد المحاولة.',
  },
  MISSING_DEVICE_HEADER: {
    en: 'The phone did not identify its paired device. Re-pair from Settings.',
    ar: 'لم يرسل الهاتف معرّف الجهاز المقترن — أعد الاقتران من الإعدادات.',
  },
  DEVICE_NOT_REGISTERED: {
    en: 'This device is not paired (or was revoked). Re-pair from Settings.',
    ar: 'هذا الجهاز غير مقترن (أو أُلغي) — أعد الاقتران من الإعدادات.',
  },
  ACCOUNT_MISMATCH: {
    en: 'The paired device belongs to another OS account. Re-pair on this account.',
    ar: 'الجهاز المقترن يخص حساب نظام آخر — أعد الاقتران على هذا الحساب.',
  },
  DEVICE_TOUCH_FAILED: {
    en: 'Could not update the device record. Check disk permissions.',
    ar: 'تعذّر تحديث سجل الجهاز — تحقق من صلاحيات القرص.',
  },
  BAD_PAIRING_TOKEN: {
    en: 'The saved token was rejected. Re-scan the QR in Settings to pair again.',
    ar: 'رُفض الرمز المحفوظ — امسح رمز QR من الإعدادات لإعادة الاقتران.',
  },
  FORBIDDEN_HOST: {
    en: 'Open the link shown in Settings (same IP and port) — do not retype the address.',
    ar: 'افتح الرابط الظاهر في الإعدادات (نفس العنوان والمنفذ) — لا تكتب العنوان يدوياً.',
  },
  FORBIDDEN_ORIGIN: {
    en: 'A foreign page tried to drive the phone API. Open the QR link directly.',
    ar: 'حاولت صفحة غريبة التحكم بواجهة الهاتف — افتح رابط QR مباشرة.',
  },
  NO_LAN_ADDRESS: {
    en: 'No Wi-Fi/Ethernet address found. Put the phone and desktop on the same network.',
    ar: 'لم يُعثر على عنوان شبكة — اربط الهاتف والحاسوب بالشبكة نفسها.',
  },
  LAN_HOST_NOT_FOUND: {
    en: 'The manual LAN IP is not on this machine. Fix it in Settings → VAVEDI Remote.',
    ar: 'عنوان IP اليدوي غير موجود على هذا الجهاز — صحّحه من الإعدادات ← zurar عن بُعد.',
  },
  LAN_UNREACHABLE: {
    en: 'The desktop cannot reach its own LAN address. Check the firewall and port in Settings.',
    ar: 'لا يستطيع الحاسوب الوصول إلى عنوانه على الشبكة — تحقق من الجدار الناري والمنفذ في الإعدادات.',
  },
} as const

/**
 * Derived from the keys of the table, so a new entry is a valid code at once, and a removed or
 * renamed one stops the type check wherever it is still returned, as ACCOUNT_MISMATCH is by
 * senderFailureReason in devices.ts. DEVICE_NAME_REQUIRED, which registerDevice throws, is no key
 * here and so can't be passed as a code. The type is gone at run time: a string from outside has
 * to be checked against the table before it is treated as one.
 */
export type RemoteErrorCode = keyof typeof REMOTE_ERROR_TEXT

/**
 * Gives the English text alone; the Arabic one is reached through the table itself. The text comes
 * back as it is written, with nothing filled in, so the 10 minutes named under
 * PAIRING_CODE_EXPIRED are fixed words that have to be changed by hand if that time changes. The
 * lookup has no fallback: a code forced in by a cast finds no entry, and reading its English text
 * throws.
 */
export const remoteErrorText = (code: RemoteErrorCode): string => REMOTE_ERROR_TEXT[code].en
