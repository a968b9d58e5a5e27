import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import { addTexts } from '../../../i18n/dictionary.ts'
import mcp from '../../../i18n/tables/mcp.json'

addTexts(mcp)

export const EYEBROW: Bilingual = { en: '01 / MCP SERVERS', ar: '٠١ / خوادم MCP' }

export const PLATE = {
  caption: { en: 'PLATE 01 / CONNECTION PLATE', ar: 'اللوحة ٠١ / لوحة الاتصال' },
  connected: { en: 'connected', ar: 'متصل' },
  servers: { en: 'servers', ar: 'الخوادم' },
  tools: { en: 'tools', ar: 'الأدوات' },
} satisfies Record<string, Bilingual>

export const RESTARTS: Bilingual = { en: '{n} auto-restarts', ar: '{n} إعادات تشغيل تلقائية' }
export const RESTARTING: Bilingual = {
  en: 'Crashed — auto-restart {n}/3 (backoff)…',
  ar: 'تعطّل — إعادة تشغيل تلقائية {n}/3 (بعد مهلة)…',
}
export const UNKNOWN: Bilingual = { en: 'unknown', ar: 'غير معروف' }
export const UNREADABLE: Bilingual = {
  en: 'The servers could not be read: the answer is no list.',
  ar: 'تعذّرت قراءة الخوادم: الردّ ليس قائمة.',
}
export const READING: Bilingual = { en: 'Waiting for the server…', ar: 'بانتظار الخادم…' }
