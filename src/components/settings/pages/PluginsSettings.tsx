/*
 * Manages plugins: shows what the enabled ones add to a run, lists the installed ones and the
 * starter packs, and installs more from a link or a file. Two loads feed the page, one for
 * installed plugins and one for starters. Installing, switching and uninstalling all go through
 * `act`, which runs the request under a key, shows a toast on success and reads both lists again.
 * The rows and the import card get `act` and a busy flag handed down and do not load anything
 * themselves.
 */
import { Check, Download, FolderOpen, Link, RefreshCw, Trash2 } from 'lucide-react'
import { type ChangeEvent, useRef, useState } from 'react'
import { counted } from '../../../../shared/base/counted.ts'
import type { PluginInfo, StarterInfo } from '../../../../shared/learned/plugins.ts'
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import { useActions } from '../../../hooks/useActions.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { isolated } from '../../../i18n/translator.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { showToast } from '../../../lib/toasts.ts'
import { ask, bridge } from '../../../store/bridge.ts'
import { LoadFailure } from '../../pages/kit/ItemList.tsx'
import { Button, IconButton } from '../../ui/Button.tsx'
import { TextInput } from '../../ui/inputs.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { SettingNote } from '../../ui/settings.tsx'
import { Row, SettingCard } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'
import { keepKeys } from '../kit/usePending.ts'

/**
 * Turns an answer that is not an array into an empty list, so the filtering and mapping below
 * cannot fail on it.
 */
const listOf = <T,>(answer: readonly T[]): readonly T[] => (Array.isArray(answer) ? answer : [])

/** What plugins add to every run, and where new ones come from. */
export function PluginsSettings() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  // Loaded apart from the starters, so one list can fail and show its own error while the other is
  // still drawn.
  const plugins = useLoad(async () => listOf(await ask('pluginsList')), [])
  const starters = useLoad(async () => listOf(await ask('pluginsStarters')), [])
  const { busy, run } = useActions()
  const installed = plugins.data ?? []
  // Disabled plugins add nothing to a run and are left out of the sums. Enabled plugins with 2 and
  // 1 MCP servers and a disabled one with 4 give 3.
  const enabled = installed.filter((plugin) => plugin.enabled)
  const sum = (count: 'mcpCount' | 'promptCount') => enabled.reduce((total, one) => total + one[count], 0)

  const reload = () => {
    plugins.reload()
    starters.reload()
  }
  // The key names the action that is running, and while there is one the controls that take
  // `isBusy` are disabled. Errors other than a refusal by the user are thrown on to `run`.
  const act: Act = (key, action, done) =>
    void run(key, async () => {
      try {
        await action()
        // Reached only when the action has resolved, so callers can build the success text
        // beforehand without it showing after a failure.
        if (done) showToast({ severity: 'success', title: done })
      } catch (error) {
        // The user has just said no, and knows.
        if (!errorTextOf(error).includes('PLUGIN_DECLINED')) throw error
      } finally {
        // In `finally`, so that the lists are read again after a failure or a refusal too, and a
        // switch shows the stored state and not the attempted one.
        reload()
      }
    })

  return (
    <SettingsSection id="plugins">
      <SettingCard title="settings.plugins.active">
        <Row k={INJECTED.label} hint={INJECTED.hint}>
          {() => (
            <>
              <Stamp tone="acc" dir="ltr">
                {plugins.data ? `${digits(sum('mcpCount'))} MCP · ${digits(sum('promptCount'))} /` : '—'}
              </Stamp>
              <IconButton
                aria-label={t('settings.plugins.refresh')}
                title={t('settings.plugins.refresh')}
                onClick={reload}
              >
                <RefreshCw size={14} className={plugins.loading ? 'turning' : ''} aria-hidden />
              </IconButton>
            </>
          )}
        </Row>
      </SettingCard>
      <SettingCard title="settings.plugins.installed">
        {plugins.error !== null && <LoadFailure error={plugins.error} onRefresh={reload} />}
        {!plugins.data && plugins.error === null && <SettingNote>…</SettingNote>}
        {plugins.data?.length === 0 && plugins.error === null && (
          <SettingNote>{t('settings.plugins.empty')}</SettingNote>
        )}
        {installed.map((plugin) => (
          <PluginRow key={plugin.id} plugin={plugin} isBusy={busy !== null} act={act} />
        ))}
      </SettingCard>
      <SettingCard title="settings.plugins.starters">
        {starters.error !== null && <LoadFailure error={starters.error} onRefresh={reload} />}
        {starters.data?.map((pack) => {
          // Both kinds of names become one line, each with a slash before it: 'db' and 'fix' give
          // '/db /fix'. A pack without names adds nothing, because the `false` is filtered out
          // before joining.
          const names = [...(pack.mcpNames ?? []), ...(pack.promptNames ?? [])]
          // The prefix keeps this apart from the 'tg:' and 'rm:' keys of an installed plugin,
          // which can have the same id as its pack.
          const key = `st:${pack.id}`
          return (
            <Row
              key={pack.id}
              k={pack.name}
              hint={isolated(
                [pack.description, names.length > 0 && `/${names.join(' /')}`].filter(Boolean).join(' · '),
              )}
            >
              {() => (
                <>
                  <Stamp>{text(pluginCountText(pack))}</Stamp>
                  {installed.some(({ id }) => id === pack.id) ? (
                    <Stamp tone="acc">
                      <Check size={12} aria-hidden />
                      {t('settings.plugins.installedOne')}
                    </Stamp>
                  ) : (
                    <Button
                      aria-label={`${t('settings.plugins.add')}: ${pack.name}`}
                      disabled={busy === key}
                      onClick={() =>
                        act(key, () => ask('pluginsInstallStarter', pack.id), text(packInstalled(pack)))
                      }
                    >
                      <Download size={14} aria-hidden />
                      {t('settings.plugins.add')}
                    </Button>
                  )}
                </>
              )}
            </Row>
          )
        })}
      </SettingCard>
      <ImportCard isBusy={busy !== null} act={act} />
      <SettingNote>{t('settings.plugins.note')}</SettingNote>
    </SettingsSection>
  )
}

