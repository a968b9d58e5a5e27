/** A text from the user's code or from an outside program: its control characters can be seen, and do nothing. */
export const visible = (text: string): string =>
  text.replaceAll('\r\n', '\n').replace(/[^\P{Cc}\t\n]/gu, (mark) => {
    const code = mark.charCodeAt(0)
    return code < 0x20 ? String.fromCharCode(0x2400 + code) : '\u2421'
  })
