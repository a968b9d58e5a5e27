import { isolated } from '../../../i18n/translator.ts'

/** What is in braces or brackets without a word of Arabic, or a run of Latin letters with the marks that belong to it. */
const CODE = /\{[^{}]*\}|\([\w?, ]+\)|[~./?<]*[A-Za-z](?:[\w./<>?=:, -]*[\w>?=])?/g

/** Names, paths and commands keep their order in an Arabic sentence. */
export const codeInText = (text: string): string =>
  /\p{Script=Arabic}/u.test(text) ? text.replace(CODE, isolated) : text
