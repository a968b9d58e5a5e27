import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { ToolDef } from '../../../../shared/tools/types.ts'
import type { StreamArgs } from '../types.ts'
import { digest, recordOf } from './place.ts'
import type { Refused } from './refusals.ts'

const NAME = /^[a-zA-Z0-9_-]{1,64}$/

/** The name under which a tool is offered. */
export const wireName = (name: string): string =>
  NAME.test(name) ? name : `${name.replace(/[^a-zA-Z0-9_-]/g, '_').slice(0, 54)}_${digest(name)}`

export function lawfulTools(args: StreamArgs, refused: Refused): ToolDef[] {
  if (refused.anyTool) return []
  const tools = args.tools.map((tool) => ({ ...tool, name: wireName(tool.name) }))
  const accepted = tools.filter(({ name }) => !refused.tools.has(name))
  if (!recordOf(args).takes.typeInBranches) return accepted
  return accepted.map((tool) => ({
    ...tool,
    parameters: typeInBranches(tool.parameters) as typeof tool.parameters,
  }))
}

/** A schema whose `type` beside `anyOf` stands in the branches, which says the same. */
export function typeInBranches(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(typeInBranches)
  if (!isRecord(schema)) return schema
  const members = Object.fromEntries(
    Object.entries(schema).map(([name, value]) => [name, typeInBranches(value)]),
  )
  const { type, anyOf, ...rest } = members
  if (!Array.isArray(anyOf) || (typeof type !== 'string' && !Array.isArray(type))) return members
  return { ...rest, anyOf: anyOf.map((branch) => (isRecord(branch) ? { type, ...branch } : branch)) }
}
