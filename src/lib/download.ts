/** A title as a part of a file name. */
export const inFileName = (title: string): string =>
  title.replace(/[^A-Za-z0-9_\u0600-\u06ff-]+/g, '-').slice(0, 48)

/** Leaves a text as a file in the user's downloads. `type` is its media type. */
export function download(name: string, text: string, type: string): void {
  const address = URL.createObjectURL(new Blob([text], { type: `${type};charset=utf-8` }))
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
  // The browser has not begun to read it yet.
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}
