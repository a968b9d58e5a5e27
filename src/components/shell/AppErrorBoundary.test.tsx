/*
 * Draws a component that throws inside the boundary and checks what stands in its place: the
 * heading and button in Arabic, and the message of the error.
 */
import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useAppStore } from '../../store/appStore.ts'
import { AppErrorBoundary } from './AppErrorBoundary.tsx'

function Broken(): never {
  throw new Error('no such panel')
}

test('an interface that cannot be drawn says why, in the language of the user', () => {
  // React reports a caught drawing error on the console too; this keeps the expected one out of
  // the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  useAppStore.getState().setLang('ar')
  render(
    <AppErrorBoundary>
      <Broken />
    </AppErrorBoundary>,
  )
  expect(screen.getByRole('heading').textContent).toBe('حدث خطأ غير متوقع في الواجهة')
  expect(screen.getByText('no such panel')).toBeTruthy()
  expect(screen.getByRole('button').textContent).toBe('إعادة التحميل')
})
