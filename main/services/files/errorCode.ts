/** The code of a system error, such as "ENOENT"; empty for every other failure. */
export function errorCode(error: unknown): string {
  const code = typeof error === 'object' && error !== null && 'code' in error ? error.code : ''
  return typeof code === 'string' ? code : ''
}

export const isMissing = (error: unknown): boolean => errorCode(error) === 'ENOENT'
