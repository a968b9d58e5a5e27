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
      // One list for all blocks: another one would draw them anew.
      loaded ??= [highlight]
      if (isShown) setPlugins(loaded)
    })
    return () => {
      isShown = false
    }
  }, [wanted, plugins])
  return (wanted && plugins) || NONE
}
