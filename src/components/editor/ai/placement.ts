interface Size {
  width: number
  height: number
}

/** Where the widget stands in the editor: below the line that it speaks of, else above. */
export function placeWidget(
  line: { top: number; left: number; height: number },
  editor: Size,
  widget: Size,
): { top: number; left: number } {
  const below = line.top + line.height + 6
  const fitsBelow = below + widget.height <= editor.height - 8
  return {
    top: fitsBelow ? below : Math.max(4, line.top - widget.height - 6),
    left: Math.max(10, Math.min(line.left, editor.width - widget.width - 10)),
  }
}
