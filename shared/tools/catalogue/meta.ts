import { rosterLine } from '../../run/roster.ts'
import { bool, int, list, obj, oneOf, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

export const META_TOOLS = {
  todo_write: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Replace the shared todo list that the user sees. Use it to plan and track multi-step work; always send the full list.',
    parameters: obj(
      {
        todos: list(
          obj(
            {
              id: str('Short stable id, such as "step-1"'),
              content: str('What needs doing, in one concise line'),
              status: oneOf(['pending', 'in_progress', 'completed'], 'Where this item stands'),
            },
            ['id', 'content', 'status'],
          ),
          'The full replacement list',
        ),
      },
      ['todos'],
    ),
  },
  task: {
    kind: 'meta',
    profile: 'workflow',
    description: `Use to delegate a focused sub-task to a specialist subagent with its own context window and tool set; choose the specialist with agent from the roster: ${rosterLine()}. The research specialists (explore, web-research, spec) work read-only unless the task requires changes. A subagent cannot talk to the user, so the prompt must stand on its own. Do NOT delegate trivial one-step work. Example: {agent:"explore", description:"Locate the auth flow", prompt:"Find where src/ checks logins; report files and lines."}.`,
    parameters: obj(
      {
        agent: str(
          'Specialist id from the roster, such as "explore", "test" or "review" (default "general")',
        ),
        description: str('One-line summary of the task'),
        prompt: str('Full instructions and context for the subagent'),
        background: bool(
          'Return at once and keep working; the result arrives later as a background_done message. Keep only a few such tasks running at once',
        ),
      },
      ['description', 'prompt'],
    ),
  },
  sys_info: {
    kind: 'meta',
    profile: 'core',
    description:
      'Read-only host snapshot: OS platform/release/arch, CPU count and model, total/free memory, uptime, hostname, current user and runtime versions. No approval needed.',
    parameters: obj({}),
  },
  network_info: {
    kind: 'meta',
    profile: 'web',
    description:
      'Read-only network summary: hostname and every network interface with addresses (IPv4/IPv6, internal/external).',
    parameters: obj({}),
  },
  env_probe: {
    kind: 'meta',
    profile: 'core',
    description:
      'Read-only environment report for the workspace, in one call: versions of node, npm, python, pip and git; operating system, CPUs and memory; the package managers found (pnpm, yarn, bun, poetry) and Docker; whether ffmpeg, ffprobe and xdotool are available; and the desktop session (PowerShell on Windows, DISPLAY on Linux). Call it before desktop_control or media_ffmpeg. The report is cached per workspace for 30 minutes.',
    parameters: obj({}),
  },
  schema_docs: {
    kind: 'meta',
    profile: 'workflow',
    description:
      "Read-only summary of the project's API surface. Uses an OpenAPI or Swagger document where one exists, and otherwise scans the route declarations of Express, Fastify, Flask and FastAPI. Routes come back grouped by file, one line each as method, path and file:line, at most 400 routes.",
    parameters: obj({}),
  },
  checkpoint_save: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Save a named checkpoint of the workspace files, so that the user can roll back later. Use it before a risky refactor, or when the user asks for a checkpoint.',
    parameters: obj({ label: str('Short label, such as "before-auth-refactor" (default "manual")') }),
  },
  pin_context: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Pin a note or snippet so that it survives the pruning of tool results and the compaction of the conversation: pinned items are put back into the system prompt on every turn.',
    parameters: obj({
      action: oneOf(['add', 'list', 'remove', 'clear'], 'What to do (default add)'),
      text: str('The text to pin (add)'),
      label: str('Short label'),
      id: str('Id of the pin to remove'),
    }),
  },
  checkpoint_list: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'List the saved checkpoints of the workspace (id, label, time, number of files), to choose one for checkpoint_restore. Use it when the user asks which checkpoints exist, or before a rollback.',
    parameters: obj({}),
  },
  checkpoint_restore: {
    kind: 'meta',
    profile: 'workflow',
    description:
      "Rewind the workspace's files to a saved checkpoint; call checkpoint_list first to find its id. Prefer it over reverting by hand when the user asks to undo a refactor or to roll back. The restore is atomic and reports what it restored.",
    parameters: obj({ id: str('Checkpoint id from checkpoint_list, such as "cp-1709123456-abc"') }, ['id']),
  },
  propose_plan: {
    kind: 'meta',
    profile: 'workflow',
    description:
      "Submit a structured implementation plan for the user's approval, in place of a free-form essay: in plan mode, or before any multi-step change. The user gets a dialog to approve or revise it, and can grant autonomous execution, ask to confirm each edit, or send feedback.",
    parameters: obj(
      {
        title: str('Short plan title, such as "Add JWT refresh flow"'),
        steps: list(
          { type: 'string' },
          'The implementation steps in order, each concrete and naming the files to touch',
        ),
        risks: list({ type: 'string' }, 'Known risks and trade-offs'),
      },
      ['title', 'steps'],
    ),
  },
  use_skill: {
    kind: 'meta',
    profile: 'workflow',
    description:
      "Load a reusable skill and follow it. Skills come from the workspace (.varova/skills), the user's global library and the built-in library; the SKILLS index in your system prompt lists them all. The result is the whole skill with the names of its companion files (scripts/, references/), which you can read with read_file where the skill needs them.",
    parameters: obj({ slug: str('Skill slug from the SKILLS index, such as "deploy-checklist"') }, ['slug']),
  },
  create_skill: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Save a reusable skill (name, description, Markdown instructions) into the skill library, so that later sessions can load it with use_skill. Use it for a durable procedure worth repeating: a deployment ritual, a review checklist, a data-pipeline recipe. The workspace scope is this project only, the global scope every project. The body holds step-by-step instructions, conventions and pitfalls, not a one-off solution.',
    parameters: obj(
      {
        name: str('Skill name, such as "Deploy checklist"'),
        description: str('One-line description, used to match the skill in the SKILLS index'),
        body: str(
          "Body of the skill's SKILL.md: Markdown instructions for a future agent, at most about 200 lines",
        ),
        scope: oneOf(['workspace', 'global'], 'Where to save it (default workspace)'),
      },
      ['name', 'body'],
    ),
  },
  remember: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Save, or forget, an explicit durable memory at once, in the middle of a task. Four kinds: user (who the user is, preferences), feedback (how you should work with them), project (goals, constraints, progress) and reference (outside links). User and feedback facts go to the learned user model (VAVEDI DNA); project and reference facts go to the "## Remembered" section of the workspace\'s MEMORY.md, which every later session here sees. Forget removes matching entries. Only for stated facts and decisions, never for passing task state.',
    parameters: obj(
      {
        content: str('The fact in one or two sentences that stand on their own (forget: the text to remove)'),
        kind: oneOf(['user', 'feedback', 'project', 'reference'], 'Kind of the fact (default project)'),
        action: oneOf(['remember', 'forget'], 'What to do (default remember)'),
        scope: oneOf(['project', 'user'], 'Older way of giving the kind'),
      },
      ['content'],
    ),
  },
  review_diff: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Have the Code Reviewer specialist review the current working diff (against HEAD): returns findings ranked by severity (critical, major, minor, nit) with file:line. Use it before you claim that a non-trivial change is done, or when the user asks for a review.',
    parameters: obj({}),
  },
  dna_note: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Record a durable preference, correction or workflow of the user in the learned user model, so that later sessions adapt without being told again. Only for explicit, reusable facts, never for one-off task details.',
    parameters: obj(
      {
        note: str('The durable fact in one sentence'),
        kind: oneOf(
          ['preference', 'correction', 'workflow'],
          'preference: a choice of style or tooling; correction: the user corrected your behaviour; workflow: a repeated procedure',
        ),
      },
      ['note'],
    ),
  },
  recall_memory: {
    kind: 'meta',
    profile: 'workflow',
    description:
      "Search past sessions, and the patterns learned in the user model, for earlier work on a topic: fixes, decisions, commands, pitfalls. Use it when the user refers to earlier work, or when earlier context would help. Each hit gives the session's title and its best-matching excerpt.",
    parameters: obj({ query: str('Search terms'), limit: int('Most results, 1 to 8 (default 4)') }, [
      'query',
    ]),
  },
  ask_user: {
    kind: 'meta',
    profile: 'workflow',
    description:
      "Ask the user a clarifying question, with optional choice buttons. Only when the answer really changes what gets built (the stack, the scope, where credentials are kept), never for what you can decide or look up. The answer arrives as this tool's result.",
    parameters: obj(
      {
        question: str('The question, specific and short'),
        choices: list({ type: 'string' }, '2 to 4 concrete options, shown as buttons'),
        allow_text: bool('Whether the user may also type an answer (default true)'),
      },
      ['question'],
    ),
  },
  tool_help: {
    kind: 'meta',
    profile: 'core',
    description:
      'Use it FIRST when you are unsure which of the 145 tools fits: without arguments it returns a short roster by family and a which-tool cheat sheet, query searches names and descriptions, category lists one family. Do NOT guess a tool name, and do not read through the raw tool list. Examples: {query:"download"} or {category:"lsp"}.',
    parameters: obj({
      query: str('Keyword searched in tool names and descriptions, such as download, pdf or python'),
      category: str('One family to list: fs, exec, web, lsp, documents, device, meta or mcp'),
    }),
  },
} satisfies Record<string, ToolRow>
