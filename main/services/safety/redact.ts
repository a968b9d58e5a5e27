import { SECRET_SHAPES } from '../log/secretShapes.ts'

/** A tool's output or an error text as people may see it: each secret replaced by a label that names its kind. */
export function redactSecrets(text: string): string {
  if (text.length < 8) return text
  return SECRET_SHAPES.reduce((rest, [shape, label]) => rest.replace(shape, label), text)
}

const ADDRESS_LOGIN = /([a-z][a-z0-9+.-]{0,60}:\/\/)[^\s/@]+@/gi
/** Behind "authorization" a scheme word such as "Bearer" may come first: the credential is what follows it. */
const ASSIGNMENT =
  /(?<!\w)(?:(authorization\s*[:=]\s*)(?:[a-z]+\s+)?|((?:token|password|passwd|secret|api[-_]?key)\s*[:=]\s*))[^\s,;]+/gi

/** The output of git and of isolated commands: logins in addresses and assigned credentials become `***`. */
export function redactCredentials(text: string): string {
  return text.replace(ADDRESS_LOGIN, '$1***@').replace(ASSIGNMENT, '$1$2***')
}
