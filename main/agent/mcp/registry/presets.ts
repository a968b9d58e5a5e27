/*
 * Holds the ready-made servers as plain data; nothing is launched or saved here. Most entries
 * spread in the result of a small helper, which supplies the transport together with either a
 * command and its arguments or a url; the Docker entry writes these out itself. The helpers are
 * constants called while the list is being built, so they must stand above it. Where an entry has
 * WORKSPACE as an argument or as its cwd, it carries a placeholder and not a real folder. The ids
 * differ from one another, also where two entries reach the same service, as `github` and
 * `github-remote` do.
 */
import type { McpPreset } from '../../../../shared/mcp.ts'
import { PLACEHOLDER as WORKSPACE } from '../client/child.ts'

/**
 * Documentation folder of the reference servers, without a slash at its end because each entry
 * adds its own: `${REFERENCE}/git` ends in `/src/git`. The last part is the folder's name in that
 * repository and need not equal the id, as `sequential-thinking` with its folder
 * `sequentialthinking` shows. It only serves the docs links; what gets launched is decided by the
 * package name given to the helper.
 */
const REFERENCE = 'https://github.com/modelcontextprotocol/servers/tree/main/src'
/**
 * The same for servers whose source sits in the archive repository: SQLite, GitHub, PostgreSQL,
 * Puppeteer and Slack. Moving an entry from one base to the other changes its docs link and
 * nothing about how it starts.
 */
const ARCHIVED = 'https://github.com/modelcontextprotocol/servers-archived/tree/main/src'

/** A server from npm, and one from PyPI. Both runners fetch it at its first start. */
const npx = (name: string, ...args: string[]) => ({
  transport: 'stdio' as const,
  command: 'npx',
  args: ['-y', name, ...args],
})
/**
 * Takes the package as the first of its arguments, since uvx needs no flag before it. npx above
 * puts `-y` in front, because it may otherwise ask before installing, and the input of a stdio
 * server carries the protocol, so nobody could answer there. The SQLite entry becomes `uvx
 * mcp-server-sqlite --db-path ./data.db`; that path is relative, which is why the entry also sets
 * its cwd to the workspace. Without `as const` the transport would widen to any string and no
 * longer be one exact transport name.
 */
const uvx = (...args: string[]) => ({ transport: 'stdio' as const, command: 'uvx', args })
const hosted = (url: string) => ({ transport: 'http' as const, url })

