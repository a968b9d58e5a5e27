import { useState } from 'react'

const KEY = 'varova.gitStyleMatch'

/** Whether generated messages follow the style of the last commits. Kept for the next start where there is a store. */
export function useStyleMatch(): [isOn: boolean, toggle: () => void] {
  const [isOn, setOn] = useState(read)
  return [
    isOn,
    () => {
      setOn(!isOn)
      try {
        localStorage.setItem(KEY, isOn ? '0' : '1')
      } catch {}
    },
  ]
}

function read(): boolean {
  try {
    return localStorage.getItem(KEY) === '1'
  } catch {
    return false
  }
}
