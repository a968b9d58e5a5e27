/*
 * Draws a warning line that explains in the user's language why a request came up, or nothing when
 * there is no reason.
 */
import { TriangleAlert } from 'lucide-react'
import type { AskReason } from '../../../shared/run/events.ts'
import { useText } from '../../hooks/useT.ts'

/**
 * Typed over every reason, so a new one does not compile until it has both texts.
 */
const REASONS: Readonly<Record<AskReason, { en: string; ar: string }>> = {
  programs: {
    en: 'Starts programs: what is written here can run later by itself.',
    ar: 'يشغّل برامج: ما يُكتب هنا قد يعمل لاحقاً من تلقاء نفسه.',
  },
  policy: {
    en: 'Policy: this decides which commands are refused from now on.',
    ar: 'سياسة الأوامر: هذا يحدد الأوامر التي تُرفض من الآن.',
  },
  memory: {
    en: 'Memory: later tasks are told what is written here.',
    ar: 'الذاكرة: ما يُكتب هنا يُقال للمهام اللاحقة.',
  },
}

/** Why the agent asks although it may write files. */
export function ReasonLine({ reason }: { reason: AskReason | undefined }) {
  // Called before the reason is tested, since hooks must run at each render.
  const text = useText()
  return (
    reason && (
      <p className="approval-reason">
        <TriangleAlert size={14} aria-hidden />
        {text(REASONS[reason])}
      </p>
    )
  )
}
