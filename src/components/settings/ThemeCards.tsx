/*
 * Offers one card for each theme option and stores the clicked one through the theme field. Each
 * card's picture takes its colours from the style sheet by carrying the theme's name in a data
 * attribute, so no colour values are repeated here. The page chooses between squares and a small
 * window, and may rename the theme that follows the system.
 */
import { Check } from 'lucide-react'
import { fields as f, type Theme } from '../../../shared/settings/fields.ts'
import { useField } from '../../hooks/useField.ts'
import { useText } from '../../hooks/useT.ts'
import type { Text } from '../../i18n/dictionary.ts'
import { THEME_META } from './themes.ts'

interface ThemeCardsProps {
  /** What the page calls the theme that follows the system. */
  follow?: Text
  /** The theme's colours as plain squares, or as a small window. */
  picture: 'swatches' | 'window'
}

export function ThemeCards({ follow = THEME_META.follow, picture }: ThemeCardsProps) {
  const text = useText()
  const [chosen, choose] = useField(f.theme)
  return (
    <div className="theme-cards">
      {f.theme.reader.options.map((theme) => {
        // The page's own wording replaces only the follow entry; the others take theirs from
        // THEME_META, so each of those options needs an entry there.
        const label = text(theme === 'follow' ? follow : THEME_META[theme])
        return (
          <button
            key={theme}
            type="button"
            className="theme-card"
            aria-pressed={theme === chosen}
            aria-label={label}
            title={label}
            onClick={() => choose(theme)}
          >
            <ThemePicture theme={theme} picture={picture} />
            <span className="theme-name">{label}</span>
            {theme === chosen && <Check size={13} aria-hidden />}
          </button>
        )
      })}
    </div>
  )
}

/** The style sheet's own colours: the element wears the theme that it shows. */
function ThemePicture({ theme, picture }: { theme: Theme; picture: ThemeCardsProps['picture'] }) {
  // These two are drawn by the style sheet from data-halves and get no data-theme. The test comes
  // first, so they look the same whichever picture the page asks for.
  if (theme === 'follow' || theme === 'high') {
    return <span className="theme-picture" data-halves={theme} />
  }
  if (picture === 'swatches') {
    return (
      <span className="theme-swatches" data-theme={theme}>
        <i />
        <i />
        <i />
        <i />
      </span>
    )
  }
  // The drawing covers its box and keeps its left edge, so a narrow box cuts it on the right. In a
  // box of 100 by 40 the scale is 1 and x runs from 0 to 100: the bar and the start of the lines
  // stay, the square at 184 is lost.
  return (
    <svg
      className="theme-picture"
      data-theme={theme}
      viewBox="0 0 200 40"
      preserveAspectRatio="xMinYMid slice"
      aria-hidden
    >
      <path d="M0 0h14v40H0z" fill="var(--bg3)" />
      <path d="M14 0v40" stroke="var(--line)" />
      <path d="M22 10h36" stroke="var(--acc)" strokeWidth="2.5" />
      <path d="M22 20h98" stroke="var(--ink)" strokeWidth="2.5" />
      <path d="M22 29h64" stroke="var(--dim)" strokeWidth="2.5" />
      <path d="M184 27h5v5h-5z" fill="var(--acc2)" />
    </svg>
  )
}