/** Servers that can be added by their name. An empty variable is for the user to fill in. */
export const PRESETS: readonly McpPreset[] = [
  {
    id: 'filesystem',
    name: 'Filesystem',
    description: 'Read/write/search files inside your current workspace.',
    category: 'Core',
    ...npx('@modelcontextprotocol/server-filesystem', WORKSPACE),
    cwd: WORKSPACE,
    docsUrl: `${REFERENCE}/filesystem`,
  },
  {
    id: 'memory',
    name: 'Memory',
    description: 'Persistent knowledge-graph memory across sessions.',
    category: 'Core',
    ...npx('@modelcontextprotocol/server-memory'),
    docsUrl: `${REFERENCE}/memory`,
  },
  {
    id: 'sequential-thinking',
    name: 'Sequential Thinking',
    description: 'Structured step-by-step reasoning and plan revision.',
    category: 'Reasoning',
    ...npx('@modelcontextprotocol/server-sequential-thinking'),
    docsUrl: `${REFERENCE}/sequentialthinking`,
  },
  {
    id: 'everything',
    name: 'Everything (demo)',
    description: 'Reference server exercising every MCP capability.',
    category: 'Testing',
    ...npx('@modelcontextprotocol/server-everything'),
    docsUrl: `${REFERENCE}/everything`,
  },
  {
    id: 'fetch',
    name: 'Fetch',
    description: 'Fetch web pages and convert them to markdown.',
    category: 'Web',
    ...uvx('mcp-server-fetch'),
    docsUrl: `${REFERENCE}/fetch`,
  },
  {
    id: 'git',
    name: 'Git',
    description: 'Read and analyze the git repo of the current workspace.',
    category: 'Dev tools',
    ...uvx('mcp-server-git'),
    cwd: WORKSPACE,
    docsUrl: `${REFERENCE}/git`,
  },
  {
    id: 'time',
    name: 'Time',
    description: 'Time and timezone conversion utilities.',
    category: 'Core',
    ...uvx('mcp-server-time'),
    docsUrl: `${REFERENCE}/time`,
  },
  {
    id: 'playwright',
    name: 'Playwright',
    description: 'Drive a real browser: navigate, click, screenshot, scrape.',
    category: 'Web',
    ...npx('@playwright/mcp@latest'),
    docsUrl: 'https://github.com/microsoft/playwright-mcp',
  },
  {
    id: 'brave-search',
    name: 'Brave Search',
    description: 'Web and local search via the Brave Search API.',
    category: 'Web',
    ...npx('@brave/brave-search-mcp-server'),
    env: { BRAVE_API_KEY: '' },
    docsUrl: 'https://github.com/brave/brave-search-mcp-server',
  },
  {
    id: 'sqlite',
    name: 'SQLite',
    description: 'Query and explore a SQLite database in the workspace.',
    category: 'Data',
    ...uvx('mcp-server-sqlite', '--db-path', './data.db'),
    cwd: WORKSPACE,
    docsUrl: `${ARCHIVED}/sqlite`,
  },
  {
    id: 'github',
    name: 'GitHub',
    description: 'Repos, issues, PRs and code search through the official GitHub MCP server.',
    category: 'Dev',
    ...npx('@modelcontextprotocol/server-github'),
    env: { GITHUB_PERSONAL_ACCESS_TOKEN: '' },
    docsUrl: `${ARCHIVED}/github`,
  },
  {
    id: 'postgres',
    name: 'PostgreSQL',
    description: 'Read-only exploration of a Postgres database: schemas and safe queries.',
    category: 'Data',
    // The server reads its database from here, and from no variable.
    ...npx('@modelcontextprotocol/server-postgres', 'postgresql://localhost:5432/postgres'),
    docsUrl: `${ARCHIVED}/postgres`,
  },
  {
    id: 'puppeteer',
    name: 'Puppeteer',
    description: 'Second browser driver: navigate, fill forms, screenshot pages.',
    category: 'Web',
    ...npx('@modelcontextprotocol/server-puppeteer'),
    docsUrl: `${ARCHIVED}/puppeteer`,
  },
  {
    id: 'slack',
    name: 'Slack',
    description: 'List channels, read history and post messages in a Slack workspace.',
    category: 'Productivity',
    ...npx('@modelcontextprotocol/server-slack'),
    env: { SLACK_BOT_TOKEN: '', SLACK_TEAM_ID: '' },
    docsUrl: `${ARCHIVED}/slack`,
  },
  {
    id: 'firebase',
    name: 'Firebase',
    description: 'Firebase project tools: Firestore data, auth users, hosting deploys.',
    category: 'Dev',
    ...npx('firebase-tools@latest', 'mcp'),
    docsUrl: 'https://firebase.google.com/docs/cli/mcp-server',
  },
  {
    id: 'supabase',
    name: 'Supabase',
    description: 'Manage Supabase projects: tables, SQL, edge functions, logs.',
    category: 'Data',
    ...npx('@supabase/mcp-server-supabase@latest'),
    env: { SUPABASE_ACCESS_TOKEN: '' },
    docsUrl: 'https://supabase.com/docs/guides/getting-started/mcp',
  },
  {
    id: 'docker',
    name: 'Docker',
    description: 'Containers, images, volumes and compose through the Docker MCP toolkit.',
    category: 'Dev',
    transport: 'stdio',
    command: 'docker',
    args: ['run', '-i', '--rm', 'alpine/socat', 'STDIO', 'TCP:host.docker.internal:2375'],
    docsUrl: 'https://docs.docker.com/ai/mcp-catalog-and-toolkit/',
  },
  {
    id: 'figma',
    name: 'Figma',
    description:
      'Read Figma frames, components and dev-mode metadata for design-to-code handoff. Requires the Figma desktop app or a Figma API token.',
    category: 'Design',
    ...npx('figma-developer-mcp', '--stdio'),
    env: { FIGMA_API_KEY: '' },
    docsUrl: 'https://www.npmjs.com/package/figma-developer-mcp',
  },
  {
    id: 'vercel',
    name: 'Vercel',
    description:
      'Manage Vercel projects, deployments, domains and logs through the official hosted MCP server. Auth: OAuth in browser or header "Authorization: Bearer <VERCEL_TOKEN>".',
    category: 'Dev',
    ...hosted('https://mcp.vercel.com'),
    docsUrl: 'https://vercel.com/docs/mcp/vercel-mcp',
  },
  {
    id: 'linear',
    name: 'Linear',
    description:
      'Issues, projects, cycles and teams in Linear through the official hosted MCP server. Auth: OAuth — Linear opens its sign-in on first connect.',
    category: 'Productivity',
    ...hosted('https://mcp.linear.app/mcp'),
    docsUrl: 'https://linear.app/docs/mcp',
  },
  {
    id: 'cloudflare',
    name: 'Cloudflare Bindings',
    description:
      'Cloudflare Workers platform tools (KV, R2, D1, bindings) — one of the official remote MCP server family; the docs page lists them all. Auth: header "Authorization: Bearer <CLOUDFLARE_API_TOKEN>".',
    category: 'Dev',
    ...hosted('https://bindings.mcp.cloudflare.com/mcp'),
    docsUrl: 'https://developers.cloudflare.com/agents/model-context-protocol/mcp-servers-for-cloudflare/',
  },
  {
    id: 'notion',
    name: 'Notion',
    description:
      'Search, read and update Notion pages and databases via the official server. OPENAPI_MCP_HEADERS must hold a JSON object of headers, such as {"Authorization": "Bearer ntn_****", "Notion-Version": "2022-06-28"}. Or connect to the remote SSE endpoint https://mcp.notion.com/sse instead.',
    category: 'Productivity',
    ...npx('@notionhq/notion-mcp-server'),
    env: { OPENAPI_MCP_HEADERS: '' },
    docsUrl: 'https://github.com/makenotion/notion-mcp-server',
  },
  {
    id: 'github-remote',
    name: 'GitHub (remote)',
    description:
      'Official hosted GitHub MCP server: repos, issues, PRs and code search without a local process. Auth: header "Authorization: Bearer <GITHUB_PERSONAL_ACCESS_TOKEN>" (PAT with repo scope).',
    category: 'Dev',
    ...hosted('https://api.githubcopilot.com/mcp/'),
    docsUrl: 'https://github.com/github/github-mcp-server',
  },
]
