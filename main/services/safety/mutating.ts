import { MAX_COMMAND, segmentsOf } from './commandForms.ts'
import { line, OPTIONS, SAME_STATEMENT } from './patterns.ts'

const MUTATING_RULES: Record<string, RegExp> = {
  'sed -i edits files in place': line`\bsed\s+(?:${OPTIONS}-i|--in-place)\b`,
  'perl -i edits files in place': line`\bperl\s+${OPTIONS}-i\b`,
  'tee writes files': line`\btee\b`,
  'rm deletes files': line`\brm\b`,
  'mv moves/renames files': line`\bmv\b`,
  'cp writes files': line`\bcp\b`,
  'touch creates/updates files': line`\btouch\b`,
  'truncate changes file size': line`\btruncate\b`,
  'mkdir/rmdir change the directory tree': line`\b(?:mkdir|rmdir)\b`,
  'permission/link change': line`\b(?:chmod|chown|chgrp|chattr|ln|mklink)\b`,
  'process termination': line`\b(?:kill|pkill|killall)\b`,
  'git state change': line`\bgit\s+(?:commit|push|pull|fetch\s+--all|reset|checkout|switch|restore|clean|rebase|merge|cherry-pick|revert|stash|apply|am|tag|branch|rm|mv|gc|filter-branch)\b`,
  'npm package/state change': line`\bnpm\s+(?:install|i|add|publish|uninstall|remove|rm|ci|link|unlink|exec|dedupe|update|upgrade)\b|\bnpx\s+(?:--yes|-y)\b`,
  'package manager state change': line`\b(?:yarn|pnpm|bun)\s+(?:add|install|i|remove|rm|publish|link|unlink|dedupe|update|upgrade)\b`,
  'pip package change': line`\bpip3?\s+(?:install|uninstall|download)\b|\buv\s+(?:pip\s+)?(?:install|sync)\b`,
  'cargo package change': line`\bcargo\s+(?:install|add|remove|publish|update)\b`,
  'gem package change': line`\bgem\s+(?:install|uninstall|push)\b`,
  'go module change': line`\bgo\s+(?:install|get|mod\s+tidy|work\s+use)\b`,
  'docker state change': line`\bdocker\s+(?:run|build|push|rm|rmi|kill|stop|start|restart|exec|compose|commit|tag|volume|network|system|cp)\b`,
  'kubectl cluster change': line`\bkubectl\s+(?:apply|delete|create|edit|scale|patch|rollout|set|cordon|drain|label|annotate)\b`,
  'downloads a file to disk': line`\bcurl\s+(?:${OPTIONS}-[ot]|--(?:output|remote-name|upload-file|output-file))\b|\bwget\b`,
  'cloud/CLI state change': line`\b(?:aws|gcloud|az|gh|firebase|vercel|netlify|terraform|helm)\b${SAME_STATEMENT}\b(?:apply|create|delete|destroy|deploy|push|put|up|import|init|rm|set|update|cp|sync)\b`,
  'system service change': line`\b(?:systemctl|service|launchctl)\s+(?:start|stop|restart|enable|disable|reload)\b`,
  'output redirect writes a file': line`>(?!&|\s*\/dev\/(?:null|stdout|stderr|tty)\b)`,
}

/** Whether a command changes files, packages, repositories, processes or services. Read-only runs refuse those. */
export function isMutatingCommand(command: string): boolean {
  if (command.length > MAX_COMMAND) return true
  const segments = segmentsOf(command)
  return Object.values(MUTATING_RULES).some((rule) => segments.some((segment) => rule.test(segment)))
}
