/*
 * Frames the chat column, lets its right edge set the width and takes dropped files anywhere on
 * it. The width comes from useChatWidth, and pointer, double click and keys all change it through
 * the same setWidth. In focus mode the column gets neither a width of its own nor an edge.
 */
import { type PointerEvent, type ReactNode, useRef } from 'react'
import { useFileDrop } from '../../hooks/useFileDrop.ts'
import { useT } from '../../hooks/useT.ts'
import { pickLang } from '../../i18n/translator.ts'
import { useAppStore } from '../../store/appStore.ts'
import { attachFiles } from '../composer/attach/attachFiles.ts'
import { balancedPanelWidth, maxPanelWidth, panelWidthByKey } from './hooks/panelWidth.ts'
import { useChatWidth } from './hooks/useChatWidth.ts'

const HINT = {
  en: 'Drag or press ←/→ to resize · double-click to reset · Enter to balance',
  ar: 'اسحب أو اضغط ←/→ لتغيير الحجم · نقرة مزدوجة للاستعادة · Enter للتوازن',
}

/** The column with the edge that resizes it. Files can be dropped anywhere on it. */
export function ChatFrame({ children }: { children: ReactNode }) {
  const t = useT()
  const language = useAppStore((s) => s.settings.language)
  const isAlone = useAppStore((s) => s.focusMode)
  const { width, windowWidth, setWidth } = useChatWidth()
  const { isOver, handlers } = useFileDrop((files) => void attachFiles(files))
  const panel = useRef<HTMLElement>(null)

  // Follows the pointer until it is let go. With the column from 100 to 500 and a press at 503,
  // the offset is 3. Moving to 603 gives 603 - 3 - 100 = 500 as the width, so the edge does not
  // jump to the pointer at the first move.
  function drag(press: PointerEvent<HTMLElement>): void {
    const edge = press.currentTarget
    // Where the pointer has taken hold of the edge.
    const offset = press.clientX - (panel.current?.getBoundingClientRect().right ?? press.clientX)
    // Measured once, at the press: the left side is taken to stay where it is during the drag.
    const left = panel.current?.getBoundingClientRect().left ?? 0
    const move = (event: globalThis.PointerEvent) => setWidth(event.clientX - offset - left)
    // One abort removes all three listeners, so no drag leaves one behind for the next.
    const release = new AbortController()
    // The edge is narrow and the pointer soon leaves it; captured, its moves still arrive here.
    edge.setPointerCapture(press.pointerId)
    edge.addEventListener('pointermove', move, { signal: release.signal })
    for (const end of ['pointerup', 'pointercancel'])
      edge.addEventListener(end, () => release.abort(), { signal: release.signal })
  }

  return (
    <section
      ref={panel}
      aria-label={t('chat.console')}
      className={isAlone ? 'chat is-alone' : 'chat'}
      style={isAlone ? undefined : { width }}
      {...handlers}
    >
      {children}
      {isOver && <div className="chat-drop">{t('chat.drop')}</div>}
      {!isAlone && (
        // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
        <div
          role="separator"
          aria-orientation="vertical"
          tabIndex={0}
          className="chat-edge"
          aria-label={t('chat.resizePanel')}
          aria-valuemin={320}
          aria-valuemax={maxPanelWidth(windowWidth)}
          aria-valuenow={width}
          aria-valuetext={`${width}px`}
          title={pickLang(language, HINT)}
          onPointerDown={drag}
          onDoubleClick={() => setWidth(balancedPanelWidth(windowWidth))}
          onKeyDown={(event) => {
            // Null means that the key is not one for resizing. It then keeps its default, so Tab
            // still moves on.
            const wanted = panelWidthByKey(event, width, windowWidth)
            if (wanted === null) return
            event.preventDefault()
            setWidth(wanted)
          }}
        />
      )}
    </section>
  )
}
