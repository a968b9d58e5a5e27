import { useLayoutEffect, useRef } from 'react'

/**
 * What a layer says of a key: it takes it, and nobody else hears of it; it leaves it to the element that has the
 * focus; or it says nothing, and the layer below is asked.
 */
export type KeyLayer = (event: KeyboardEvent) => 'take' | 'leave' | undefined

/** The top one last. */
let layers: readonly KeyLayer[] = []

/** Puts a layer on top of the others. Gives back the function that removes it, wherever it then lies. */
export function pushKeyLayer(layer: KeyLayer): () => void {
  // Each push is a layer of its own, also of the same function.
  const own: KeyLayer = (event) => layer(event)
  if (layers.length === 0) addEventListener('keydown', ask, true)
  layers = [...layers, own]
  return () => {
    layers = layers.filter((one) => one !== own)
    if (layers.length === 0) removeEventListener('keydown', ask, true)
  }
}

/** Keeps a layer for as long as it is active. It is there before its surface can be seen: Escape may follow at once. */
export function useKeyLayer(active: boolean, layer: KeyLayer): void {
  const latest = useRef(layer)
  useLayoutEffect(() => {
    latest.current = layer
  })
  useLayoutEffect(() => (active ? pushKeyLayer((event) => latest.current(event)) : undefined), [active])
}

function ask(event: KeyboardEvent): void {
  // An input method uses Escape and Tab itself, to choose what is written.
  if (event.isComposing) return
  for (const layer of layers.toReversed()) {
    const verdict = layer(event)
    if (verdict === 'take') {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    if (verdict) return
  }
}
