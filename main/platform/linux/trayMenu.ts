/*
 * Turns a list of entries into a bus object from which a panel reads the menu and to which it
 * reports clicks. The properties are worked out once, when the menu is served, and the layout
 * stays at revision 1. An entry's number is its place in the list plus one, and both the answers
 * and the clicks rely on that.
 */
import type { TrayIcon } from '../surroundings.ts'
import type { Bus } from './bus.ts'

/** An entry, or the menu as a whole: its number, its properties, and the entries in it. */
type Layout = [id: number, properties: Properties, children: ['(ia{sv}av)', Layout][]]
type Properties = [name: string, value: [signature: string, value: unknown]][]

type MenuEvent = [id: number, kind: string, data: unknown, time: number]

export const MENU_PATH = '/StatusNotifierItem/Menu'
const ROOT = 0

/** Offers a menu to the panel, which draws it. Its entries are counted from 1. */
export function serveMenu(bus: Bus, menu: TrayIcon['menu']): void {
  // An underscore would mark the next letter as an access key, so "a_b" is sent as "a__b". An
  // empty entry becomes a separator.
  const properties = menu.map<Properties>((entry) =>
    entry ? [['label', ['s', entry.label.replace(/_/g, '__')]]] : [['type', ['s', 'separator']]],
  )
  const submenu: Properties = [['children-display', ['s', 'submenu']]]
  // Number 1 is properties[0]. An unknown number gets an empty list.
  const propertiesOf = (id: number) => (id === ROOT ? submenu : (properties[id - 1] ?? []))

  function react([id, kind]: MenuEvent): void {
    // The menu itself, a separator or an unknown number has nothing to run, and the click is
    // ignored.
    if (kind === 'clicked') menu[id - 1]?.run()
  }

  const members = {
    Version: 3,
    TextDirection: 'ltr',
    Status: 'normal',
    IconThemePath: [],
    // The menu is one level deep, so only the root has children. Each child is paired with its
    // signature because the list holds variants.
    GetLayout(parent: number): [revision: number, Layout] {
      const children = parent === ROOT ? properties.map<Layout>((each, at) => [at + 1, each, []]) : []
      return [1, [parent, propertiesOf(parent), children.map((child) => ['(ia{sv}av)', child])]]
    },
    GetGroupProperties(ids: number[]) {
      // An empty list asks for everything: with two entries, that is 0, 1 and 2.
      const asked = ids.length > 0 ? ids : [ROOT, ...properties.map((_, at) => at + 1)]
      return asked.map((id) => [id, propertiesOf(id)])
    },
    GetProperty: (id: number, name: string) =>
      propertiesOf(id).find(([each]) => each === name)?.[1] ?? new Error(`No property ${name}`),
    Event: (...event: MenuEvent) => react(event),
    // Some panels send their clicks in groups.
    EventGroup(events: MenuEvent[]): number[] {
      events.forEach(react)
      return []
    },
    // Nothing changes after serving, so a panel need not fetch the layout again before it opens
    // the menu.
    AboutToShow: () => false,
    AboutToShowGroup: () => [[], []],
  }
  const description = {
    name: 'com.canonical.dbusmenu',
    methods: {
      GetLayout: ['iias', 'u(ia{sv}av)'],
      GetGroupProperties: ['aias', 'a(ia{sv})'],
      GetProperty: ['is', 'v'],
      Event: ['isvu', ''],
      EventGroup: ['a(isvu)', 'ai'],
      AboutToShow: ['i', 'b'],
      AboutToShowGroup: ['ai', 'aiai'],
    } satisfies Record<string, [string, string]>,
    properties: { Version: 'u', TextDirection: 's', Status: 's', IconThemePath: 'as' },
    signals: { LayoutUpdated: ['ui'], ItemsPropertiesUpdated: ['a(ia{sv})a(ias)'] } satisfies Record<
      string,
      [string]
    >,
  }
  bus.serve(MENU_PATH, description, members)
}