/** Does it, says `done`, and reads both lists again. */
type Act = (key: string, action: () => Promise<unknown>, done?: string) => void

/**
 * The hint and the stamp beside it belong together: both speak of enabled plugins alone.
 */
const INJECTED = {
  label: { en: 'Injected into every agent run', ar: 'تُحقن في كل تشغيل للوكيل' },
  hint: {
    en: 'Enabled plugins only — MCP tools and /slash commands update instantly.',
    ar: 'الإضافات المفعّلة فقط — تتحدث أدوات MCP والأوامر المائلة فوراً.',
  },
}

/**
 * Partial because starter packs go through the same function as installed plugins, and a count
 * that is absent is then taken as 0.
 */
type Counts = Partial<Pick<PluginInfo, 'mcpCount' | 'promptCount'>>

function pluginCountText({ mcpCount = 0, promptCount = 0 }: Counts): Bilingual {
  // English needs a singular and a plural, so both forms are handed to `counted`. The Arabic text
  // puts the number after a label instead and needs no plural forms.
  const servers = counted('# MCP server|# MCP servers', mcpCount)
  return {
    en: `${servers} · ${counted('# slash command|# slash commands', promptCount)}`,
    ar: `خوادم MCP: ${mcpCount} · أوامر مائلة: ${promptCount}`,
  }
}

/**
 * Written from what the pack lists about itself, before the installation has run; `act` shows it
 * only afterwards.
 */
const packInstalled = (pack: StarterInfo): Bilingual => {
  const counts = pluginCountText(pack)
  return {
    en: `Installed ${pack.name} — ${counts.en} active`,
    ar: `ثُبّتت ${isolated(pack.name)} — ${counts.ar}`,
  }
}

/**
 * `isOn` is the state being asked for, not the one in `plugin`, which still has the old value when
 * this text is made.
 */
const switched = ({ name }: PluginInfo, isOn: boolean): Bilingual =>
  isOn
    ? { en: `${name} enabled — contributions are live`, ar: `فُعّلت ${isolated(name)} — مساهماتها سارية` }
    : { en: `${name} disabled — contributions removed`, ar: `عُطّلت ${isolated(name)} — أُزيلت مساهماتها` }

/**
 * Draws one installed plugin with its counts, its state and its actions. The switch follows
 * `enabled` from the loaded list, so it settles on its new position when the list has been read
 * again.
 */
