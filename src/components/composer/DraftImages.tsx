import { X } from 'lucide-react'
import { useT, useText } from '../../hooks/useT.ts'
import { removeDraftImage, useDraft } from '../../store/conversation/draft.ts'

/** The images that go along with the next message. */
export function DraftImages() {
  const t = useT()
  const alt = useText()({ en: 'attachment', ar: 'مرفق' })
  const images = useDraft((s) => s.images)
  if (images.length === 0) return null
  return (
    <ul className="composer-images">
      {images.map((image, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same image may be attached twice
        <li key={at}>
          <img src={image} alt={alt} draggable={false} />
          <button
            type="button"
            aria-label={t('chat.removeImage')}
            title={t('chat.removeImage')}
            onClick={() => removeDraftImage(at)}
          >
            <X size={11} aria-hidden />
          </button>
        </li>
      ))}
    </ul>
  )
}
