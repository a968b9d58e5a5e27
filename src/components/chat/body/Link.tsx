/*
 * Sorts the links of an answer by their `href`: those with a scheme become ordinary anchors, those
 * with '#' go to PlaceLink, the rest to FileLink. The last two ask useFound whether the target
 * exists, and only then does `following` give the anchor its `href` and click handler.
 */
import { type JSX, type MouseEvent, use, useRef } from 'react'
import type { ExtraProps } from 'react-markdown'
import { useSurfaces } from '../../../hooks/surfaces.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useReducedMotion } from '../../../hooks/useReducedMotion.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCallOr } from '../../../store/bridge.ts'
import { Streaming } from './streaming.ts'
import { linkedPath, linkedPlace } from './targets.ts'

type Anchor = JSX.IntrinsicElements['a']

/** Opens an address outside, a file where files are shown, and scrolls to a heading. Any other link is text. */
export function Link({ node, ...link }: Anchor & ExtraProps) {
  const { href = '' } = link
  if (/^[a-z][a-z+.-]*:/i.test(href)) return <a {...link} target="_blank" rel="noreferrer" />
  return href.startsWith('#') ? <PlaceLink {...link} href={href} /> : <FileLink {...link} href={href} />
}

type Inner = Anchor & { href: string }

function PlaceLink({ href, ...link }: Inner) {
  const self = useRef<HTMLAnchorElement>(null)
  const isStill = useReducedMotion()
  const leads = useFound(async () => linkedPlace(self.current, href) !== undefined, href)
  // Looked up again on each click, as the page may have changed since the check; if the target is
  // gone, nothing happens.
  const go = () =>
    linkedPlace(self.current, href)?.scrollIntoView({ behavior: isStill ? 'auto' : 'smooth', block: 'start' })
  return <a {...link} ref={self} {...(leads && following(href, go))} />
}

function FileLink({ href, ...link }: Inner) {
  const path = linkedPath(
    useAppStore((s) => s.workspace),
    href,
  )
  const hasEditor = useSurfaces().views.some(({ view }) => view === 'editor')
  // A null path is answered with false, without a call over the bridge.
  const isThere = useFound(async () => path !== null && bridgeCallOr('isFile', false, path), path)
  const { openFile, revealFile } = useAppStore.getState()
  const open = () => path && void (hasEditor ? openFile(path) : revealFile(path))
  // `href` was taken out of `link` above, so the anchor has none, and is no link to the browser,
  // until the file is found.
  return <a {...link} {...(isThere && { title: path ?? '', ...following(href, open) })} />
}

/** Whether a link leads somewhere. Asked once the answer is complete: it may speak of what is still to come. */
function useFound(look: () => Promise<boolean>, target: string | null): boolean {
  const isStreaming = use(Streaming)
  // False while loading, too. `isStreaming` is a dependency so that the question is asked again
  // when the answer is complete.
  return useLoad(async () => !isStreaming && (await look()), [isStreaming, target]).data === true
}

const following = (href: string, follow: () => void) => ({
  href,
  // The `href` makes the anchor a real link, but the browser must not navigate to it, or it would
  // leave the page.
  onClick(event: MouseEvent) {
    event.preventDefault()
    follow()
  },
})
