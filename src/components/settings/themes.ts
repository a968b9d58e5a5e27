import type { Theme } from '../../../shared/settings/fields.ts'
import type { Text } from '../../i18n/dictionary.ts'

/** The themes' names. Their colours are those of the style sheet. */
export const THEME_META: Readonly<Record<Theme, Text>> = {
  follow: { en: 'VAVEDI System (default)', ar: 'zurar حسب النظام (افتراضي)' },
  light: { en: 'VAVEDI Light (primary)', ar: 'zurar فاتح (أساسي)' },
  obsidian: { en: 'VAVEDI Dark', ar: 'zurar داكن' },
  midnight: { en: 'VAVEDI Deep', ar: 'zurar عميق' },
  soft: { en: 'VAVEDI Carbon', ar: 'zurar كربوني' },
  high: 'settings.theme.high',
}
