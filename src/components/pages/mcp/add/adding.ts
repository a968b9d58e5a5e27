import type { McpServerForm } from '../../../../lib/mcp/form.ts'

/** Where the ways to a new server lead. The page shows its servers then. */
export interface Adding {
  /** Opens a form, for what the user has to fill in or wants to change first. */
  onForm: (form: McpServerForm) => void
  /** A server was added. */
  onAdded: () => void
}
