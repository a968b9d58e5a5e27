// Goes into the probed page as text, and looks for what is the same at every width. What it returns crosses as JSON.

/** @returns {{ kind: string, detail: string, count: number }[]} */
export function checkOnce() {
  const pictures = [...document.querySelectorAll('img:not([alt])')]
  const silent = [...document.querySelectorAll('button,[role="button"],a')].filter(
    (element) => !element.textContent?.trim() && !element.getAttribute('aria-label'),
  )
  const firstPicture = pictures[0]?.getAttribute('src')?.slice(0, 40) ?? ''
  return [
    {
      kind: 'viewport-meta',
      detail: 'missing <meta name="viewport"> — mobile renders zoomed-out',
      count: document.querySelector('meta[name="viewport" i]') ? 0 : 1,
    },
    {
      kind: 'lang-attr',
      detail: '<html> has no lang attribute — screen readers + hyphenation break',
      count: document.documentElement.lang ? 0 : 1,
    },
    {
      kind: 'img-alt',
      detail: `${pictures.length} <img> without alt (first: ${firstPicture})`,
      count: pictures.length,
    },
    {
      kind: 'unlabelled-interactive',
      detail: `${silent.length} buttons/links with no text and no aria-label`,
      count: silent.length,
    },
    { kind: 'page-title', detail: '<title> is empty', count: document.title.trim() ? 0 : 1 },
  ].filter(({ count }) => count > 0)
}
