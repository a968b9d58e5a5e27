import { expect, test } from 'vitest'
import { fullAddress, hasLogin, isOnThisMachine, withoutMarks } from './access.ts'

test('a copied key loses what cannot be seen', () => {
  expect(withoutMarks('\u200f sk-12\u200b34\n')).toBe('sk-1234')
})

test.each([
  ['localhost:11434', 'http://localhost:11434'],
  ['192.168.1.5:8080/v1/', 'http://192.168.1.5:8080/v1'],
  ['172.32.0.1', 'https://172.32.0.1'],
  ['[::1]:8080', 'http://[::1]:8080'],
  ['nas:8080', 'http://nas:8080'],
  ['box.local', 'http://box.local'],
  ['api.example.com/v1', 'https://api.example.com/v1'],
  ['10.example.com', 'https://10.example.com'],
  ['\u200ehttp://api.example.com', 'http://api.example.com'],
  [' ', ''],
])('%j means %j', (typed, address) => {
  expect(fullAddress(typed)).toBe(address)
})

test.each([
  ['localhost:11434', true],
  ['http://127.0.0.1:8080/v1', true],
  ['http://[::1]:8080', true],
  ['192.168.1.5', false],
  ['https://localhost.example.com', false],
  ['', false],
])('%s is a server on this machine: %s', (address, isHere) => {
  expect(isOnThisMachine(address)).toBe(isHere)
})

test.each([
  ['https://me:secret@host', true],
  ['me@host/v1', true],
  ['https://host/@scope', false],
  ['localhost:11434', false],
])('%s holds a login: %s', (address, holds) => {
  expect(hasLogin(address)).toBe(holds)
})
