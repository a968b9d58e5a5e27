import { tmpdir } from 'node:os'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { define } from './vite.shared.ts'

const css = { include: [/\?raw$/] }

/**
 * The files of `node` and of `page` share what runs them: `test/support/reset.ts` clears what a test could leave
 * behind. Each project has a copy of `define`, because the test runner takes the names out of the record that it gets.
 */
export default defineConfig({
  define: { ...define },
  test: {
    projects: [
      {
        define: { ...define },
        test: {
          name: 'node',
          environment: 'node',
          include: ['{main,shared,scripts}/**/*.test.ts'],
          setupFiles: ['test/support/reset.ts'],
          // A test that names no folder of its own must not write into the developer's, nor run what stands there.
          env: {
            VAVEDI_TEST_USERDATA: join(tmpdir(), 'vavedi-tests'),
            VAROVA_HOME: join(tmpdir(), 'vavedi-tests'),
          },
          // In threads of one process their memory is given out one at a time, which takes three times as long.
          pool: 'forks',
          isolate: false,
          // Many of these run git and other programs, which take their time on a busy machine.
          testTimeout: 30_000,
          retry: 1,
          expect: { poll: { timeout: 15_000 } },
          css,
        },
      },
      {
        define: { ...define },
        plugins: [react()],
        test: {
          name: 'page',
          environment: 'jsdom',
          include: ['src/**/*.test.{ts,tsx}'],
          setupFiles: ['test/support/reset.ts', 'test/support/page/reset.ts'],
          pool: 'threads',
          isolate: false,
          testTimeout: 30_000,
          expect: { poll: { timeout: 15_000 } },
          css,
        },
      },
      {
        define: { ...define },
        test: {
          name: 'program',
          environment: 'node',
          include: ['test/**/*.test.ts'],
          pool: 'forks',
          // Long enough for a step that waits in vain to say which it was.
          testTimeout: 120_000,
          // Each plays a whole program on a screen of its own: of a hundred, one may miss its moment on a busy machine.
          retry: 1,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