function PluginRow({ plugin, isBusy, act }: { plugin: PluginInfo; isBusy: boolean; act: Act }) {
  const t = useT()
  const text = useText()
  const { id, name, version, author, description, enabled } = plugin
  const counts = text(pluginCountText(plugin))
  // Empty parts drop out together with their separator: id 'notes', version '1.2' and no author
  // give 'notes · v1.2'.
  const about = [id, `v${version}`, author].filter(Boolean).join(' · ')
  // Showing the folder changes no plugin, so it does not go through `act`: there is no busy state
  // and no reload, and it has to catch its own errors.
  const reveal = () =>
    ask('pluginsReveal', id).catch((error) =>
      showToast({ severity: 'error', title: errorTextOf(error) || String(error) }),
    )
  // The icon buttons look the same in each row, so the label read aloud includes the plugin's name
  // while the title stays short.
  const nameOf = (key: string) => `${t(key)}: ${name}`
  return (
    <Row k={name} hint={isolated(description ? `${about} — ${description}` : about)}>
      {() => (
        <>
          <Stamp tone={enabled ? 'acc' : 'default'} title={counts}>
            {counts}
          </Stamp>
          <Stamp tone={enabled ? 'ok' : 'default'}>
            {text(enabled ? { en: 'ACTIVE', ar: 'نشطة' } : { en: 'OFF', ar: 'متوقفة' })}
          </Stamp>
          <Switch
            label={text({ en: `${name} enabled`, ar: `تفعيل ${isolated(name)}` })}
            checked={enabled}
            disabled={isBusy}
            onChange={(isOn) =>
              act(`tg:${id}`, () => ask('pluginsSetEnabled', id, isOn), text(switched(plugin, isOn)))
            }
          />
          <IconButton
            aria-label={nameOf('settings.plugins.reveal')}
            title={t('settings.plugins.reveal')}
            onClick={() => void reveal()}
          >
            <FolderOpen size={14} aria-hidden />
          </IconButton>
          <IconButton
            aria-label={nameOf('settings.plugins.uninstall')}
            title={t('settings.plugins.uninstall')}
            onClick={() => act(`rm:${id}`, () => ask('pluginsUninstall', id), t('settings.plugins.removed'))}
          >
            <Trash2 size={14} aria-hidden />
          </IconButton>
        </>
      )}
    </Row>
  )
}

/**
 * Shown when a chosen file yields no path, whatever the cause; it points to the two ways that need
 * none.
 */
const NO_PATH = {
  en: 'No file path available from this build — use From URL or a starter.',
  ar: 'لا يتوفر مسار ملف في هذه النسخة — استخدم «من رابط» أو حزمة بداية.',
}

/** A plugin is one file, from the web or from this machine. */
function ImportCard({ isBusy, act }: { isBusy: boolean; act: Act }) {
  const t = useT()
  const text = useText()
  const [url, setUrl] = useState('')
  // The file input is hidden, and the visible button opens it with a click through this ref.
  const picker = useRef<HTMLInputElement>(null)
  const added = t('settings.plugins.added')

  async function onPluginFileChosen({ target }: ChangeEvent<HTMLInputElement>) {
    // Has to be taken before the value is cleared below, since clearing also empties the input's
    // list of files. The `File` itself stays usable.
    const file = target.files?.[0]
    // Choosing the same file once more is a change again.
    target.value = ''
    // No file means the choice was cancelled, which calls for no message.
    if (!file) return
    // The bridge installs by path and not by content. If `filePath` does not exist the result is
    // undefined, and if it rejects it is an empty string; both lead to the error toast below.
    const path = await bridge.filePath?.(file).catch(() => '')
    // The toast on success and the reload come from `act`, so nothing more is done here once the
    // request has been handed over.
    if (path) act('file', () => ask('pluginsInstallFile', path), added)
    else showToast({ severity: 'error', title: text(NO_PATH) })
  }
  return (
    <SettingCard title="settings.plugins.import">
      <div className="set-actions">
        <TextInput
          dir="ltr"
          type="url"
          aria-label={t('settings.plugins.fromUrl')}
          placeholder="https://example.com/vavedi-plugin.json"
          value={url}
          spellCheck={false}
          onChange={({ target }) => setUrl(target.value)}
          onKeyDown={keepKeys}
        />
        <Button
          disabled={isBusy || !url.trim()}
          onClick={() => act('url', () => ask('pluginsInstallUrl', url.trim()), added)}
        >
          <Link size={14} aria-hidden />
          {t('settings.plugins.fromUrl')}
        </Button>
        <Button disabled={isBusy} onClick={() => picker.current?.click()}>
          <FolderOpen size={14} aria-hidden />
          {t('settings.plugins.fromFile')}
        </Button>
        <input
          ref={picker}
          type="file"
          hidden
          accept=".json,application/json"
          onChange={(event) => void onPluginFileChosen(event)}
        />
      </div>
    </SettingCard>
  )
}
