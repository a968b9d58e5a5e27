import { expect, test } from 'vitest'
import { isBlockedHost, isBlockedProbeHost, isListedHost, isOwnServer, isPrivateAddress } from './address.ts'

const hostOf = (authority: string) => new URL(`http://${authority}`).hostname

test.each([
  // Asked of the web, looked at in a browser, own server, private peer.
  ['LOCALHOST.', true, true, true, false],
  ['app.localhost', true, true, true, false],
  ['127.1', true, true, true, false],
  ['2130706433', true, true, true, false],
  ['[::1]:80', true, true, true, false],
  ['127.0.0.2', true, true, false, false],
  ['0.0.0.0', true, true, true, true],
  ['[::]', true, true, false, true],
  ['10.1.2.3', true, true, false, true],
  ['172.31.255.255', true, true, false, true],
  ['192.168.0.1', true, true, false, true],
  ['169.254.169.254', true, true, false, true],
  ['[fe80::1]', true, true, false, true],
  ['[fd00::1]', true, true, false, true],
  ['[::ffff:127.0.0.1]', true, true, false, false],
  ['[::ffff:10.0.0.1]', true, true, false, true],
  ['100.64.0.1', false, false, false, true],
  ['printer.local', false, true, false, false],
  ['172.15.0.1', false, false, false, false],
  ['172.32.0.1', false, false, false, false],
  ['[2606:4700::1]', false, false, false, false],
  ['127.example.org', false, false, false, false],
  ['localhost.example.org', false, false, false, false],
])('%s', (authority, blocked, blockedProbe, own, isPrivate) => {
  const host = hostOf(authority)
  expect([isBlockedHost(host), isBlockedProbeHost(host), isOwnServer(host), isPrivateAddress(host)]).toEqual([
    blocked,
    blockedProbe,
    own,
    isPrivate,
  ])
})

test('a listed host speaks for its subdomains alone', () => {
  const list = ['example.org']
  expect(
    ['example.org', 'api.example.org', 'badexample.org'].map((host) => isListedHost(host, list)),
  ).toEqual([true, true, false])
})
