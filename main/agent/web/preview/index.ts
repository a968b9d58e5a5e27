import type { ToolExecutor } from '../../toolkit/context.ts'
import { diagnosePreview } from './diagnose.ts'
import { genUi } from './genUi.ts'
import { previewOpen } from './open.ts'
import { preview } from './preview.ts'
import { previewScreenshot } from './screenshot.ts'
import { uiQualityCheck } from './uiQualityCheck.ts'

/** Pages that the agent has built: shown to the user, and looked at by itself. */
export const previewTools: Record<string, ToolExecutor> = {
  preview,
  preview_open: previewOpen,
  gen_ui: genUi,
  preview_screenshot: previewScreenshot,
  diagnose_preview: diagnosePreview,
  ui_quality_check: uiQualityCheck,
}
