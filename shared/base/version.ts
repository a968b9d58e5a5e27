/** The program's version. It stands in `package.json`; the build writes it in here. */
export const APP_VERSION: string = __APP_VERSION__
