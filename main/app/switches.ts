/** What the environment asks of this start. An empty variable counts as unset. */
export interface Switches {
  /** Where Vite serves the page while it is being worked on. */
  devUrl?: string | undefined
  /** Open the page on this screen. */
  tourScreen?: string | undefined
  /** Say whether the page came up, and end. */
  smoke: boolean
  /** Save a picture of the page, and end. */
  shot?: { file: string; script?: string | undefined; resultFile?: string | undefined } | undefined
}

export function readSwitches(env: NodeJS.ProcessEnv = process.env): Switches {
  return {
    devUrl: env.VAROVA_DEV_URL || undefined,
    tourScreen: env.PLIMO_TOUR_SCREEN || undefined,
    smoke: env.PLIMO_SMOKE === '1',
    shot: env.PLIMO_SHOT
      ? { file: env.PLIMO_SHOT, script: env.PLIMO_SHOT_JS, resultFile: env.PLIMO_SHOT_RESULT }
      : undefined,
  }
}
