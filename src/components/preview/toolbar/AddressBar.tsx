/*
 * Lets the user type an address, copy it, reload the page, open it outside, go back to earlier
 * addresses and show the console. The field holds a draft that reaches the page only when the form
 * is submitted, through `go`; each change of `url` then overwrites the draft. Copying and opening
 * ask the page itself where it is, as that may differ from what is typed.
 */
import { Check, Copy, ExternalLink, History, RotateCw, SquareTerminal } from 'lucide-react'
import { useEffect, useState } from 'react'
import { fields } from '../../../../shared/settings/fields.ts'
import { useCopy } from '../../../hooks/useCopy.ts'
import { useField } from '../../../hooks/useField.ts'
import { useT } from '../../../hooks/useT.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Menu, MenuItem } from '../../ui/Menu.tsx'
import { withAddress } from '../state.ts'
import type { Preview } from '../usePreview.ts'
import { StatusLight } from './StatusLight.tsx'

/**
 * How long, in milliseconds, `useCopy` is told to report a copy as done; the icon and its label
 * change with it.
 */
const COPIED_MS = 1400

/** Where the page is, and what can be done with it there. */
export function AddressBar({ preview }: { preview: Preview }) {
  const t = useT()
  const { url, phase, page, go, addressField, isConsoleOpen, setConsoleOpen } = preview
  const [typed, setTyped] = useState(url)
  const { copied, copy } = useCopy(COPIED_MS)
  const [, storeConsole] = useField(fields.previewConsole)
  // A page opened from elsewhere, such as a port chip or the history, must show in the field too.
  // An unfinished draft is lost when that happens.
  useEffect(() => setTyped(url), [url])

  const copyLabel = copied ? t('chat.copied') : t('preview.copyUrl')
  // When the page gives no address, the trimmed draft is copied instead; if that is empty as well,
  // nothing is.
  const copyAddress = async () => {
    const address = (await page.address()) || typed.trim()
    if (address) copy(address)
  }
  // There is no falling back on the draft here: without an address from the page, nothing is
  // opened.
  const openOutside = async () => {
    const address = await page.address()
    if (address) await bridgeCall('openExternal', address)
  }
  // The first call changes the open panel, the second the setting that `usePreview` starts from
  // when the panel is opened again. Both use the value of this render, so they can't disagree.
  const toggleConsole = () => {
    setConsoleOpen(!isConsoleOpen)
    storeConsole(!isConsoleOpen)
  }
  return (
    <form
      className="preview-address"
      onSubmit={(event) => {
        // The browser would otherwise submit the form itself and load the whole window anew.
        event.preventDefault()
        // A draft of nothing but spaces is ignored. The trimming is for this test alone; `go`
        // receives the text as typed.
        if (typed.trim()) go(typed)
      }}
    >
      <StatusLight phase={phase} />
      <input
        ref={addressField}
        dir="ltr"
        spellCheck={false}
        aria-label={t('preview.openUrl')}
        placeholder={t('preview.urlPlaceholder')}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <IconButton aria-label={copyLabel} title={copyLabel} onClick={() => void copyAddress()}>
        {copied ? <Check size={14} aria-hidden /> : <Copy size={14} aria-hidden />}
      </IconButton>
      <HistoryMenu url={url} go={go} />
      <IconButton aria-label={t('preview.reload')} title={t('preview.reload')} onClick={page.reload}>
        <RotateCw size={14} aria-hidden />
      </IconButton>
      <IconButton
        aria-label={t('preview.openExternal')}
        title={t('preview.openExternal')}
        onClick={() => void openOutside()}
      >
        <ExternalLink size={14} aria-hidden />
      </IconButton>
      <IconButton
        aria-label={t('preview.console')}
        title={t('preview.console')}
        aria-pressed={isConsoleOpen}
        active={isConsoleOpen}
        onClick={toggleConsole}
      >
        <SquareTerminal size={14} aria-hidden />
      </IconButton>
    </form>
  )
}

/**
 * Remembers addresses for as long as it is mounted, and starts with none.
 */
function HistoryMenu({ url, go }: Pick<Preview, 'url' | 'go'>) {
  const t = useT()
  const [history, setHistory] = useState<readonly string[]>([])
  // `withAddress` moves a repeated address to the front instead of adding it twice: after a, b and
  // a again the list is a, b. An empty `url` is no visit and is left out.
  useEffect(() => {
    if (url) setHistory((last) => withAddress(last, url))
  }, [url])
  return (
    <Menu
      label={t('preview.history')}
      className="preview-menu"
      button={(isOpen, toggle) => (
        <IconButton
          aria-label={t('preview.history')}
          title={t('preview.history')}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          active={isOpen}
          onClick={toggle}
        >
          <History size={14} aria-hidden />
        </IconButton>
      )}
    >
      <h3 className="micro-label">{t('preview.history')}</h3>
      {history.length === 0 && <p>—</p>}
      {history.map((address) => (
        <MenuItem key={address} icon={null} onClick={() => go(address)}>
          <code dir="ltr">{address}</code>
        </MenuItem>
      ))}
    </Menu>
  )
}
