/*
 * Shows sections of rows under a search field and lets keys or mouse choose one. The typed text
 * and one position are the whole state; the filtered sections, the flat row list and the marked
 * row are worked out anew on each render. The position counts through that flat list, so the
 * arrows cross section borders without knowing of them. The caller supplies the rows, what each
 * one runs and what Escape does.
 */
import { type LucideIcon, Search, SearchX } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { MOD_KEY } from '../../lib/platform.ts'
import { EmptyState } from '../ui/EmptyState.tsx'
import { Kbd } from '../ui/marks.tsx'

export interface PaletteRow {
  /**
   * Must be unique across the sections: it is the React key and also part of the DOM id by which
   * the marked row is found.
   */
  id: string
  icon: LucideIcon
  label: string
  caps?: string | undefined
  /** Shows before anything is typed. */
  isPinned: boolean
  run(): void
}

/**
 * The title doubles as the React key, so two sections must not share one.
 */
interface PaletteSection {
  /** The key of its heading. */
  title: string
  rows: readonly PaletteRow[]
  /** What stands in place of rows that are not there. */
  status?: string | null
}

interface PaletteViewProps {
  sections: readonly PaletteSection[]
  /** What Escape does. */
  onBack: () => void
}

/** A field and what it finds. The field keeps the focus; the keys move through the rows below it. */
export function PaletteView({ sections, onBack }: PaletteViewProps) {
  const t = useT()
  const id = useId()
  const [query, setQuery] = useState('')
  const [place, setPlace] = useState(0)
  // ' TERM ' becomes 'term' and so finds 'Toggle terminal' as well as 'Terminal'.
  const wanted = query.trim().toLowerCase()
  // Typed text searches all rows, pinned or not. A section without rows survives only if it has a
  // status to show.
  const shown = sections
    .map((section) => ({
      ...section,
      rows: section.rows.filter((row) => (wanted ? row.label.toLowerCase().includes(wanted) : row.isPinned)),
    }))
    .filter(({ rows, status }) => rows.length > 0 || status)
  const rows = shown.flatMap((section) => section.rows)
  // The position is held inside the list: 6 with three rows left marks row 2. With no rows the
  // index is -1, which gives undefined, and then Enter does nothing.
  const active = rows[Math.min(place, rows.length - 1)]
  const idOf = (row: PaletteRow) => `${id}${row.id}`

  // A key answered with 'take' is used up here; letters and the rest are left, so that typing goes
  // on. Tab is taken without effect to keep the focus in the field.
  useKeyLayer(true, ({ key }) => {
    const at = active ? rows.indexOf(active) : 0
    if (key === 'ArrowDown') setPlace(Math.min(at + 1, rows.length - 1))
    else if (key === 'ArrowUp') setPlace(Math.max(at - 1, 0))
    else if (key === 'Enter') active?.run()
    else if (key === 'Escape') onBack()
    // There is nothing but the field to go to.
    else if (key !== 'Tab') return 'leave'
    return 'take'
  })
  const activeId = active && idOf(active)
  // The focus never moves to a row, so the browser does not scroll to the marked one by itself.
  // 'nearest' leaves the list still when the row is already in sight.
  useEffect(() => {
    if (activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' })
  }, [activeId])

  // Pressing the mouse on a row would take the focus from the field, so the default of mousedown
  // is prevented; the click still comes and runs the row.
  return (
    <>
      <div className="palette-head">
        <Search size={16} aria-hidden />
        <input
          ref={takeFocus}
          role="combobox"
          aria-expanded
          aria-controls={id}
          aria-activedescendant={activeId}
          aria-label={t('palette.placeholder')}
          placeholder={t('palette.placeholder')}
          spellCheck={false}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value)
            // A new query begins at its first hit, not at the position reached in the former list.
            setPlace(0)
          }}
        />
        <Kbd>esc</Kbd>
      </div>
      <div id={id} role="listbox" tabIndex={-1} aria-label={t('pal.commands')} className="palette-list">
        {shown.map(({ title, rows: found, status }) => (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset has no place in a list
          <div key={title} role="group" aria-label={t(title)}>
            <p className="micro-label">{t(title)}</p>
            {found.map((row) => (
              <button
                key={row.id}
                id={idOf(row)}
                type="button"
                role="option"
                tabIndex={-1}
                aria-selected={row === active}
                className="palette-row"
                onMouseMove={() => setPlace(rows.indexOf(row))}
                onMouseDown={(event) => event.preventDefault()}
                onClick={row.run}
              >
                <row.icon size={14} strokeWidth={row === active ? 2.2 : 1.7} aria-hidden />
                <span>
                  <bdi>{row.label}</bdi>
                </span>
                {row.caps && <Kbd>{row.caps}</Kbd>}
              </button>
            ))}
            {status && <p className="palette-status">{status}</p>}
          </div>
        ))}
        {shown.length === 0 && (
          <EmptyState icon={<SearchX size={20} aria-hidden />} sub={t('palette.empty')} />
        )}
      </div>
      <Foot found={wanted ? rows.length : null} all={sections.flatMap((section) => section.rows).length} />
    </>
  )
}

/**
 * Kept outside the component so that its identity stays the same: React then calls it on mount,
 * and with null on unmount, instead of after each render.
 */
const takeFocus = (field: HTMLInputElement | null) => field?.focus()

/** How to go on, and how much there is. */
function Foot({ found, all }: { found: number | null; all: number }) {
  const t = useT()
  const digits = useNumerals()
  // Pads to two digits: 3 gives '03', while 74 stays as it is. The numerals of the language are
  // applied last.
  const count = (value: number) => digits(String(value).padStart(2, '0'))
  // null means that nothing is typed, while 0 is a real result and reads '00 / 74'. Hence the
  // strict comparison with null.
  return (
    <div className="palette-foot">
      <Kbd>↑↓</Kbd> {t('pal.nav.move')}
      <Kbd>↵</Kbd> {t('pal.nav.run')}
      <span className="palette-keys">
        <Kbd>{MOD_KEY}+Shift+P</Kbd> · <Kbd>{MOD_KEY}+K</Kbd>
      </span>
      <span className="palette-count" dir="ltr" aria-live="polite">
        {found === null
          ? `${count(all)} ${t('pal.commands')} · ${t('pal.typeToSearch')}`
          : `${count(found)} / ${count(all)} ${t('pal.commands')}`}
      </span>
    </div>
  )
}
