import type { JsonSchema } from './types.ts'

/** The schema of an argument object that takes these properties and no others. */
export function obj(properties: Record<string, JsonSchema>, required: readonly string[] = []): JsonSchema {
  return { ...openObj(properties, required), additionalProperties: false }
}

/** The same without the ban on further members. */
export function openObj(
  properties: Record<string, JsonSchema>,
  required: readonly string[] = [],
): JsonSchema {
  return { type: 'object', properties, required }
}

export const str = (description: string): JsonSchema => ({ type: 'string', description })
export const int = (description: string): JsonSchema => ({ type: 'integer', description })
export const bool = (description: string): JsonSchema => ({ type: 'boolean', description })

export const list = (items: JsonSchema, description: string): JsonSchema => ({
  type: 'array',
  items,
  description,
})

export const oneOf = (values: readonly string[], description: string): JsonSchema => ({
  type: 'string',
  enum: values,
  description,
})
