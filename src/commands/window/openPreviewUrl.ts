import { makeTranslator } from '../../i18n/translator.ts'
import type { AppStore } from '../../store/appStore.ts'
import { bridgeCall } from '../../store/bridge.ts'

/** Hands the preview's address to the user's own browser. Without one, the preview opens, which will have one soon. */
export function run({ previewUrl, previewOpen, togglePreview, notify, settings }: AppStore): unknown {
  if (previewUrl) return bridgeCall('openExternal', previewUrl)
  if (!previewOpen) togglePreview()
  return notify(makeTranslator(settings.language)('pal.openPreviewUrl.hint'))
}
