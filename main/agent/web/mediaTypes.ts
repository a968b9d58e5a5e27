/** The media type of a Content-Type header, without its parameters; empty for none. */
export const contentTypeId = (header: string | null): string =>
  (header ?? '').split(';', 1)[0]?.trim().toLowerCase() ?? ''

/** Whether a list such as `image/*, application/pdf` takes this type. */
export const matchesAccept = (type: string, accepted: readonly string[]): boolean =>
  accepted.some((entry) => type === entry || (entry.endsWith('/*') && type.startsWith(entry.slice(0, -1))))

/** Programs and scripts, which are not saved unless the user has agreed to that. */
export const RUNNABLE_TYPES: ReadonlySet<string> = new Set([
  'application/x-msdownload',
  'application/x-msdos-program',
  'application/x-dosexec',
  'application/x-executable',
  'application/x-msi',
  'application/x-sh',
  'application/x-bat',
  'application/x-javascript',
  'application/javascript',
  'text/javascript',
  'text/x-python',
  'application/x-python-code',
  'text/x-shellscript',
])
