import type { Text } from '../../../../i18n/dictionary.ts'
import { faultText } from './ports.ts'

/** Why no phone gets in, in a line. The first three are faults of the network, the others what a phone was refused for. */
const REMOTE_ERROR_LABELS: Readonly<Record<string, Text>> = {
  NO_LAN_ADDRESS: {
    en: 'No phone-reachable network address found.',
    ar: 'لم يُعثر على عنوان شبكة يمكن للهاتف الوصول إليه.',
  },
  LAN_HOST_NOT_FOUND: {
    en: 'The selected LAN IP is not on this machine.',
    ar: 'عنوان الشبكة المختار غير موجود على هذا الجهاز.',
  },
  LAN_UNREACHABLE: {
    en: 'The desktop cannot reach its own LAN address — check the firewall/port.',
    ar: 'لا يستطيع الحاسوب الوصول إلى عنوانه على الشبكة — تحقق من الجدار الناري والمنفذ.',
  },
  BAD_PAIRING_TOKEN: {
    en: 'The phone token was rejected — re-scan the QR to pair again.',
    ar: 'رُفض رمز الهاتف — امسح رمز QR لإعادة الاقتران.',
  },
  FORBIDDEN_HOST: {
    en: 'Open the exact link shown here — do not retype the address.',
    ar: 'افتح الرابط الظاهر هنا كما هو — لا تكتب العنوان يدوياً.',
  },
  FORBIDDEN_ORIGIN: {
    en: 'A foreign page tried to drive the phone API. Open the QR link directly.',
    ar: 'حاولت صفحة غريبة التحكم بواجهة الهاتف — افتح رابط QR مباشرة.',
  },
  INVALID_PAIRING_CODE: {
    en: 'That QR was not issued here.',
    ar: 'هذا الرمز لم يُصدر من هذا الجهاز.',
  },
  PAIRING_CODE_MALFORMED: { en: 'The pairing code is corrupt.', ar: 'رمز الاقتران تالف.' },
  PAIRING_CODE_EXPIRED: {
    en: 'This QR expired after 10 minutes.',
    ar: 'انتهت صلاحية رمز QR بعد 10 دقائق.',
  },
  PAIRING_CODE_ALREADY_USED: {
    en: 'This QR was already used by a phone.',
    ar: 'استُخدم هذا الرمز على هاتف آخر.',
  },
  LOCAL_ACCOUNT_MISMATCH: {
    en: 'This link belongs to another OS account.',
    ar: 'هذا الرابط يخص حساب نظام آخر.',
  },
  DEVICE_REGISTRATION_FAILED: {
    en: 'Phone registration failed on the desktop.',
    ar: 'فشل تسجيل الهاتف على الحاسوب.',
  },
  MISSING_DEVICE_HEADER: {
    en: 'The phone did not identify its paired device.',
    ar: 'لم يرسل الهاتف معرّف الجهاز المقترن.',
  },
  DEVICE_NOT_REGISTERED: {
    en: 'This device is not paired (or was revoked).',
    ar: 'هذا الجهاز غير مقترن (أو أُلغي).',
  },
  ACCOUNT_MISMATCH: {
    en: 'The paired device belongs to another OS account.',
    ar: 'الجهاز المقترن يخص حساب نظام آخر.',
  },
  DEVICE_TOUCH_FAILED: {
    en: 'Could not update the device record.',
    ar: 'تعذّر تحديث سجل الجهاز.',
  },
}

/** Without a known code, what the service has said itself. */
export const remoteErrorText = (code: string | undefined, said: string): Text =>
  REMOTE_ERROR_LABELS[code ?? ''] ?? faultText(said)

/** What to do about it. */
export const REMOTE_TIPS: Readonly<Record<string, Text>> = {
  NO_LAN_ADDRESS: {
    en: 'Connect the phone and desktop to the same Wi-Fi/hotspot, then retry.',
    ar: 'صِل الهاتف والحاسوب بشبكة Wi-Fi أو نقطة اتصال واحدة، ثم أعد المحاولة.',
  },
  LAN_HOST_NOT_FOUND: {
    en: 'Choose one of the detected addresses above.',
    ar: 'اختر أحد العناوين المكتشفة أعلاه.',
  },
  LAN_UNREACHABLE: {
    en: 'Allow the port through Windows Firewall, then retry.',
    ar: 'اسمح للمنفذ عبر جدار حماية Windows، ثم أعد المحاولة.',
  },
}
