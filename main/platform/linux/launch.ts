import { isAbsolute } from 'node:path'
import { launch as start } from '../system/run.ts'
import type { Done } from '../types.ts'

/** A desktop file, a program by its path, an application by the name of its desktop file, or a program by its name. */
export async function launch(app: string): Promise<Done<{ how: string }>> {
  if (app.startsWith('-')) return { ok: false, error: `"${app}" is no name of a program.` }
  if (isAbsolute(app)) {
    return app.endsWith('.desktop')
      ? by('gio launch', await start('gio', ['launch', app]))
      : by('its path', await start(app, []))
  }
  const known = await start('gtk-launch', [app])
  return known.ok ? by('gtk-launch', known) : by('its name', await start(app, []))
}

const by = (how: string, outcome: Done): Done<{ how: string }> => (outcome.ok ? { ok: true, how } : outcome)
