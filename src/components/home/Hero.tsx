/*
 * Greets the user by the hour, names the open folder and offers the two ways to begin: a new
 * session or another project. Language and workspace are followed in the store, so the texts
 * change with them, while the actions are only called on a click.
 */
import { useMemo } from 'react'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { pickLang } from '../../i18n/translator.ts'
import { greetingAt } from '../../lib/format/greeting.ts'
import { leafName } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { OpenFolderIcon, PlusIcon } from '../icons/index.tsx'
import { Button } from '../ui/Button.tsx'
import { HomeGlyph } from './HomeGlyph.tsx'

export function Hero() {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const workspace = useAppStore((s) => s.workspace)
  const { openFolderDialog } = useAppStore.getState()
  // Not renewed while the page stands: a greeting that changes by itself would only startle.
  const greeting = useMemo(() => pickLang(language, greetingAt(new Date().getHours())), [language])
  // The folder name is set left to right, so that its signs keep their order on an Arabic page.
  return (
    <header className="home-hero">
      <HomeGlyph />
      <div className="eyebrow">{digits(pickLang(language, { en: '00 / HOME', ar: '٠٠ / الرئيسية' }))}</div>
      <h1>{greeting}</h1>
      <p>
        {workspace ? (
          <>
            {t('home.workspace')}: <code dir="ltr">{leafName(workspace)}</code>
          </>
        ) : (
          t('home.noWorkspace')
        )}
      </p>
      <div className="home-actions">
        <Button variant="primary" onClick={startSession}>
          <PlusIcon />
          {t('home.newSession')}
        </Button>
        <Button onClick={() => void openFolderDialog()}>
          <OpenFolderIcon />
          {t('home.openProject')}
        </Button>
      </div>
    </header>
  )
}

/**
 * Reads the state at the click, not at the last render, so the answer to whether the chat is open
 * is current.
 */
function startSession(): void {
  const { chatOpen, toggleChat, newSession } = useAppStore.getState()
  // Only a toggle is used here: called while the chat is open, it would close it.
  if (!chatOpen) toggleChat()
  void newSession()
}
