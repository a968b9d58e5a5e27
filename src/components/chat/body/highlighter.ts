import { useEffect, useState } from 'react'
import type { Options } from 'react-markdown'

type Plugins = NonNullable<Options['rehypePlugins']>

let loaded: Plugins | undefined
const NONE: Plugins = []

/** The plug-in that colours code. It is loaded when the first finished code block needs it. */
export function useHighlighter(wanted: boolean): Plugins {
  const [plugins, setPlugins] = useState(loaded)
  useEffect(() => {
    if (!wanted || plugins) return
    let isShown = true
    void import('rehype-highlight').then(({ default: highlight }) => {
      // One for all blocks: it learns three dozen languages first, and another list would draw every block anew.
      const colour = highlight()
      loaded ??= [() => colour]
      if (isShown) setPlugins(loaded)
    })
    return () => {
      isShown = false
    }
  }, [wanted, plugins])
  return (wanted && plugins) || NONE
}
