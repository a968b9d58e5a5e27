import { useState } from 'react'
import { useAppStore } from '../../store/appStore.ts'

/** A new entry of the project, while its name is typed above the tree. */
export interface NewEntry {
  /** Null while none is asked for. */
  createMode: 'file' | 'dir' | null
  createName: string
  /** Where it will lie. */
  createDir: string
  setCreateName: (name: string) => void
  commitCreate: () => void
  resetCreate: () => void
}

/** `start` asks for the name. Without a folder of its own, the entry comes to where the user is when it is made. */
export function useNewEntry(
  currentDir: string | null = null,
): NewEntry & { start(mode: NewEntry['createMode'], dir?: string): void } {
  const workspace = useAppStore((s) => s.workspace)
  const createEntry = useAppStore((s) => s.createEntry)
  const [createMode, setMode] = useState<NewEntry['createMode']>(null)
  const [createName, setCreateName] = useState('')
  const [dir, setDir] = useState('')
  const start = (mode: NewEntry['createMode'], folder = '') => {
    setMode(mode)
    setCreateName('')
    setDir(folder)
  }
  const createDir = dir || currentDir || workspace
  return {
    createMode,
    createName,
    createDir,
    setCreateName,
    commitCreate() {
      const name = createName.trim()
      if (!createMode || !name || !createDir) return
      void createEntry(createMode, createDir, name)
      start(null)
    },
    resetCreate: () => start(null),
    start,
  }
}
