/*
 * Takes files from any source and brings them into the draft: readable images as data URLs, other
 * files as mentions of their path in the text. The images are settled first, then the mentions,
 * and the notices about refused files come at the end. An image that is refused is not mentioned
 * in the text either.
 */
import { makeTranslator } from '../../../i18n/translator.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridge } from '../../../store/bridge.ts'
import { appendToDraft, useDraft } from '../../../store/conversation/draft.ts'
import { asMention } from '../menus/mentions.ts'

/**
 * Exported because the attach menu turns its image row off at the same number.
 */
export const IMAGES_MAX = 5
/** What every provider with eyes can read. */
export const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']
/**
 * Extensions and MIME types side by side, for the file dialog. Nothing here checks a file against
 * this list, so a dropped file of another kind is still mentioned.
 */
export const DOCUMENT_TYPES = [
  ...['.pdf', '.doc', '.docx', '.txt', '.md', '.markdown', '.rtf', '.csv', '.json', '.xml', '.yaml', '.yml'],
  ...['.html', '.htm', '.xls', '.xlsx', '.ppt', '.pptx', '.log', '.tsv'],
  ...['application/pdf', 'text/plain', 'text/markdown', 'text/csv', 'application/msword'],
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  'application/vnd.ms-excel',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  'application/vnd.ms-powerpoint',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation',
]
/**
 * Compared with the size of the file, before the data URL makes it about a third longer. Exactly
 * 5,242,880 bytes still pass.
 */
const IMAGE_BYTES_MAX = 5 * 1024 * 1024

/** Images go along with the message; any other file is named in it. */
export async function attachFiles(files: readonly File[]): Promise<void> {
  const images = files.filter((file) => isReadable(file) && file.size <= IMAGE_BYTES_MAX)
  // Read side by side but kept in the order given; a failed read yields null and is left out.
  const read = (await Promise.all(images.map(dataUrl))).filter((url) => url !== null)
  // Taken after the wait, so that it reflects the draft as it is now. The lower bound keeps slice
  // from getting a negative number, which would count from the end.
  const free = Math.max(0, IMAGES_MAX - useDraft.getState().images.length)
  useDraft.setState((draft) => ({ images: [...draft.images, ...read.slice(0, free)] }))

  const paths = await Promise.all(files.filter((file) => !isImage(file)).map(pathOf))
  // One blank parts the mentions and one ends them, so that the user can type on.
  if (paths.length > 0) appendToDraft(`${paths.map(asMention).join(' ')} `, ' ')

  const { settings, notify } = useAppStore.getState()
  const t = makeTranslator(settings.language)
  if (files.some((file) => isImage(file) && !isReadable(file))) notify(t('chat.imageKind'))
  if (files.some((file) => isReadable(file) && file.size > IMAGE_BYTES_MAX)) notify(t('chat.imageTooBig'))
  // With three images in the draft and four read, two are free: two go in and the notice appears.
  if (read.length > free) notify(t('chat.imagesFull'))
}

/**
 * Wider than isReadable: an SVG is an image but not a readable one, so it gets a notice and no
 * mention.
 */
const isImage = ({ type }: File): boolean => type.startsWith('image/')
const isReadable = ({ type }: File): boolean => IMAGE_TYPES.includes(type)

/** Where the file lies; its name alone when it was made in the page. */
const pathOf = async (file: File): Promise<string> =>
  (await bridge.filePath?.(file).catch(() => '')) || file.name

/**
 * Takes a Blob, of which File is a kind. It answers null on an error instead of rejecting, so
 * callers filter and need no catch.
 */
export function dataUrl(file: Blob): Promise<string | null> {
  return new Promise((resolve) => {
    const reader = new FileReader()
    reader.onload = () => resolve(typeof reader.result === 'string' ? reader.result : null)
    reader.onerror = () => resolve(null)
    reader.readAsDataURL(file)
  })
}
