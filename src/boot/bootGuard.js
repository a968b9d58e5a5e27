// Stands alone in the page's head, in front of every module: it tells the user when the page never starts.
;(() => {
  const mounted = () => document.documentElement.dataset.appMounted === '1'
  let shown = false
  let ticks = 0

  addEventListener(
    'error',
    (event) => {
      const place = event.filename ? `${event.filename}:${event.lineno}` : ''
      show('script error', event.message || 'unknown', place)
    },
    // A script or style sheet that can't be loaded is only seen on its way down.
    true,
  )
  addEventListener('unhandledrejection', ({ reason }) =>
    show('unhandled rejection', String(reason?.stack || reason?.message || reason)),
  )
  const timer = setInterval(() => {
    ticks += 1
    if (ticks === 3) show('boot timeout', 'app bundle loaded but never mounted (root empty)')
    if (ticks === 3 || shown || mounted()) clearInterval(timer)
  }, 1500)

  /** @param {string} kind @param {string} message @param {string} [place] */
  function show(kind, message, place) {
    if (shown || mounted()) return
    shown = true
    const screen = document.createElement('div')
    screen.dataset.plmBootError = '1'
    screen.style.cssText =
      'position:fixed;inset:0;z-index:2147483647;overflow:auto;padding:48px;background:#101314;color:#e8e6e1;' +
      'font:14px/1.6 system-ui,sans-serif'
    add('h1', 'Varova failed to start', 'margin:0 0 12px;font-size:20px')
    add(
      'p',
      'The interface could not initialize. Details below help diagnose the issue (also logged by the app):',
    )
    add(
      'pre',
      `${kind}: ${message}${place ? `\n${place}` : ''}`.slice(0, 4000),
      'white-space:pre-wrap;overflow-wrap:anywhere;padding:12px;background:#1b2022;border-radius:6px',
    )
    add(
      'p',
      'Report this text to support. Full log: Settings → Advanced → Open logs (%APPDATA%/VAVEDI/logs/main.log)',
    )
    ;(document.body ?? document.documentElement).append(screen)

    /** @param {string} tag @param {string} text @param {string} [style] */
    function add(tag, text, style = '') {
      const element = document.createElement(tag)
      element.textContent = text
      element.style.cssText = style
      screen.append(element)
    }
  }
})()
