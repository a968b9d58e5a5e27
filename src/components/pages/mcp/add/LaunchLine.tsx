import { serverCommandSummary } from '../../../../lib/mcp/form.ts'

/** What adding a server will run or reach. It wraps: nobody should agree to a command whose end is cut off. */
export const LaunchLine = ({ of }: { of: Parameters<typeof serverCommandSummary>[0] }) => (
  <code className="mcp-command" dir="ltr">
    {serverCommandSummary(of)}
  </code>
)
