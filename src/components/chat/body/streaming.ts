import { createContext } from 'react'

/** Whether the message around an element is still being written. */
export const Streaming = createContext(false)
