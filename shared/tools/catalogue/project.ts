/*
 * Declares the rows for tools that run project work through external programs: tests, linters, git
 * and its hosting clients, debuggers, databases, audits and builds. Their descriptions tell the
 * caller which program is picked, when approval is asked for and what comes back if a client is
 * missing. The debugger rows depend on a single session: debug_start opens it, debug_state,
 * debug_eval and debug_step work at its current stop, and debug_stop ends it and returns the
 * evidence gathered on the way. The worktree rows are a pair as well, tied together by the slug.
 */
import { bool, int, list, obj, oneOf, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

/**
 * Shared by db_query and db_seed, where it fills the parameter called kind; that is a different
 * thing from the row's own kind, which is 'exec' for both. Neither row lists the parameter as
 * required, in keeping with the sqlite default. The choice decides how db is to be read: a file
 * path for sqlite, a connection string for postgres or mysql. A new engine added here is offered
 * by both tools at once, so their descriptions, which name the clients used, need the same change.
 * The engine parameter of a11y_audit has its own list and does not use this constant.
 */
const engine = oneOf(['sqlite', 'postgres', 'mysql'], 'Database engine (default sqlite)')
/**
 * Fills the dir parameter of db_migrate and e2e_run, and neither requires it, so leaving it out
 * means the workspace root. In a repository with several packages it selects the one whose files
 * decide between Prisma, Knex and Django, or between Playwright and Cypress. export_project
 * describes its dir in a string of its own, so rewording this one leaves that row as it is.
 */
const projectDir = str('Project subfolder inside the workspace (default: the workspace root)')

/**
 * Required lists here hold only what a call needs in all cases; parameters tied to one action say
 * so in their text. git_local requires action alone, since message belongs to commit, branch to
 * checkout and limit to log. db_seed requires only db because sql and file are alternatives.
 * Bounds are likewise given in words: notebook_run's timeout_ms is in milliseconds, so its default
 * of 30000 is 30 seconds and its maximum of 120000 is two minutes. For worktrees, the name
 * fix-auth gives the path ../vavedi-fix-auth and the branch vavedi/fix-auth, and worktree_remove
 * expects the bare slug, not either of those.
 */
export const PROJECT_TOOLS = {
  test_run: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Use to VERIFY after code changes: finds the project\'s test command (jest, vitest, pytest, cargo, go) and returns the end of the output plus a parsed FAILURES section with file:line references. Pass pattern to run one named test. Do NOT use it for lint or style (lint_check). Example: {pattern:"login"}.',
    parameters: obj({
      pattern: str(
        "Test-name filter, passed as the runner's own option (jest and vitest -t, pytest -k, go test -run, cargo's positional filter)",
      ),
    }),
  },
  lint_check: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Use to run the project\'s linter without interaction and get its errors and warnings summed up; it takes the first it finds of eslint, tsc --noEmit, ruff or flake8, and cargo clippy. Do NOT use it for test failures (test_run) or for the type errors of one file (lsp_diagnostics). Example: {path:"src/app.ts"}.',
    parameters: obj({
      path: str(
        'File or folder to lint, workspace-relative or absolute (default: the workspace root); the TypeScript check always covers the whole project',
      ),
    }),
  },
  worktree_create: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Use to make an isolated git worktree for parallel or risky work: returns its path (../vavedi-<name>) and branch (vavedi/<name>). Uncommitted changes are not copied into it. Do NOT use it for ordinary branching (git_local); to list worktrees run git worktree list (run_command). Example: {name:"fix-auth"}.',
    parameters: obj(
      { name: str('Short slug of a to z, 0 to 9, hyphen and underscore, 1 to 40 characters') },
      ['name'],
    ),
  },
  worktree_remove: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Use to remove a worktree made by worktree_create and delete its vavedi/<name> branch. Do NOT remove one with uncommitted changes without the user\'s agreement; it takes force true. Example: {name:"fix-auth"}.',
    parameters: obj(
      {
        name: str('The slug used with worktree_create'),
        force: bool('Remove even a worktree with uncommitted changes (default false)'),
      },
      ['name'],
    ),
  },
  diff_stat: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Read-only summary of the working tree: each changed file with its insertions and deletions, staged or not, plus the untracked files; at most 100 files.',
    parameters: obj({}),
  },
  git_local: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Use for common git operations on the workspace\'s repository without the quoting risks of a shell line; read-only actions run freely, changing ones ask for approval. Do NOT use it for pull requests on GitHub or GitLab (git_platform) or for rare one-off git commands (run_command). Example: {action:"status"}.',
    parameters: obj(
      {
        action: oneOf(['status', 'diff', 'log', 'branch', 'init', 'add', 'commit', 'checkout'], 'What to do'),
        paths: list(
          { type: 'string' },
          'Paths for add and diff, workspace-relative or absolute inside the workspace',
        ),
        message: str('Commit message (commit)'),
        branch: str('Branch name (checkout)'),
        limit: int('Number of commits (log; default 20)'),
      },
      ['action'],
    ),
  },
  create_pull_request: {
    kind: 'exec',
    profile: 'workflow',
    description:
      "Open a GitHub pull request from the current branch and return its URL. It uses the gh command-line client, which must be installed and signed in (gh auth login), and asks for the user's approval.",
    parameters: obj(
      {
        title: str("The pull request's title"),
        body: str('Description in Markdown: what changed, why, how it was verified'),
        base: str("Target branch (default: the repository's default branch)"),
        draft: bool('Open it as a draft'),
      },
      ['title', 'body'],
    ),
  },
  pr_status: {
    kind: 'exec',
    profile: 'workflow',
    description: 'List the open pull requests of the current repository with number, title, state and URL.',
    parameters: obj({}),
  },
  git_platform: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Work with pull requests and issues on GitHub (through gh) or GitLab (through glab). Creating ones asks for approval. A missing client, sign-in or remote is reported with the exact hint.',
    parameters: obj(
      {
        provider: oneOf(
          ['auto', 'github', 'gitlab'],
          'Where the repository lives (default auto: chosen from the clients installed)',
        ),
        action: oneOf(['list_prs', 'create_pr', 'list_issues', 'create_issue'], 'What to do'),
        title: str('Title (create_pr, create_issue)'),
        body: str('Description (create_pr, create_issue)'),
        base: str("Target branch (create_pr; default: the repository's default branch)"),
        limit: int('Items of the list actions (default 10, max 30)'),
      },
      ['action'],
    ),
  },
  debug_start: {
    kind: 'exec',
    profile: 'advanced',
    description:
      'Attach a REAL debugger (Debug Adapter Protocol) to a Node or Python script: sets the breakpoints, launches the program paused and reports the live variables at the stop. For hard bugs it beats print debugging. One session at a time.',
    parameters: obj(
      {
        kind: str('node or python; python uses debugpy, which is installed automatically'),
        program: str('Path of the script to debug'),
        args: list({ type: 'string' }, "The program's arguments"),
        breakpoints: list(
          obj(
            {
              file: str('Source file'),
              line: int('1-based line'),
              condition: str('Stop only when this expression holds'),
            },
            ['file', 'line'],
          ),
          'Where to stop',
        ),
      },
      ['kind', 'program'],
    ),
  },
  debug_state: {
    kind: 'exec',
    profile: 'advanced',
    description:
      "The debugger's current position (file:line and frame) and the live variables of the top scope. It does not step.",
    parameters: obj({}),
  },
  debug_eval: {
    kind: 'exec',
    profile: 'advanced',
    description: "Evaluate an expression in the debugger's paused top frame and return its value.",
    parameters: obj({ expression: str('Expression to evaluate, such as len(items) or config.port') }, [
      'expression',
    ]),
  },
  debug_step: {
    kind: 'exec',
    profile: 'advanced',
    description:
      'Move the debugger: continue to the next breakpoint, next over the current line, stepIn, or stepOut. Watched expressions are recorded at every stop as root-cause evidence.',
    parameters: obj(
      {
        action: str('continue, next, stepIn or stepOut'),
        evaluate: list(
          { type: 'string' },
          'Expressions to evaluate at the next stop; they are kept in the evidence trail',
        ),
      },
      ['action'],
    ),
  },
  debug_stop: {
    kind: 'exec',
    profile: 'advanced',
    description:
      "End the debug session and return the root-cause evidence trail: every stop with its position and variables. It is attached to the run's proof.",
    parameters: obj({}),
  },
  notebook_run: {
    kind: 'exec',
    profile: 'advanced',
    description:
      "Run one code cell of a Python notebook with the real Python runtime, after approval. Its stdout and stderr are written into the cell's outputs and its execution count goes up. Only Python kernels are supported.",
    parameters: obj(
      {
        path: str('Workspace-relative .ipynb path'),
        index: int('0-based cell index'),
        timeout_ms: int('Time limit in milliseconds (default 30000, max 120000)'),
      },
      ['path', 'index'],
    ),
  },
  db_query: {
    kind: 'exec',
    profile: 'workflow',
    description:
      "Run SQL against a real database: SQLite, PostgreSQL (through psql) or MySQL (through mysql), with install hints when a client is missing. Read-only by default (SELECT, SHOW, PRAGMA, EXPLAIN); a writing statement needs write true and the user's approval. Database files stay inside the workspace unless the run has full access. Results are capped.",
    parameters: obj(
      {
        kind: engine,
        db: str(
          'SQLite file path (workspace-relative allowed), or a connection string for postgres and mysql',
        ),
        sql: str('One statement or a short script'),
        write: bool("Allow INSERT, UPDATE and DDL; needs the user's approval (default false)"),
        limit: int('Most rows returned (default 100, max 200)'),
      },
      ['sql'],
    ),
  },
  db_seed: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Seed a database (SQLite, PostgreSQL through psql, MySQL through mysql) with several statements at once, from inline SQL or from a .sql file inside the workspace. When a client is missing it gives an install hint. It always asks for approval, answers with a summary of rows or statements, and never repeats credentials.',
    parameters: obj(
      {
        kind: engine,
        db: str('SQLite file path or a connection string'),
        sql: str('Inline seed SQL, several statements allowed'),
        file: str('Or the path of a .sql seed file inside the workspace'),
      },
      ['db'],
    ),
  },
  db_migrate: {
    kind: 'exec',
    profile: 'workflow',
    description:
      "Run the project's real database migrations with Prisma, Knex or Django, whichever its files show. That is npx prisma migrate deploy, npx knex migrate:latest or python manage.py migrate. It asks for approval, and refuses with set-up hints when none is present. Output is capped.",
    parameters: obj({
      tool: oneOf(['auto', 'prisma', 'knex', 'django'], 'Migration tool (default auto: detected)'),
      dir: projectDir,
      extra: str('Extra flags for the migration command; letters, digits and - _ / = only'),
    }),
  },
  lighthouse: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Run a REAL Lighthouse audit of a web page and report the four category scores and the key metrics FCP, LCP, TBT and CLS. When Lighthouse is missing it refuses with the exact install hint. Output is capped.',
    parameters: obj(
      {
        url: str('HTTP or HTTPS URL to audit; local development servers are allowed'),
        categories: str(
          'Comma-separated list out of performance, accessibility, best-practices, seo (default: all four)',
        ),
      },
      ['url'],
    ),
  },
  e2e_run: {
    kind: 'exec',
    profile: 'workflow',
    description:
      "Run the project's real end-to-end tests with Playwright or Cypress, whichever its configuration shows, and get a capped summary of passes and failures. It asks for approval, and refuses with install hints when neither is present.",
    parameters: obj({
      framework: oneOf(['auto', 'playwright', 'cypress'], 'Test framework (default auto: detected)'),
      dir: projectDir,
      spec: str('Test file or glob that narrows the run; safe characters only'),
    }),
  },
  a11y_audit: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Audit the accessibility of a page with axe or pa11y when one is installed, and get a parsed summary of violations. Otherwise it checks the HTML itself (language, title, alternative texts, form, button and link labels, heading order, viewport) and says that it fell back. Output is capped.',
    parameters: obj(
      {
        target: str('HTTP or HTTPS URL, or the path of a local .html file (workspace-relative allowed)'),
        engine: oneOf(
          ['auto', 'axe', 'pa11y', 'heuristic'],
          'Engine (default auto: axe, then pa11y, then the heuristic)',
        ),
      },
      ['target'],
    ),
  },
  export_project: {
    kind: 'exec',
    profile: 'advanced',
    description:
      "The ship-it tool: runs the project's real build script, then packs the build output into a zip file inside the workspace. Failures are reported plainly: no package.json, no build script, the end of a failed build's output, no output folder.",
    parameters: obj({
      script: str('npm script to run (default: the first present of build, build:prod, package, compile)'),
      dir: str('Project folder inside the workspace (default: the workspace root)'),
      out_dir: str('Build output folder to zip (default: found among dist, build and out)'),
      dest: str('Output zip path (default: <project>-export.zip in the workspace root)'),
    }),
  },
} satisfies Record<string, ToolRow>
