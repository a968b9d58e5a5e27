/*
 * Holds the ready-made jobs that the schedule page offers, as plain data. The panel shows the name
 * and description in the window's language, and a pick copies the name, cron and prompt into the
 * job form. A job made this way keeps no link to its template, so a change here reaches later
 * picks and not the jobs that exist.
 */
import type { Bilingual } from '../../../i18n/dictionary.ts'

/**
 * Has no mode and no folder: those come from the form. What keeps such a job from changing files
 * is therefore, as far as this data goes, the wording of its prompt.
 */
interface ScheduleTemplate {
  /**
   * Tells the entries apart as they are drawn, so it must be unique in the list. It does not
   * become the id of a job.
   */
  id: string
  name: Bilingual
  description: Bilingual
  /**
   * Five fields: minute, hour, day of the month, month and weekday. `0 9 * * 1-5` means nine
   * o'clock from Monday to Friday.
   */
  cron: string
  /** The model reads it, whatever the language of the window. */
  prompt: string
}

/** Jobs that look and report. None of them may change anything: nobody is there to be asked. */
export const SCHEDULE_TEMPLATES: readonly ScheduleTemplate[] = [
  {
    id: 'standup-digest',
    name: { en: 'Weekday standup digest', ar: 'ملخص وقفة أيام العمل' },
    description: {
      en: 'Yesterday commits + open TODOs as a short digest',
      ar: 'ملخص قصير من التزامات الأمس والمهام المفتوحة',
    },
    cron: '0 9 * * 1-5',
    prompt:
      "READ-ONLY analysis — no code changes, no file writes. Summarize yesterday's git commits plus the open TODOs in this workspace into a short standup digest. Verifiable facts only (git history, diffs, source comments) — no speculation, no invented items; if the evidence is thin, say so explicitly.",
  },
  {
    id: 'risk-scan',
    name: { en: 'Daily risk scan', ar: 'فحص المخاطر اليومي' },
    description: {
      en: 'Diffs & deps: secrets, TODO-fixmes, outdated criticals',
      ar: 'فحص الفروقات والاعتمادات: أسرار، مهام معلقة، تبعيات قديمة',
    },
    cron: '0 10 * * *',
    prompt:
      'READ-ONLY analysis — no code changes, no file writes. Scan recent diffs and dependency files for risky patterns: hardcoded secrets or secret placeholders, TODO/FIXME markers left in critical paths, and outdated critical dependencies. Report each finding with file-level evidence, and acknowledge explicitly when the evidence is thin.',
  },
  {
    id: 'release-brief',
    name: { en: 'Friday release brief', ar: 'موجز إصدار الجمعة' },
    description: {
      en: 'Weekly release notes grouped Added / Changed / Fixed',
      ar: 'ملاحظات إصدار أسبوعية: مضاف / متغير / مُصلح',
    },
    cron: '0 16 * * 5',
    prompt:
      "READ-ONLY analysis — no code changes, no file writes. Draft release notes from this week's git commits, grouped under Added / Changed / Fixed. Base every entry on what the commit history and diffs actually show; leave a group empty rather than inventing items.",
  },
  {
    id: 'doc-sync',
    name: { en: 'Wednesday doc sync', ar: 'مزامنة التوثيق الأربعاء' },
    description: {
      en: 'README/docs vs the actual code structure — list drift',
      ar: 'مقارنة التوثيق ببنية الكود الفعلية وإدراج الفجوات',
    },
    cron: '0 11 * * 3',
    prompt:
      'READ-ONLY analysis — no code changes, no file writes. Compare README and docs against the actual code structure (directories, entry points, scripts, commands) and list every drift: documented-but-missing, present-but-undocumented, and stale instructions. Facts only, each with a file path as evidence.',
  },
]
