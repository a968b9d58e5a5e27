import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { pageScript } from '../../platform/pageScript.ts'
import { type Look, lookAt, PATIENCE_MS, phase } from './look.ts'
import checkAtWidth from './pageChecks/atWidth.js?raw'
import checkOnce from './pageChecks/once.js?raw'

export interface UiQualityReport {
  /** Nothing was found, and the console has no errors. */
  ok: boolean
  url: string
  /** Those that were looked at before anything broke. */
  widthsChecked: number[]
  findings: UiQualityFinding[]
  consoleErrors: string[]
}

export interface UiQualityFinding {
  kind: string
  detail: string
  count?: number
}

/** A phone, a tablet and a desktop. */
const VIEWPORTS = [
  [390, 844],
  [820, 900],
  [1366, 900],
] as const
const REFLOW_MS = 350
const MAX_ERRORS = 5
const MAX_ERROR_CHARS = 500

/** Looks for what any designer would send back. It never fails: a page that can't be looked at is a finding. */
export async function probePage(
  look: Pick<Look, 'target' | 'workspace' | 'signal'>,
): Promise<UiQualityReport> {
  const widthsChecked: number[] = []
  const findings: UiQualityFinding[] = []
  const consoleErrors: string[] = []
  function onError(text: string): void {
    if (consoleErrors.length < MAX_ERRORS)
      consoleErrors.push(text.slice(0, MAX_ERROR_CHARS) || 'console error')
  }

  try {
    await lookAt({ ...look, width: 1366, height: 900, onError }, async (page) => {
      const ask = async (checks: string, call: string): Promise<UiQualityFinding[]> =>
        (await page.evaluate(pageScript([checks], `return ${call}()`), PATIENCE_MS)) as UiQualityFinding[]

      findings.push(...(await phase('the static probe', ask(checkOnce, 'checkOnce')).catch(() => [])))
      for (const [width, height] of VIEWPORTS) {
        await page.resize(width, height)
        await sleep(REFLOW_MS)
        const found = await phase(`the ${width}px probe`, ask(checkAtWidth, 'checkAtWidth'))
        widthsChecked.push(width)
        findings.push(
          ...found.map((finding) =>
            finding.kind === 'overflow-x'
              ? { ...finding, detail: `${finding.detail} [at ${width}px]` }
              : finding,
          ),
        )
      }
    })
  } catch (error) {
    const detail = `quality probe failed: ${messageOf(error)} — the page may not load at all`
    findings.push({ kind: 'probe-error', detail })
  }
  const ok = findings.length === 0 && consoleErrors.length === 0
  return { ok, url: look.target, widthsChecked, findings, consoleErrors }
}
