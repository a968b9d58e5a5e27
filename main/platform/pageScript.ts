/** What runs in a page goes there as text: modules in the order in which they need each other, then a call. */
export function pageScript(modules: readonly string[], call: string): string {
  const text = modules
    .join('\n')
    .replace(/^import .*$/gm, '')
    .replace(/^export /gm, '')
  return `(() => {${text}\n${call}})()`
}
