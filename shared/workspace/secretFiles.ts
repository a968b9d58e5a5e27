/** Whether the name says that a file holds credentials. */
export function looksLikeSecretFile(path: string): boolean {
  return SECRET_FILE.test(path)
}

/** A diff for a model: of a file with credentials it tells only that the file has changed. */
export const withoutSecrets = (diff: string): string =>
  diff
    .split(/^(?=diff --)/m)
    .map((file) => {
      const [head = ''] = file.split(/^@@/m, 1)
      const names = [...head.matchAll(/^(?:---|\+\+\+) "?(.*?)"?\t?$/gm)]
      return names.some(([, name = '']) => looksLikeSecretFile(name)) ? `${head}(holds secrets)\n` : file
    })
    .join('')

const SECRET_FILE = new RegExp(
  [
    String.raw`\.pem$`,
    String.raw`(?:^|[/\\])(?:\.env(?:\.[^/\\]+)?|id_(?:rsa|ed25519|ecdsa)[^/\\]*|credentials\.json|\.npmrc|\.netrc)$`,
    String.raw`(?:^|[/\\])(?:\.aws[/\\]credentials|\.ssh[/\\][^/\\]+)$`,
  ].join('|'),
  'i',
)
