/*
 * Renders the two number controls into a test DOM, drives them with synthetic events, and checks
 * what they show as well as what they report. Stepper cases go through a small stateful wrapper
 * that feeds each reported number back as the new value. Slider cases keep the value prop fixed
 * and only record the calls.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { NumberStepper } from './NumberStepper.tsx'
import { SettingsSlider } from './SettingsSlider.tsx'

function Turns({ start, onChange }: { start: number; onChange: (value: number) => void }) {
  const [value, setValue] = useState(start)
  const change = (next: number) => {
    onChange(next)
    setValue(next)
  }
  return <NumberStepper value={value} min={10} max={100} step={10} onChange={change} label="Turns" />
}

/**
 * Each call renders a fresh field and returns its own `sent` list, which grows with every reported
 * number in order.
 */
function stepper(start: number) {
  const sent: number[] = []
  render(<Turns start={start} onChange={(value) => sent.push(value)} />)
  const field = screen.getByRole<HTMLInputElement>('textbox')
  return {
    sent,
    type: (value: string) => fireEvent.change(field, { target: { value } }),
    leave: () => fireEvent.blur(field),
    shown: () => field.value,
  }
}

test.each([
  // What is typed, shown and sent; then what the field shows once it is left.
  ['5', '5', [10], '10'],
  ['abc', '', [], '50'],
  ['-', '-', [], '50'],
  ['1-2', '1-2', [10], '10'],
  ['700', '700', [100], '100'],
])('typing "%s" into a stepper from 10 to 100', (typed, shown, sent, left) => {
  const field = stepper(50)
  field.type(typed)
  expect(field.shown()).toBe(shown)
  expect(field.sent).toEqual(sent)
  field.leave()
  expect(field.shown()).toBe(left)
  // The list is compared again after the blur, because leaving must correct the text without
  // reporting a second time: "700" reports 100 once.
  expect(field.sent).toEqual(sent)
})

// From 95 a full step of 10 would give 105, so the click reports 100, and the button is then
// disabled at the maximum.
test('the last step of a stepper is as long as the range allows', () => {
  const field = stepper(95)
  const more = screen.getByRole<HTMLButtonElement>('button', { name: 'Increase Turns' })
  fireEvent.click(more)
  expect(field.sent).toEqual([100])
  expect(more.disabled).toBe(true)
})

// Pointer down holds 100, the moves change only the held number, and pointer up reports the last
// one, 120.
test('a slider that moves with its setting hands the number over once it is let go', () => {
  const sent: number[] = []
  render(<SettingsSlider value={100} min={50} max={150} onChange={(value) => sent.push(value)} onRelease />)
  const slider = screen.getByRole('slider')
  const move = (value: number) => fireEvent.change(slider, { target: { value } })
  fireEvent.pointerDown(slider)
  move(110)
  move(120)
  expect(screen.getByText('120')).toBeTruthy()
  expect(sent).toEqual([])
  fireEvent.pointerUp(slider)
  expect(sent).toEqual([120])
  // The keys have nothing to let go.
  move(105)
  expect(sent).toEqual([120, 105])
})

test('a slider shows a value beyond its range and brings the next one back into it', () => {
  const sent: number[] = []
  render(<SettingsSlider value={200} min={50} max={150} onChange={(value) => sent.push(value)} suffix="%" />)
  expect(screen.getByText('200')).toBeTruthy()
  fireEvent.change(screen.getByRole('slider'), { target: { value: '120' } })
  expect(sent).toEqual([120])
})
