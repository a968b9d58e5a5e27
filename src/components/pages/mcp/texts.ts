/*
 * Holds the fixed texts of the MCP page and adds its translation tables to the dictionary. The
 * tables are added as a side effect of the import, so any module that takes a text from here has
 * them in place as well.
 */
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import { addTexts } from '../../../i18n/dictionary.ts'
import mcp from '../../../i18n/tables/mcp.json'
import workspace from '../../../i18n/tables/workspace.json'

// Runs once, when this module is first loaded.
addTexts(mcp, workspace)

export const EYEBROW: Bilingual = { en: '01 / MCP SERVERS', ar: '٠١ / خوادم MCP' }

export const PLATE = {
  caption: { en: 'PLATE 01 / CONNECTION PLATE', ar: 'اللوحة ٠١ / لوحة الاتصال' },
  connected: { en: 'connected', ar: 'متصل' },
  servers: { en: 'servers', ar: 'الخوادم' },
  tools: { en: 'tools', ar: 'الأدوات' },
} satisfies Record<string, Bilingual>

export const restartsText = (count: number): Bilingual => ({
  en: `${count} auto-restarts`,
  ar: `${count} إعادات تشغيل تلقائية`,
})

/**
 * The 3 is written into both texts and does not follow from the count.
 */
export const restartingText = (count: number): Bilingual => ({
  en: `Crashed — auto-restart ${count}/3 (backoff)…`,
  ar: `تعطّل — إعادة تشغيل تلقائية ${count}/3 (بعد مهلة)…`,
})

/**
 * Thrown as an error when the answer is no record or its servers are no array.
 */
export const UNREADABLE: Bilingual = {
  en: 'The servers could not be read: the answer is no list.',
  ar: 'تعذّرت قراءة الخوادم: الردّ ليس قائمة.',
}

/** What stands in for an answer that this build can't give. */
export const UNAVAILABLE = {
  release: 'Quarantine release is unavailable in this build.',
  inspector: 'The tool inspector is unavailable in this build.',
  toolSwitch: 'Tool switch is unavailable in this build.',
  approvalReset: 'Approval reset is unavailable in this build.',
  prompts: 'The prompt runner is unavailable in this build.',
}
