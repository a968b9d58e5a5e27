import { readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PNG } from 'pngjs'
import { type Display, pixelsOf } from '../surroundings.ts'
import { done } from '../system/run.ts'
import type { Bounds } from '../types.ts'
import { readScreen } from './x11.ts'

const ANSWER_MS = 2800
const WITHOUT_ALPHA = 2
const WITH_ALPHA = 6

/** A PNG of what this display shows, pixel by pixel. */
export async function capture(display: Display): Promise<Buffer> {
  const area = pixelsOf(display)
  if (process.env.WAYLAND_DISPLAY) return captureByProgram(area)
  const pixels = await readScreen(area)
  const data = Buffer.allocUnsafe((pixels.length / 4) * 3)
  for (let from = 0, to = 0; to < data.length; from += 4, to += 3) {
    data[to] = pixels[from + 2] ?? 0
    data[to + 1] = pixels[from + 1] ?? 0
    data[to + 2] = pixels[from] ?? 0
  }
  return encode({ width: area.width, height: area.height, data }, WITHOUT_ALPHA)
}

/** Wayland shows the screen to its own programs alone, and each desktop has another. */
const PROGRAMS: [program: string, args: string[]][] = [
  ['grim', []],
  ['gnome-screenshot', ['-f']],
  ['spectacle', ['--background', '--nonotify', '--fullscreen', '--output']],
]

async function captureByProgram(area: Bounds): Promise<Buffer> {
  const file = join(tmpdir(), `vavedi-screen-${process.pid}-${Date.now()}.png`)
  const errors: string[] = []
  try {
    for (const [program, args] of PROGRAMS) {
      const taken = await done(program, [...args, file], { timeoutMs: ANSWER_MS })
      if (taken.ok) return cut(await readFile(file), area)
      if (!taken.error.includes('ENOENT')) errors.push(taken.error)
    }
  } finally {
    await rm(file, { force: true })
  }
  throw new Error(errors.join('; ') || 'No program for pictures of the screen is installed: install grim.')
}

/** These programs take all screens at once. */
async function cut(png: Buffer, { x, y, width, height }: Bounds): Promise<Buffer> {
  const whole = PNG.sync.read(png)
  if (x + width > whole.width || y + height > whole.height) return png
  const part = new PNG({ width, height })
  PNG.bitblt(whole, part, x, y, width, height, 0, 0)
  return encode(part, WITH_ALPHA)
}

/** In a tenth of the time that the best compression takes. A screen has large even areas, so it is small anyway. */
function encode(picture: Pick<PNG, 'width' | 'height' | 'data'>, colorType: 2 | 6): Promise<Buffer> {
  const { width, height, data } = picture
  const quickly = { filterType: 0, deflateLevel: 4, deflateStrategy: 0 }
  const png = new PNG({ width, height, colorType, inputColorType: colorType, ...quickly })
  png.data = data
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = []
    png
      .pack()
      .on('data', (chunk: Buffer) => chunks.push(chunk))
      .on('error', reject)
      .on('end', () => resolve(Buffer.concat(chunks)))
  })
}
