import type { IRange } from 'monaco-editor/editor'
import { type RefObject, useLayoutEffect, useState } from 'react'
import type { CodeView } from '../CodeEditor.tsx'
import { placeWidget } from './placement.ts'

const FIRST = { top: 28, left: 24 }

/** Where the widget stands. It goes along with its line, and stays when that is scrolled out of sight. */
export function usePlacement(
  view: CodeView,
  { startLineNumber, startColumn }: IRange,
  box: RefObject<HTMLElement | null>,
  /** It may have another size when this changes. */
  state: string,
): { top: number; left: number } {
  const [place, setPlace] = useState(FIRST)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the state stands for the size
  useLayoutEffect(() => {
    const measure = () => {
      const line = view.getScrolledVisiblePosition({ lineNumber: startLineNumber, column: startColumn })
      const { width, height } = view.getLayoutInfo()
      if (!line || !box.current || line.top < 0 || line.top > height) return
      const { offsetWidth, offsetHeight } = box.current
      setPlace(placeWidget(line, { width, height }, { width: offsetWidth, height: offsetHeight }))
    }
    measure()
    const ears = [view.onDidScrollChange(measure), view.onDidLayoutChange(measure)]
    return () => {
      for (const ear of ears) ear.dispose()
    }
  }, [view, startLineNumber, startColumn, box, state])
  return place
}
