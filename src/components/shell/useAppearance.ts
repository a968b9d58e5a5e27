import { useEffect } from 'react'
import type { UiSettings } from '../../../shared/settings/settings.ts'
import { useAppStore } from '../../store/appStore.ts'

/** Writes the appearance settings on the page's root, where the style sheet reads them. */
export function useAppearance(): void {
  const theme = useAppStore((s) => s.settings.theme)
  const known = useAppStore((s) => s.settingsLoaded || s.booted)
  const ui = useAppStore((s) => s.settings.ui)
  const focusMode = useAppStore((s) => s.focusMode)
  const { dataset } = document.documentElement

  useEffect(() => {
    // A theme that only stands in for the stored one would be seen for a moment.
    if (!known) return
    dataset.themeMode = theme === 'follow' ? 'follow' : ''
    if (theme !== 'follow') {
      dataset.theme = theme
      return
    }
    const light = matchMedia('(prefers-color-scheme: light)')
    const follow = () => {
      dataset.theme = light.matches ? 'light' : 'obsidian'
    }
    follow()
    light.addEventListener('change', follow)
    return () => light.removeEventListener('change', follow)
  }, [theme, known, dataset])

  useEffect(() => {
    const { style, classList } = document.documentElement
    const plain = new URLSearchParams(location.search).get('fx') === 'off'
    const { data, variables, marks } = appearanceOf(ui, plain)
    Object.assign(dataset, data)
    for (const [name, value] of Object.entries(variables)) style.setProperty(name, value)
    for (const [name, on] of Object.entries(marks)) classList.toggle(name, on)
  }, [ui, dataset])

  useEffect(() => {
    dataset.focus = focusMode ? 'on' : ''
  }, [focusMode, dataset])

  useEffect(() => {
    Object.assign(dataset, CHAT_LIMITS)
    return () => {
      for (const name of Object.keys(CHAT_LIMITS)) delete dataset[name]
    }
  }, [dataset])
}

/** What the chat column leaves to the work, what it may take, and its balanced width. */
const CHAT_LIMITS = { chatWorkMin: '280', chatMaxPct: '80', chatBalancePct: '55' }

/** What the settings mean for the root. A plain page has no effects, whatever they say. */
export function appearanceOf(ui: UiSettings = {}, plain = false) {
  const { motionSpeed, zoom, accent } = ui
  const speed = typeof motionSpeed === 'number' && motionSpeed > 0 ? motionSpeed : 1
  const fits = typeof zoom === 'number' && zoom >= 0.9 && zoom <= 1.25
  const onUnless = (off: boolean) => (off ? 'off' : 'on')
  const effects = {
    glass: ui.glassLevel ?? 'medium',
    ambient: onUnless(ui.ambientGlow === false),
    specular: onUnless(ui.specularEdges === false),
    accent: typeof accent === 'string' ? accent : 'sage',
    chatwidth: ui.chatWidth ?? 'cozy',
    motion: String(speed),
  }
  return {
    data: {
      ...(plain ? { glass: 'off', ambient: 'off', specular: 'off' } : effects),
      density: ui.density === 'compact' ? 'compact' : 'comfortable',
    },
    variables: {
      ...(!plain && { '--motion-scale': String(Math.min(3, Math.max(0.25, speed))) }),
      '--zoom-factor': String(fits ? zoom : 1),
    },
    marks: { 'fx-off': plain, 'reduce-motion': ui.reduceMotion === true, 'compact-ui': ui.compact === true },
  }
}
