/*
 * Shows model, permissions, git, tool servers, scheduled jobs and the rate of false completions as
 * tiles fed from the store. Scheduled jobs are asked for when the tiles appear; the other values
 * are read as they stand. A tile whose target is not available gets no click handler.
 */
import { Cpu, type LucideIcon, ShieldCheck, Timer, TriangleAlert } from 'lucide-react'
import { useEffect } from 'react'
import { useModelPicker, useSurfaces, useViewOpener } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { shortProviderLabel } from '../../lib/format/provider.ts'
import { useAppStore } from '../../store/appStore.ts'
import { BranchIcon, McpIcon } from '../icons/index.tsx'
import { MetricTile } from '../ui/MetricTile.tsx'

const icon = (Icon: LucideIcon) => <Icon size={14} strokeWidth={1.7} aria-hidden />

/** The state of the system in six tiles. */
export function Glance() {
  const t = useT()
  const { panels } = useSurfaces()
  const openerOf = useViewOpener()
  const pickModel = useModelPicker()
  const { model, permissionMode, mcpServers } = useAppStore((s) => s.settings)
  const jobs = useAppStore((s) => s.scheduledJobs)
  const { loadJobs, setSettings, setScheduled } = useAppStore.getState()
  // The void keeps the promise from being returned, as React would take a returned value for the
  // cleanup.
  useEffect(() => void loadJobs(), [loadJobs])
  return (
    <div className="aurora-panel tiles">
      <MetricTile
        icon={icon(Cpu)}
        label={t('home.model')}
        value={`${shortProviderLabel(model.provider)} · ${model.model}`}
        tone="acc"
        title={t('palette.changeModel')}
        onClick={pickModel}
      />
      <MetricTile
        icon={icon(ShieldCheck)}
        label={t('home.permissions')}
        value={t(`tb.mode.${permissionMode}`, permissionMode)}
        onClick={panels.settings && (() => setSettings(true))}
      />
      <GitTile />
      <MetricTile
        icon={<McpIcon size={14} />}
        label={t('home.mcp')}
        value={share(mcpServers, (server) => server.enabled !== false)}
        onClick={openerOf('mcp')}
      />
      <MetricTile
        icon={icon(Timer)}
        label={t('home.jobs')}
        value={share(jobs, (job) => job.enabled === true)}
        onClick={openerOf('sessions') && (() => setScheduled(true))}
      />
      <HonestyTile />
    </div>
  )
}

/**
 * Two of three give '2/3', and an empty list gives '0/0'. The callers count differently: a server
 * without the enabled field counts as on, a job without it does not.
 */
const share = <T,>(all: readonly T[], counts: (one: T) => boolean): string =>
  `${all.filter(counts).length}/${all.length}`

function GitTile() {
  const t = useT()
  const git = useAppStore((s) => s.git)
  // No repository counts as zero changes here, so value and tone must ask for git itself first, or
  // the tile would call a missing repository clean.
  const changed = git?.changed.length ?? 0
  const state = changed > 0 ? t('home.changed', null, { n: changed }) : t('home.clean')
  return (
    <MetricTile
      icon={<BranchIcon size={14} />}
      label={t('home.git')}
      value={git ? state : t('home.noWsGit')}
      tone={git ? (changed > 0 ? 'warn' : 'ok') : undefined}
      onClick={useViewOpener()('git')}
    />
  )
}

function HonestyTile() {
  const t = useT()
  const stats = useAppStore((s) => s.falseDoneStats)
  // Icon and tone have different limits. A rate of 0.03 shows the triangle and '3%' but keeps the
  // ok tone, which turns to warn above 0.05. Without stats there is no tone at all.
  const rate = stats?.rate ?? 0
  return (
    <MetricTile
      icon={icon(rate > 0 ? TriangleAlert : ShieldCheck)}
      label={t('home.falseDone')}
      value={stats ? `${Math.round(rate * 100)}%` : t('home.noRunsYet')}
      tone={stats ? (rate > 0.05 ? 'warn' : 'ok') : undefined}
      title={t('home.falseDone.hint')}
    />
  )
}
