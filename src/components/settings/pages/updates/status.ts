import type { UpdateStatus } from '../../../../../shared/bridge/updates.ts'
import type { Bilingual } from '../../../../../shared/run/vocabulary.ts'
import { sanitizeFeedUrl } from '../../../../../shared/updates.ts'

/** What is wrong with an address for the feed, or nothing. An empty one stands for the official feed. */
export const validateFeedUrl = (typed: string): Bilingual | null =>
  !typed.trim() || sanitizeFeedUrl(typed) ? null : NOT_SAFE

const NOT_SAFE = {
  en: 'Use an https:// URL (or http://localhost for dev only), or leave empty for the official update feed.',
  ar: 'استخدم رابط https:// (أو http://localhost للتطوير فقط)، أو اتركه فارغاً لخلاصة التحديثات الرسمية.',
}

type Stamped = [text: Bilingual, tone: 'default' | 'acc' | 'ok' | 'bad']

const STAMPS: Partial<Record<string, (status: UpdateStatus) => Stamped>> = {
  idle: () => [{ en: 'Not checked yet', ar: 'لم يُفحص بعد' }, 'default'],
  checking: () => [{ en: 'Checking…', ar: 'جارٍ الفحص…' }, 'default'],
  available({ info }) {
    const version = `v${info?.version || '?'}`
    return [{ en: `Available · ${version}`, ar: `متاح · ${version}` }, 'acc']
  },
  downloading(status) {
    const percent = `${percentOf(status)}%`
    return [{ en: `Downloading ${percent}`, ar: `جارٍ التنزيل ${percent}` }, 'acc']
  },
  downloaded: () => [{ en: 'Ready to install', ar: 'جاهز للتثبيت' }, 'ok'],
  error: () => [{ en: 'Error', ar: 'خطأ' }, 'bad'],
}

/** A state that is not in the table has nothing newer to tell. */
export const updateStamp = (status: UpdateStatus): Stamped =>
  STAMPS[status.state]?.(status) ?? [{ en: 'Up to date', ar: 'محدَّث' }, 'ok']

export const percentOf = ({ progress }: UpdateStatus): number =>
  Math.round(Math.min(100, Math.max(0, Number(progress?.percent) || 0)))

/** Empty for what is no size. */
export const formatMegabytes = (bytes: unknown): string =>
  typeof bytes === 'number' && bytes > 0 ? `${(bytes / 1_048_576).toFixed(1)} MB` : ''
