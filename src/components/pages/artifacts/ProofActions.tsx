/*
 * Offers two ways to take the proof away: written as an HTML file into the workspace, or copied as
 * HTML text. Both build the page from the data prop at the moment of the click and report their
 * outcome through notify. Saving runs under useActions, whose busy state disables its button,
 * while copying runs outside it.
 */
import { Check, Copy, FileDown } from 'lucide-react'
import { useState } from 'react'
import { useActions } from '../../../hooks/useActions.ts'
import { useFlash } from '../../../hooks/useFlash.ts'
import { useT } from '../../../hooks/useT.ts'
import { copyText } from '../../../lib/clipboard.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { joinWorkspacePath } from '../../../lib/paths.ts'
import { hasProof, type ProofPageData } from '../../../lib/proof/collect.ts'
import { proofFileName, proofPageHtml } from '../../../lib/proof/page.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'

/** Saves the proof as a page in the workspace, or copies it. */
export function ProofActions({ data }: { data: ProofPageData }) {
  const t = useT()
  const { busy, run } = useActions()
  const [saved, setSaved] = useState('')
  const [copied, flash] = useFlash<true>(1600)
  const { notify } = useAppStore.getState()
  // A function, not a value, so the page is built only when asked for and in the language set at
  // that time, English if none is set.
  const page = () => proofPageHtml(data, useAppStore.getState().settings.language ?? 'en')

  async function save() {
    // Read at the click, so a workspace opened after the last render counts too.
    const { workspace, filesChanged } = useAppStore.getState()
    if (!workspace) return notify(t('artifacts.needWs'))
    // Taken once, because the path, the label beside the buttons and the notice must all name the
    // same file.
    const name = proofFileName()
    try {
      await ask('writeFile', joinWorkspacePath(workspace, name), page())
    } catch (error) {
      // Returning here skips setSaved, so a failed write never shows a new name. If errorTextOf
      // gives an empty text, the error is turned into a string instead.
      return notify(`${t('artifacts.exportFailed')}: ${errorTextOf(error) || String(error)}`)
    }
    setSaved(name)
    notify(`${t('artifacts.exported')}: ${name}`)
    // Not awaited, so the save counts as done without waiting for this.
    void filesChanged()
  }

  async function copy() {
    // A falsy answer from copyText ends in the failure notice, and the tick is not shown.
    if (!(await copyText(page()))) return notify(t('artifacts.copyFailed'))
    flash(true)
    notify(t('artifacts.copied'))
  }

  // The capital letter matters: JSX takes a lower-case name for an HTML tag.
  const CopyIcon = copied ? Check : Copy
  return (
    <div className="proof-actions">
      <Button
        variant={hasProof(data.stats) ? 'primary' : 'default'}
        disabled={busy !== null}
        onClick={() => void run('save', save)}
      >
        <FileDown size={14} aria-hidden />
        {t('artifacts.export')}
      </Button>
      <Button title={t('artifacts.copy')} onClick={() => void copy()}>
        <CopyIcon size={14} aria-hidden />
        {t('artifacts.copyShort')}
      </Button>
      {saved && (
        <span className="proof-saved">
          <Check size={13} aria-hidden />
          <bdi dir="ltr">{saved}</bdi>
        </span>
      )}
    </div>
  )
}
