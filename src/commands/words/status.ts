/*
 * Answers two typed words from figures already in the store, without asking the bridge. One lists
 * the state of the conversation line by line, the other gives only its tokens and cost.
 */
import { isProviderId, needsKey, PROVIDER_PRESETS } from '../../../shared/models/providers.ts'
import { usageTotalTokens } from '../../lib/usage.ts'
import type { AppStore } from '../../store/appStore.ts'
import { inLanguage } from '../../store/tell.ts'
import { inserted, wordsOf } from '../answer.ts'

/** The conversation at a glance: its model, how much the agent may do, and what it has used. */
export function run(store: AppStore): void {
  const { settings, workspace, sessionUsage, verificationBudgetLabel, falseDoneStats } = store
  const { provider, model } = settings.model
  const t = wordsOf(store)
  // A provider without a preset is shown by its raw id.
  const name = isProviderId(provider) ? PROVIDER_PRESETS[provider].label : provider
  // A provider that needs no key counts as ready; an unknown one counts as having none, whatever
  // is stored.
  const hasKey =
    isProviderId(provider) && (!needsKey(provider) || Boolean(settings.providers[provider]?.apiKey))
  const [tokensIn, tokensOut] = [sessionUsage.inputTokens, sessionUsage.outputTokens]

  // Each key completes a dictionary key, "slash.status." plus the key, so a new line needs its
  // translation there.
  const lines: [key: string, value: string][] = [
    [
      'model',
      `${inserted(store, `${name} — ${model}`)} (${t(`slash.status.${hasKey ? 'keyOn' : 'keyOff'}`)})`,
    ],
    ['mode', t(`tb.mode.${settings.permissionMode}`, settings.permissionMode)],
    ['workspace', workspace ? inserted(store, workspace) : '—'],
    ['tokens', inserted(store, `${tokensIn.toLocaleString()} in / ${tokensOut.toLocaleString()} out`)],
    ['cost', inserted(store, `$${sessionUsage.costUsd.toFixed(4)}`)],
  ]
  if (verificationBudgetLabel) lines.push(['budget', verificationBudgetLabel])
  // The rate is a fraction: 0.125 with 1 of 8 reads "12.5% (1/8)". Without these figures the line
  // is left out.
  if (falseDoneStats) {
    const { rate, falseDone, claimed } = falseDoneStats
    lines.push(['falseDone', inserted(store, `${(rate * 100).toFixed(1)}% (${falseDone}/${claimed})`)])
  }
  const told = lines.map(([key, value]) => `• ${t(`slash.status.${key}`)}: ${value}`)
  store.appendAside([t('slash.status.title'), ...told].join('\n'), 'system-status')
}

export function cost(store: AppStore): void {
  const { sessionUsage, appendAside, now } = store
  // A single total, where the status above shows input and output apart.
  const tokens = usageTotalTokens(sessionUsage)
  // Four decimals keep small sums visible: 0.0012 would read as 0.00 with two.
  const price = inserted(store, `$${sessionUsage.costUsd.toFixed(4)}`)
  const text = {
    en: `Session usage: ${tokens} tokens — est. cost ${price}`,
    ar: `استخدام الجلسة: ${tokens} رمز — تكلفة تقديرية ${price}`,
  }
  appendAside(inLanguage(now, text))
}
