/** The code of a system error, such as "ENOENT"; empty for every other failure. */
export function errorCode(error: unknown): string {
  const code = typeof error === 'object' && error !== null && 'code' in error ? error.code : ''
  return typeof code === 'string' ? code : ''
}

export const isMissing = (error: unknown): boolean => errorCode(error) === 'ENOENT'

/** Also when only the user's share of the disk is full, or a limit on the size of files is reached. */
export const isDiskFull = (error: unknown): boolean => /^(?:ENOSPC|EDQUOT|EFBIG)$/.test(errorCode(error))
