import { readFileSync } from 'node:fs'
import { PNG } from 'pngjs'
import type { Removable, TrayIcon } from '../surroundings.ts'
import type { Done } from '../types.ts'
import { type Bus, sessionBus, THE_BUS } from './bus.ts'
import { MENU_PATH, serveMenu } from './trayMenu.ts'

const WATCHER = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}
const ITEM = { path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }

/** Counts the icons of this process, each of which has a name of its own. */
let icons = 0

/** An icon in the desktop's panel. Panels come and go, and the icon shows itself to each. */
export async function tray(icon: TrayIcon): Promise<Done<Removable>> {
  const bus = await sessionBus()
  const name = `org.kde.StatusNotifierItem-${process.pid}-${++icons}`
  let removed = false
  let isShown = false

  function tell(now: boolean): void {
    if (now === isShown || removed) return
    isShown = now
    icon.shown(now)
  }
  async function register(): Promise<void> {
    const there = !removed && (await hasPanel(bus))
    if (there) await bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', name)
    tell(there)
  }
  const look = () => void register().catch(() => tell(false))

  serveItem(bus, icon)
  serveMenu(bus, icon.menu)
  await bus.takeName(name)
  bus.listen(THE_BUS, 'NameOwnerChanged', (changed: string) => {
    if (changed === WATCHER.destination) look()
  })
  bus.listen(WATCHER, 'StatusNotifierHostRegistered', look)
  bus.listen(WATCHER, 'StatusNotifierHostUnregistered', look)
  await register().catch(() => tell(false))
  return {
    ok: true,
    remove() {
      removed = true
      // Whoever shows the icon takes it away with the name.
      bus.releaseName(name)
    },
  }
}

/** The watcher may be there without anything that shows icons. */
async function hasPanel(bus: Bus): Promise<boolean> {
  const properties = { ...WATCHER, interface: 'org.freedesktop.DBus.Properties' }
  const about = [WATCHER.interface, 'IsStatusNotifierHostRegistered']
  const [variant] = await bus.call(properties, 'Get', 'ss', ...about)
  const [, [there]] = variant as [unknown, [boolean]]
  return there
}

function serveItem(bus: Bus, { icon, tooltip, onClick }: TrayIcon): void {
  const pixels = icon ? [pixelsOf(icon)] : []
  const members = {
    Category: 'ApplicationStatus',
    Id: 'varova',
    Title: tooltip,
    Status: 'Active',
    WindowId: 0,
    IconName: '',
    IconPixmap: pixels,
    OverlayIconName: '',
    AttentionIconName: '',
    ToolTip: ['', [], tooltip, ''],
    ItemIsMenu: false,
    Menu: MENU_PATH,
    Activate: () => onClick(),
    SecondaryActivate() {},
    ContextMenu() {},
    Scroll() {},
  }
  const description = {
    name: ITEM.interface,
    methods: {
      Activate: ['ii', ''],
      SecondaryActivate: ['ii', ''],
      ContextMenu: ['ii', ''],
      Scroll: ['is', ''],
    } satisfies Record<string, [string, string]>,
    properties: {
      Category: 's',
      Id: 's',
      Title: 's',
      Status: 's',
      WindowId: 'i',
      IconName: 's',
      IconPixmap: 'a(iiay)',
      OverlayIconName: 's',
      AttentionIconName: 's',
      ToolTip: '(sa(iiay)ss)',
      ItemIsMenu: 'b',
      Menu: 'o',
    },
    signals: {},
  }
  bus.serve(ITEM.path, description, members)
}

/** Width, height, and for each pixel alpha, red, green and blue. */
function pixelsOf(file: string): [number, number, Buffer] {
  const { width, height, data } = PNG.sync.read(readFileSync(file))
  const pixels = Buffer.alloc(data.length)
  for (let at = 0; at < data.length; at += 4)
    // A byte to the right: from red, green, blue, alpha.
    pixels.writeUInt32BE(((data.readUInt32BE(at) >>> 8) | ((data[at + 3] ?? 0) << 24)) >>> 0, at)
  return [width, height, pixels]
}
