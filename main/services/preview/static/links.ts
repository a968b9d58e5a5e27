/** Shows one file by itself: `src` is its path in the served folder. */
export const VIEWER_ROUTE = '/__varova/view'
/** Followed by a path in the served folder: the file as it is, and never as a page. */
export const RAW_ROUTE = '/__varova/raw/'
/** Followed by a script that the viewer loads. */
export const LIBRARY_ROUTE = '/__varova/lib/'

export const encodePath = (path: string): string => path.split('/').map(encodeURIComponent).join('/')

export const viewerLink = (path: string): string => `${VIEWER_ROUTE}?src=${encodeURIComponent(path)}`
