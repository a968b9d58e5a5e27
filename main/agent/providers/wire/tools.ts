/*
 * Turns the tools of a call into the list that a provider takes. Names are made lawful first, then
 * refused tools go, then the least needed ones if there are still too many, and last the schemas
 * are rewritten where the provider wants types within branches. The order of the tools that remain
 * is kept throughout.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { ADVANCED_TOOL_NAMES, ESSENTIAL_TOOL_NAMES } from '../../../../shared/tools/profiles.ts'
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
  const { maxTools, typeInBranches: inBranches } = recordOf(args).takes
  // Renamed before the filter, since refused names are read from a request, where tools stand
  // under their wire names.
  const tools = args.tools.map((tool) => ({ ...tool, name: wireName(tool.name) }))
  // Refused tools go before the limit is applied, so that they take no place from others.
  const accepted = mostNeeded(
    tools.filter(({ name }) => !refused.tools.has(name)),
    maxTools,
  )
  if (!inBranches) return accepted
  return accepted.map((tool) => ({
    ...tool,
    parameters: typeInBranches(tool.parameters) as typeof tool.parameters,
  }))
}

/** What can be missed first. A tool that is left out can still be called, and the model can look it up. */
const RANKS: ((tool: ToolDef) => boolean)[] = [
  ({ name }) => ADVANCED_TOOL_NAMES.has(name),
  ({ name, kind }) => kind !== 'mcp' && !ESSENTIAL_TOOL_NAMES.has(name),
  ({ kind }) => kind === 'mcp',
  () => true,
]

/**
 * With 5 tools and room for 3, the surplus is 2. Reversing before the stable sort makes the later
 * of two equally needed tools go first. Without a limit the surplus is below zero and the list
 * returns as it is.
 */
function mostNeeded(tools: ToolDef[], most = Number.POSITIVE_INFINITY): ToolDef[] {
  const surplus = tools.length - most
  if (surplus <= 0) return tools
  const rank = (tool: ToolDef) => RANKS.findIndex((holds) => holds(tool))
  const leastNeeded = tools.toReversed().sort((a, b) => rank(a) - rank(b))
  const left = new Set(leastNeeded.slice(0, surplus))
  return tools.filter((tool) => !left.has(tool))
}

/** A schema whose `type` beside `anyOf` stands in the branches, which says the same. */
function typeInBranches(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(typeInBranches)
  if (!isRecord(schema)) return schema
  const members = Object.fromEntries(
    Object.entries(schema).map(([name, value]) => [name, typeInBranches(value)]),
  )
  const { type, anyOf, ...rest } = members
  if (!Array.isArray(anyOf) || (typeof type !== 'string' && !Array.isArray(type))) return members
  // `{type: 'object', anyOf: [{required: ['a']}]}` becomes `{anyOf: [{type: 'object', required:
  // ['a']}]}`. A branch with a type of its own keeps it, because it is spread last.
  return { ...rest, anyOf: anyOf.map((branch) => (isRecord(branch) ? { type, ...branch } : branch)) }
}
