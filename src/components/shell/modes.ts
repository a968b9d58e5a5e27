import { Infinity as Endless, Eye, type LucideIcon, PencilLine, ShieldCheck } from 'lucide-react'
import type { PermissionMode } from '../../../shared/run/vocabulary.ts'

/** Their labels are the texts `tb.mode.<mode>`, with ".desc" behind for the description. */
export const PERMISSION_MODE_ICONS: Record<PermissionMode, LucideIcon> = {
  plan: Eye,
  default: ShieldCheck,
  autoEdit: PencilLine,
  fullAccess: Endless,
}
