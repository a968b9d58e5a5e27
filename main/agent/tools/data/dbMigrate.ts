import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pickPython } from '../../../services/shell/python.ts'
import { asString } from '../../toolkit/args.ts'
import type { ToolArgs, ToolContext, ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, notInstalled } from '../../toolkit/failures.ts'
import { findProjectTool, type ProjectTool, runProjectTool } from './projectRun.ts'

const TOOLS: Record<string, ProjectTool & { command: string }> = {
  prisma: {
    isIn: (folder) => existsSync(join(folder, 'prisma', 'schema.prisma')),
    program: 'prisma',
    install: 'run "npm install --save-dev prisma" in the project',
    command: 'npx --no-install prisma migrate deploy',
  },
  knex: {
    isIn: (folder) => readdirSync(folder).some((name) => /^knexfile\.[cm]?[jt]s$/.test(name)),
    program: 'knex',
    install: 'run "npm install knex" in the project',
    command: 'npx --no-install knex migrate:latest',
  },
  django: {
    isIn: (folder) => existsSync(join(folder, 'manage.py')),
    program: 'python',
    install: 'install Python from https://www.python.org/downloads/, and run "pip install django"',
    command: 'manage.py migrate',
  },
}

/** Brings the project's database up to date, with the tool that the project is made with. */
export async function dbMigrate(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const extra = asString(args.extra).trim()
  if (!/^[\w/= -]*$/.test(extra))
    return coreFail('db_migrate', '"extra" holds other characters', 'use letters, digits and - _ / = only')
  const found = await findProjectTool('db_migrate', TOOLS, { asked: args.tool, dir: args.dir }, ctx)
  if ('output' in found) return found
  const { folder, tool } = found
  const python = tool === TOOLS.django ? await pickPython() : ''
  if (python === null) return notInstalled('db_migrate', tool.program, tool.install)
  const command = [python, tool.command, extra].filter(Boolean).join(' ')
  return runProjectTool('db_migrate', { folder, tool, command, title: 'Migrate the database' }, ctx, () => '')
}
