/*
 * Draws a ring with a quarter arc as an image, whose accessible name follows the language of the
 * user interface.
 */
import { useText } from '../../hooks/useT.ts'

const LOADING = { en: 'loading', ar: 'جارٍ التحميل' }

export function Spinner({ size = 14 }: { size?: number }) {
  const label = useText()(LOADING)
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" className="spinner" role="img" aria-label={label}>
      <circle cx="12" cy="12" r="9" />
      <path d="M21 12a9 9 0 0 0-9-9" />
    </svg>
  )
}
