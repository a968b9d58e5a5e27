/*
 * Sorts files into images, which are read into the draft as data URLs, and others, whose names are
 * added to its text as mentions. Notices about what was refused come last, in the language of the
 * settings.
 */
import { makeTranslator } from '../../i18n/translator.ts'
import { useAppStore } from '../../store/appStore.ts'
import { appendToDraft, useDraft } from '../../store/draft.ts'

/**
 * Counts the images already in the draft as well as the new ones.
 */
const IMAGES_MAX = 5
/** What every provider with eyes can read. */
const READABLE = new Set(['image/png', 'image/jpeg', 'image/webp', 'image/gif'])
const IMAGE_BYTES_MAX = 5 * 1024 * 1024

/** Images go along with the message; any other file is named in it. */
export async function attachFiles(files: readonly File[]): Promise<void> {
  const isImage = (file: File) => file.type.startsWith('image/')
  const images = files.filter((file) => READABLE.has(file.type) && file.size <= IMAGE_BYTES_MAX)
  // Promise.all keeps the order of the files, and an image that could not be read comes back as
  // null and is dropped.
  const read = (await Promise.all(images.map(dataUrl))).filter((url) => url !== null)
  // Counted after the reading, so that images added in the meantime take their places too.
  const free = Math.max(0, IMAGES_MAX - useDraft.getState().images.length)
  useDraft.setState((draft) => ({ images: [...draft.images, ...read.slice(0, free)] }))

  const mentions = files
    .filter((file) => !isImage(file))
    .map(({ name }) => (/\s/.test(name) ? `@"${name}"` : `@${name}`))
  if (mentions.length > 0) appendToDraft(`${mentions.join(' ')} `, ' ')

  const { settings, notify } = useAppStore.getState()
  const t = makeTranslator(settings.language)
  if (files.some((file) => isImage(file) && !READABLE.has(file.type))) notify(t('chat.imageKind'))
  if (files.some((file) => READABLE.has(file.type) && file.size > IMAGE_BYTES_MAX))
    notify(t('chat.imageTooBig'))
  // With four images in the draft and three read, one is free: the first goes in, and the notice
  // tells of the rest.
  if (read.length > free) notify(t('chat.imagesFull'))
}

/**
 * Resolves in either case and does not reject, so one unreadable file cannot fail the whole batch.
 */
function dataUrl(file: File): Promise<string | null> {
  return new Promise((resolve) => {
    const reader = new FileReader()
    reader.onload = () => resolve(typeof reader.result === 'string' ? reader.result : null)
    reader.onerror = () => resolve(null)
    reader.readAsDataURL(file)
  })
}
