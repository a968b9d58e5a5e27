/*
 * Flips the effort setting between two values, saves the change through the store and confirms it
 * in the conversation.
 */
import { changeOf, readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import type { AppStore } from '../../store/appStore.ts'
import { inLanguage } from '../../store/tell.ts'

/** Switches between the usual way to work and a thorough one. */
export function run({ settings, updateSettings, appendAside, now }: AppStore): void {
  // Anything but "deep" turns into "deep", so the result is one of the two keys of CHOSEN and the
  // lookup below cannot miss.
  const effort = readField(fields.effort, settings) === 'deep' ? 'standard' : 'deep'
  updateSettings(changeOf(fields.effort, settings, effort))
  appendAside(inLanguage(now, CHOSEN[effort]))
}

const CHOSEN = {
  deep: {
    en: 'Deep effort ON — 2× step budget and thinking-first execution.',
    ar: 'التفكير العميق مُفعّل — ميزانية خطوات مضاعفة وتفكير معمّق قبل الكتابة.',
  },
  standard: {
    en: 'Deep effort OFF — standard mode.',
    ar: 'التفكير العميق مُعطّل — الوضع القياسي.',
  },
}
