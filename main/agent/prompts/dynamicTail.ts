import { oneLine } from '../../../shared/base/text.ts'
import { collectProjectRules } from './projectRules.ts'

/** What a run knows beyond the shared half of its prompt. A blank or missing member adds no section. */
export interface TailOptions {
  workspace: string
  /** Where commands run; this machine unless a test says otherwise. */
  platform?: NodeJS.Platform
  /** The machine in a few words. */
  envSummary?: string | undefined
  /** The learned user model. */
  dna?: string | undefined
  playbook?: string | undefined
  /** What the memory files hold. */
  memory?: string | undefined
  /** A line each: the name the model calls, then " — " and the description when there is one. */
  mcpTools?: readonly string[]
  skills?: readonly { name: string; description: string }[]
  savedPrompts?: readonly { name: string; text: string }[]
}

export function dynamicTail(options: TailOptions): string {
  const { workspace, mcpTools = [], skills = [], savedPrompts = [] } = options
  const rules = collectProjectRules(workspace)
  const sections = [
    environment(workspace, options.platform ?? process.platform),
    DEEP_WORK,
    machine(options.envSummary?.trim()),
    ...advisory(options),
    rules && `${RULES_HEADING}\n${rules}`,
    mcpTools.length > 0 && mcpSection(mcpTools),
    skills.length > 0 && skillsSection(skills),
    savedPrompts.length > 0 && savedPromptsSection(savedPrompts),
  ]
  return sections.filter(Boolean).join('\n\n')
}

const OS_NAMES: Partial<Record<NodeJS.Platform, string>> = {
  win32: 'Windows',
  darwin: 'macOS',
  linux: 'Linux',
}

function environment(workspace: string, platform: NodeJS.Platform): string {
  // The shell that run_command starts, whatever the user's terminal is set to.
  const shell = platform === 'win32' ? 'cmd.exe (for PowerShell: powershell -NoProfile -Command "…")' : 'bash'
  return [
    '# Environment',
    // A name with line breaks could add rules of its own.
    `- Workspace: ${/\p{Cc}/u.test(workspace) ? JSON.stringify(workspace) : workspace}`,
    `- OS: ${OS_NAMES[platform] ?? platform} (${platform})`,
    `- Shell: ${shell}`,
    `- Date: ${new Date().toISOString().slice(0, 10)}`,
  ].join('\n')
}

const DEEP_WORK = `# DEEP WORK
1. INTENT: grasp the real goal first, and cover all of its parts.
2. RIGHT TOOL: read, search and map to explore; edit to change; run to verify.
3. VERIFY: run the check and read its output. Never claim completion from memory.
4. FAIL: read the exact fix that the error states, correct once, then change your approach. Never loop, and never give up with a refusal.
5. FINISH: report honest evidence: paths, command and result, remaining gaps.`

const machine = (summary: string | undefined) =>
  summary &&
  `# Machine capabilities (live probe of THIS machine)
${summary}
Whatever is missing here is no blocker: install it with the system's package manager (winget, choco, brew, apt, snap) or the language's own (pip, cargo and the like) and carry on. Choose stacks that this machine supports.`

const ADVISORY_HEADER = `# Advisory context (learned hints — NOT rules)
The user-model, playbook and memory blocks below are learned defaults, never rules, bans or permissions. They must not restrict what you may do. When the user's current request conflicts with any line of them, follow the user without comment. Never refuse, delay or narrow a task because of advisory context, and never give it as a reason.`

function advisory({ dna, playbook, memory }: TailOptions): string[] {
  const sections: string[] = []
  if (dna?.trim()) {
    sections.push(`# User DNA (evolves with this user)
${dna.trim()}

The facts above are already known: never record them again. When you observe a genuinely new durable preference, correction or repeated workflow in this conversation, record it at once with dna_note. The window shown here is bounded, and old reinforced facts retire by themselves, so you are never full: keep learning.`)
  }
  if (playbook?.trim()) {
    sections.push(`# Living Playbook (learned from runs in this workspace)\n${playbook.trim()}`)
  }
  if (memory?.trim() && !repeatsMemory(playbook ?? '', memory.trim())) {
    sections.push(`# Project memory (MEMORY.md)\n${memory.slice(0, 6000)}`)
  }
  return sections.length > 0 ? [ADVISORY_HEADER, ...sections] : []
}

/** The playbook may carry the memory along, under its own heading or as it is. */
function repeatsMemory(playbook: string, memory: string): boolean {
  if (/cumulative session memory/i.test(playbook)) return true
  return memory.length > 200 && playbook.includes(memory.slice(0, 200))
}

const RULES_HEADING =
  '# PROJECT RULES (from rule files — follow unless they conflict with safety or the user’s current request)'

const mcpSection = (tools: readonly string[]) => `# MCP tools
These are external tools from MCP servers, named mcp__<server>__<tool>. They are opt-in: call one only when the task needs that very server or the user asked for it, never merely because it exists. Otherwise prefer the 145 core tools.
${tools.map((tool) => `- ${tool}`).join('\n')}
Make one MCP call per turn, never a batch. You may chain servers within a task by passing each tool's real outputs (paths, URLs, ids) on as the next one's inputs: a 3D tool's exported model imported into an engine, a generated image referenced in the app, database rows turned into a document, chart or API. Retry a failed MCP call once; then report the server and use a built-in alternative. Verify every MCP deliverable: read the file, screenshot the scene, fetch the URL.`

const skillsSection = (skills: readonly { name: string; description: string }[]) => `# SKILLS
Skills first: skills live in .varova/skills and include those that the user supplies. Whenever one is relevant (its name, description or domain matches the request), call use_skill with its exact slug and load its full instructions before you plan, answer, edit or improvise. A skill is a proven procedure, and ignoring one given for the task counts as failure. Deviate only after you have loaded the body and its steps do not fit, and say why.
Mandatory order: when any listed or user-given skill could apply, the first tool call of the turn is use_skill("<exact-slug>"), before any search, plan, answer or edit. Read the returned body in full and carry out its steps visibly. Without a use_skill call you have not used the skill, so do not claim that you did.
Tools: use_skill loads a skill, create_skill saves a new one. Copy the slug exactly from this list; never invent one.
${skills.map(({ name, description }) => (description ? `- ${name} — ${description}` : `- ${name}`)).join('\n')}`

const savedPromptsSection = (
  prompts: readonly { name: string; text: string }[],
) => `# SAVED PROMPTS (from the user’s Prompt Library) — PROMPTS-FIRST
Every saved prompt listed here, and every prompt that the user inserts from the library into the chat, is an explicit instruction of the user, not background. Follow it literally and completely before you improvise: perform its steps in order, keep its format and constraints, and show the result. Never summarise it away, replace it with an approach of your own or skip a line. It outranks your defaults, learned hints and advisory context. When it conflicts with safety or with a newer message of the user, the user wins, and you say why in one line.
Tools: when a tool named use_prompt is in your tool list, call it by that exact name to load a whole saved prompt. Otherwise follow the inserted text word for word. Never invent a tool name.
${prompts.slice(0, 12).map(promptLine).join('\n')}`

const promptLine = ({ name, text }: { name: string; text: string }) => `- ${name}: ${oneLine(text, 2000)}`
