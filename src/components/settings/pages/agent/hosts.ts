/** The hosts in a typed text, one a line or with commas between them. Of an address, its host. */
export function hostsIn(text: string): string[] {
  const pieces = text.split(/[\n,]/).map((piece) => piece.trim().toLowerCase())
  return [...new Set(pieces.filter(Boolean).map(hostOf))]
}

function hostOf(piece: string): string {
  const address = /^[a-z][a-z\d+.-]*:\/\//.test(piece) ? piece : `https://${piece}`
  return (URL.canParse(address) && new URL(address).hostname) || piece
}
