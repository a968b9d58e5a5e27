/** What the thread of the code index can be asked. */
export const JOBS = { ping: (input: string): string => input }
