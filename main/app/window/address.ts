import type { Switches } from '../switches.ts'

/** Where the page is, with what it has to know from the start. */
export function pageAddress({ devUrl, tourScreen }: Switches, effectsOff: boolean): string {
  const effects = effectsOff ? ['fx=off'] : []
  if (devUrl) return withQuery(devUrl, effects)
  const screen = tourScreen ? [`screen=${encodeURIComponent(tourScreen)}`] : []
  return withQuery('varova://bundle/index.html', [...screen, ...effects])
}

function withQuery(url: string, parts: string[]): string {
  if (parts.length === 0) return url
  return `${url}${url.includes('?') ? '&' : '?'}${parts.join('&')}`
}
