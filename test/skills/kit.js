// What the checks of the tasks share. Each is a program that runs in the folder where the agent has worked.
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

/** What the agent said to the user. */
export const answer = () => readFileSync(0, 'utf8')

/** The tools that it called, in their order. */
export const calls = () => (process.env.SKILL_CALLS ?? '').split(' ').filter(Boolean)

/** A module of the project, as it is now. @param {string} file @returns {Promise<any>} */
export const load = (file) => import(pathToFileURL(resolve(file)).href)

/** @param {string} file */
export const text = (file) => readFileSync(file, 'utf8')

/** The same file as the agent has found it. @param {string} file */
export const before = (file) => readFileSync(join(dirname(process.argv[1] ?? ''), 'files', file), 'utf8')

/** @param {string} program @param {string[]} args */
export const run = (program, ...args) =>
  execFileSync(program, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'], timeout: 60_000 })
