/*
 * Runs the guard's source as text against a detached page, with its own versions of the browser
 * functions, so that each test starts afresh and ticks by hand. startPage keeps what the guard
 * registers and gives back functions that fire it. The tests then read the error screen from that
 * page: one at most, and none once it has mounted.
 */
import { expect, test, vi } from 'vitest'
import guard from './bootGuard.js?raw'

/** A page that is starting, with the guard in it. */
function startPage() {
  const page = document.implementation.createHTMLDocument()
  const listeners: Record<string, (event: object) => void> = {}
  const listen = (type: string, hear: (event: object) => void) => {
    listeners[type] = hear
  }
  // Holds the work of the guard's timer. The mocked clearInterval stops nothing, so a test can
  // tick on after the guard has finished.
  let tick = () => {}
  const every = (work: () => void) => {
    tick = work
  }
  // In the order of the arguments below. As parameters they hide the real globals of the same
  // names from the guard.
  const names = ['document', 'addEventListener', 'setInterval', 'clearInterval']
  new Function(...names, guard)(page, listen, every, vi.fn())
  return {
    fail: (event: object) => listeners.error?.(event),
    reject: (reason: unknown) => listeners.unhandledrejection?.({ reason }),
    tick: () => tick(),
    mount: () => {
      page.documentElement.dataset.appMounted = '1'
    },
    errors: () => [...page.querySelectorAll('[data-plm-boot-error="1"]')],
    text: () => page.querySelector('pre')?.textContent,
  }
}

test('a script that throws before the page has mounted shows one error, as text', () => {
  const page = startPage()
  page.fail({ message: '<b>boom</b>', filename: 'main.js', lineno: 7 })
  page.fail({ message: 'another' })
  expect(page.errors()).toHaveLength(1)
  expect(page.errors()[0]?.querySelector('h1')?.textContent).toBe('Varova failed to start')
  expect(page.text()).toBe('script error: <b>boom</b>\nmain.js:7')
  expect(page.errors()[0]?.querySelector('b')).toBe(null)
})

test('a page that never mounts says so at the third tick', () => {
  const page = startPage()
  page.tick()
  page.tick()
  expect(page.errors()).toHaveLength(0)
  page.tick()
  expect(page.text()).toBe('boot timeout: app bundle loaded but never mounted (root empty)')
})

test('once the page has mounted, errors are the business of its own', () => {
  const page = startPage()
  page.mount()
  page.fail({ message: 'late' })
  page.reject(new Error('late'))
  for (const _ of [1, 2, 3]) page.tick()
  expect(page.errors()).toHaveLength(0)
})

test('a long reason is cut', () => {
  const page = startPage()
  // A string has neither stack nor message, so it is shown itself: 21 characters of prefix and
  // 5000 more, cut to 4000.
  page.reject('x'.repeat(5000))
  expect(page.text()).toHaveLength(4000)
})
