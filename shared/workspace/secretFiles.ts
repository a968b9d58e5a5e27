/** Whether the name says that a file holds credentials. */
export function looksLikeSecretFile(path: string): boolean {
  return SECRET_FILE.test(path)
}

const SECRET_FILE = new RegExp(
  [
    String.raw`\.pem$`,
    String.raw`(?:^|[/\\])(?:\.env(?:\.[^/\\]+)?|id_(?:rsa|ed25519|ecdsa)[^/\\]*|credentials\.json|\.npmrc|\.netrc)$`,
    String.raw`(?:^|[/\\])(?:\.aws[/\\]credentials|\.ssh[/\\][^/\\]+)$`,
  ].join('|'),
  'i',
)
