/** The folder of a project by its name: "My App!! 2" becomes "my-app-2". Empty when nothing of the name can stay. */
export const projectSlug = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\-_ ]/gu, '')
    .trim()
    .replace(/[\s_]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
