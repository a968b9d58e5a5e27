/*
 * Shows the images of a result as a row of thumbnails and opens the clicked one in a modal.
 * Thumbnail and modal both take their address from imageAddress, so a file path and a data address
 * are handled alike.
 */
import { Image } from 'lucide-react'
import { memo, useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { Modal } from '../../ui/Modal.tsx'
import { type ImageRef, imageAddress, imageCaption } from './images.ts'

/** The images of a result, small. A click shows one in full size. */
export const ImageStrip = memo(function ImageStrip({ items }: { items: readonly ImageRef[] }) {
  const t = useT()
  // Holds the image itself and not its position, so a changed list cannot swap the picture in the
  // modal; undefined means closed.
  const [open, setOpen] = useState<ImageRef>()
  return (
    <div className="image-strip" dir="ltr">
      {items.map((item) => {
        const caption = imageCaption(item)
        const label = `${t('mv.img.open')} · ${caption}`
        // The source is the key, so it must not repeat within `items`; collectImages drops such
        // repeats.
        return (
          <button
            key={item.src}
            type="button"
            className="image-thumb"
            aria-label={label}
            title={label}
            onClick={() => setOpen(item)}
          >
            <img src={imageAddress(item)} alt={item.filename} loading="lazy" draggable={false} />
            <span className="image-caption">
              <Image size={11} aria-hidden />
              {caption}
            </span>
          </button>
        )
      })}
      {open && (
        <Modal open onClose={() => setOpen(undefined)} title={imageCaption(open)} width={1100}>
          <img className="image-full" src={imageAddress(open)} alt={open.filename} draggable={false} />
        </Modal>
      )}
    </div>
  )
})
