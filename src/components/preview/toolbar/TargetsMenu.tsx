/*
 * Lists what can be started in the workspace, under a button that names where the page comes from
 * now. The list and the search for it come from `useTargets` by way of `preview`; a click hands
 * the target to `start`, which launches a development server or serves a folder. The last item
 * searches again, even when automatic detection is off.
 */
import { ChevronDown, RefreshCw } from 'lucide-react'
import type { PreviewTarget } from '../../../../shared/workspace/preview.ts'
import { useT } from '../../../hooks/useT.ts'
import { Button } from '../../ui/Button.tsx'
import { Menu, MenuItem } from '../../ui/Menu.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { sourceOf } from '../state.ts'
import { TargetIcon } from '../TargetIcon.tsx'
import type { Preview } from '../usePreview.ts'

/**
 * Text keys by the runtime of a development target. A runtime added to the targets needs an entry
 * here, or its hint has no key.
 */
const RUNTIMES = {
  npm: 'preview.dev',
  python: 'preview.runtimePython',
  custom: 'preview.runtimeCustom',
  go: 'preview.runtimeGo',
}

/** What there is to look at in the workspace. */
export function TargetsMenu({ preview: { status, targets, start } }: { preview: Preview }) {
  const t = useT()
  // The search and the list are drawn independently: the note of an empty list waits until
  // detection is over, so it doesn't appear too early.
  const { list, isDetecting, detect } = targets
  return (
    <Menu
      label={t('preview.targets')}
      className="preview-menu"
      button={(isOpen, toggle) => (
        <Button
          variant="ghost"
          title={t('preview.targets')}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={toggle}
        >
          {t(sourceOf(status))}
          <ChevronDown size={13} aria-hidden />
        </Button>
      )}
    >
      <h3 className="micro-label">{t('preview.targets')}</h3>
      {isDetecting && (
        <p>
          <Spinner size={12} /> {t('preview.autoDetected', undefined, { script: '…' })}
        </p>
      )}
      {!isDetecting && list.length === 0 && <p>{t('preview.noTargets')}</p>}
      {list.map((target) => (
        <MenuItem
          key={`${target.kind} ${target.label}`}
          icon={<TargetIcon target={target} />}
          onClick={() => start(target)}
        >
          <code dir="ltr">{target.label}</code>
          <small>{hintOf(target, t)}</small>
        </MenuItem>
      ))}
      <hr />
      <MenuItem icon={<RefreshCw size={14} aria-hidden />} onClick={detect}>
        {t('preview.redetect')}
      </MenuItem>
    </Menu>
  )
}

/**
 * A development target that names no runtime counts as npm and gets the `preview.dev` text.
 * Targets of another kind have no hint, and their small line stays empty.
 */
const hintOf = ({ kind, runtime }: PreviewTarget, t: (key: string) => string): string =>
  kind === 'dev' ? t(RUNTIMES[runtime ?? 'npm']) : ''
