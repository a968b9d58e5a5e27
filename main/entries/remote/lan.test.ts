/*
 * Checks how adapters are sorted into kinds, which address a phone is given and which Host headers
 * are let in. Made-up interface tables stand in for the machine's own, so the results don't depend
 * on where the tests run.
 */
import type { NetworkInterfaceInfo } from 'node:os'
import { expect, test } from 'vitest'
import { isAllowedHost } from './gate.ts'
import { adapterKind, lanCandidates, normalizeHostOverride, selectedLanAddress } from './lan.ts'

const ipv4 = (address: string, internal = false) =>
  ({ family: 'IPv4', address, internal }) as NetworkInterfaceInfo
const ipv6 = (address: string) => ({ family: 'IPv6', address, internal: false }) as NetworkInterfaceInfo

// The order of the patterns matters: "vEthernet (WSL)" also contains "ethernet", but virtual is
// tried before wired. "tap0" is other because the pattern wants a word to end right after "tap".
test.each([
  ['Wi-Fi', 'wifi'],
  ['wlan0', 'wifi'],
  ['vEthernet (Wi-Fi)', 'wifi'],
  ['vEthernet (WSL)', 'virtual'],
  ['docker0', 'virtual'],
  ['Ethernet', 'wired'],
  ['eth0', 'wired'],
  ['en0', 'other'],
  ['tap0', 'other'],
])('the adapter "%s" is %s', (name, kind) => {
  expect(adapterKind(name)).toBe(kind)
})

test('a phone gets the address that it can most likely reach, or the one that the user has chosen', () => {
  const machine = lanCandidates({
    lo: [ipv4('127.0.0.1', true)],
    docker0: [ipv4('172.17.0.1')],
    eth0: [ipv6('fe80::1'), ipv4('10.0.0.5')],
    wlan0: [ipv4('192.168.1.20')],
  })
  expect(machine.map(({ address, usable }) => [address, usable])).toEqual([
    ['172.17.0.1', false],
    ['10.0.0.5', true],
    ['192.168.1.20', true],
  ])
  expect(selectedLanAddress(machine, '')).toBe('192.168.1.20')
  expect(selectedLanAddress(machine, '10.0.0.5')).toBe('10.0.0.5')
  expect(selectedLanAddress(machine, '300.1.1.1')).toBe('')
  // An address marked unusable is still given when it is the only one.
  expect(selectedLanAddress(machine.slice(0, 1), '')).toBe('172.17.0.1')
  expect(selectedLanAddress([], '')).toBe('')
  expect([' 10.0.0.5 ', 'desktop.local', 7].map(normalizeHostOverride)).toEqual(['10.0.0.5', '', ''])
})

// A chosen address shuts out the machine's others, but loopback names pass before it is looked at.
test.each([
  ['192.168.1.20:48888', '', true],
  ['192.168.1.20:48888', '10.0.0.5', false],
  ['10.0.0.5:48888', '10.0.0.5', true],
  ['LOCALHOST:48888', '10.0.0.5', true],
  ['[::1]:48888', '', true],
  ['[fe80::1]:48888', '', true],
  ['192.168.1.20', '', false],
  ['192.168.1.20:80', '', false],
  ['desktop.local:48888', '', false],
  ['', '', false],
  [undefined, '', false],
])('a request to "%s" with the address "%s" chosen: %s', (host, override, allowed) => {
  const interfaces = { eth0: [ipv4('192.168.1.20'), ipv6('fe80::1')] }
  expect(isAllowedHost(host, { port: 48_888, host: override }, interfaces)).toBe(allowed)
})
