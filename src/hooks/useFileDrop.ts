import { type DragEvent, useState } from 'react'

function isOurs(event: DragEvent): boolean {
  if (!event.dataTransfer.types.includes('Files')) return false
  event.stopPropagation()
  return true
}

/** Takes files that are dropped anywhere on the element with these handlers. An element around it hears nothing of them. */
export function useFileDrop(onDrop: (files: File[]) => void) {
  // Entering a child comes before leaving its parent, so the two are counted.
  const [depth, setDepth] = useState(0)
  return {
    isOver: depth > 0,
    handlers: {
      onDragEnter: (event: DragEvent) => isOurs(event) && setDepth((now) => now + 1),
      onDragLeave: (event: DragEvent) => isOurs(event) && setDepth((now) => Math.max(0, now - 1)),
      onDragOver(event: DragEvent) {
        if (!isOurs(event)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
      },
      onDrop(event: DragEvent) {
        if (!isOurs(event)) return
        event.preventDefault()
        setDepth(0)
        onDrop([...event.dataTransfer.files])
      },
    },
  }
}
