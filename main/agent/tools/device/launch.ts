/*
 * Starts an application on the user's desktop once the launch has been approved under the same
 * procedure as a shell command. The approval step is exported, so that opening a file that runs
 * can ask in the same way.
 */
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolContext } from '../../toolkit/context.ts'
import { shQuote } from '../../toolkit/quoting.ts'
import { approveCommand } from '../shell/approveCommand.ts'
import { onDesktop } from './onDesktop.ts'

const TITLES = {
  safe: 'Launch application',
  warn: 'Launch risky application',
  danger: 'Launch DANGEROUS application',
}

export const launchApp = onDesktop('Launching applications is', async (desktop, args, ctx) => {
  const app = asString(args.app).trim()
  if (app === '') return fail('Missing required parameter: app')
  // A leading dash could be taken for an option instead of a program name.
  if (app.startsWith('-')) return fail(`device_launch_app: "${app}" is no name of an application.`)
  // Approval has to come before the desktop call, since a started program cannot be taken back.
  if (!(await approveLaunch(app, ctx))) return denied(ctx)
  const launched = await desktop.launchApp(app)
  return launched.ok
    ? ok(`Launched ${app} (by ${launched.how}).`)
    : fail(`device_launch_app: ${launched.error}`)
})

/** As the command that it is, so that no program slips past what holds for commands. */
export const approveLaunch = (program: string, ctx: ToolContext): Promise<boolean> =>
  approveCommand(/^[\w./+-]+$/.test(program) ? program : shQuote(program), ctx.workspace, TITLES, ctx)
