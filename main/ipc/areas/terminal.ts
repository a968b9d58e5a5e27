/*
 * Passes the page's terminal requests on to the terminal service, with ids, commands and folders
 * as texts. The command without a terminal goes through askToRunTests instead.
 */
import type { TERMINAL } from '../../../shared/bridge/terminal.ts'
import { askToRunTests } from '../../services/shell/testCommand.ts'
import { create, exec, interrupt, write } from '../../services/terminals/terminals.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** The terminals of the page, and its one command without a terminal. */
export const terminal: Forwards<typeof TERMINAL> = {
  termCreate: (cwd) => create(textOf(cwd)),
  termExec: (id, command, cwd) => exec(textOf(id), textOf(command), textOf(cwd)),
  termInterrupt: (id) => interrupt(textOf(id)),
  termWrite: (id, data) => write(textOf(id), textOf(data)),
  // A missing time limit, or one that is no number, becomes 0; '5000' becomes 5000.
  cmdRun: (command, cwd, timeoutMs) => askToRunTests(textOf(command), textOf(cwd), Number(timeoutMs) || 0),
}
