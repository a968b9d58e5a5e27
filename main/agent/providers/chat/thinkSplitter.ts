const OPEN = '<think>'
const CLOSE = '</think>'

/**
 * Some models reason within their answer, between two tags. The splitter sends each part where it belongs, also when a
 * tag arrives in pieces: what may yet become one waits for the next chunk.
 */
export function createThinkSplitter(answer: (text: string) => void, thinking: (text: string) => void) {
  let held = ''
  let inside = false

  const emit = (text: string) => {
    if (text) (inside ? thinking : answer)(text)
  }

  return {
    push(chunk: string) {
      if (!held && !chunk.includes('<')) return emit(chunk)
      let text = held + chunk
      for (;;) {
        const tag = inside ? CLOSE : OPEN
        const at = text.indexOf(tag)
        if (at < 0) break
        emit(text.slice(0, at))
        text = text.slice(at + tag.length)
        inside = !inside
      }
      const end = text.length - unfinishedTag(text)
      emit(text.slice(0, end))
      held = text.slice(end)
    },

    flush() {
      emit(held)
      held = ''
    },
  }
}

/** The length of a tag's beginning at the end of the text. */
function unfinishedTag(text: string): number {
  const at = text.lastIndexOf('<')
  if (at < 0) return 0
  const tail = text.slice(at)
  return [OPEN, CLOSE].some((tag) => tag !== tail && tag.startsWith(tail)) ? tail.length : 0
}
