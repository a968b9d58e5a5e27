/*
 * Inspects media files with ffprobe and converts them with ffmpeg. One entry point checks the
 * action, the input file and the presence of the program, then hands over to probing or
 * converting. Probing only reads and turns a JSON report into text. Converting first vets the
 * extra flags and the output path, then runs ffmpeg inside the callback given to writeMade, so no
 * run starts before that function calls back.
 */
import { stat } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'
import { isInsideWorkspace, resolveInWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { shQuote } from '../../toolkit/quoting.ts'

/**
 * Five minutes, counted for each probe or conversion on its own.
 */
const TIMEOUT_MS = 300_000
const MAX_ARGS = 64
const MAX_ARG_LENGTH = 2000

const FFMPEG_MISSING =
  'ffmpeg not installed on this machine — install it (winget install Gyan.FFmpeg / choco install ffmpeg on Windows, `sudo apt install ffmpeg` on Linux, `brew install ffmpeg` on macOS), or use download_file for a pre-made asset. Check env_probe after installing.'

/** A playlist or a filter could otherwise fetch addresses. */
const FILES_ONLY = ['-protocol_whitelist', 'file']

/**
 * Flags are kept as separate words because the program gets an array and no shell splits them.
 * Splitting at spaces works as no value here contains one. For mp4, yuv420p suits common players
 * and faststart moves the index to the front, so playback can begin before the whole file has
 * arrived. For gif, one copy of the frames yields the palette that the other copy is drawn with,
 * and loop 0 repeats without end.
 */
const PRESETS: Record<string, string[]> = {
  mp4: '-c:v libx264 -pix_fmt yuv420p -c:a aac -movflags +faststart'.split(' '),
  webm: '-c:v libvpx-vp9 -crf 32 -b:v 0 -c:a libopus'.split(' '),
  mp3: '-vn -c:a libmp3lame -q:a 2'.split(' '),
  gif: [
    '-vf',
    'fps=12,scale=480:-1:flags=lanczos,split[a][b];[a]palettegen[p];[b][p]paletteuse',
    '-loop',
    '0',
  ],
}
/** What each action makes when nothing else is said. */
const ACTIONS: Record<string, string> = { convert: 'mp4', extract_audio: 'mp3', make_gif: 'gif' }

export async function mediaFfmpeg(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const action = asString(args.action)
  // The own-property test keeps inherited names such as "constructor" from passing as actions.
  // After the next check, an undefined value can only mean "probe", and the code below branches on
  // that.
  const usual = Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined
  if (action !== 'probe' && !usual)
    return failed(`action must be one of probe | ${Object.keys(ACTIONS).join(' | ')}`)
  const input = resolveInWorkspace(args.input, ctx)
  if (input === '') return fail('Missing required parameter: input')
  // A failed stat becomes null, so a missing file gets the same answer as a folder.
  if (!(await stat(input).catch(() => null))?.isFile()) return failed(`not a file: ${input}`)
  const program = usual ? 'ffmpeg' : 'ffprobe'
  // A null version is taken to mean that the program is not there, and the answer then explains
  // how to install it.
  if ((await versionOf(program, ['-version'])) === null) return fail(FFMPEG_MISSING)
  return usual ? convert(input, action, usual, args, ctx) : probe(input, ctx)
}

const failed = (fault: string): ToolOutcome => fail(`media_ffmpeg: ${fault}`)

async function probe(input: string, { workspace, signal }: ToolContext): Promise<ToolOutcome> {
  // The protocol whitelist is an input option, so it has to stand before the -i that it applies
  // to.
  const args = ['-v', 'error', ...FILES_ONLY, '-of', 'json', '-show_format', '-show_streams', '-i', input]
  const run = await runProgram('ffprobe', args, { cwd: workspace, timeoutMs: TIMEOUT_MS, signal })
  // Output is parsed only after exit code 0. A failed run and unreadable JSON both end as null and
  // share one answer.
  const report = run.code === 0 ? parseRecord(run.stdout) : null
  if (!report) return failed(`ffprobe cannot read ${input}.\n${(run.stderr || run.stdout).slice(-1500)}`)
  const format = isRecord(report.format) ? report.format : {}
  const streams = Array.isArray(report.streams) ? report.streams.filter(isRecord) : []
  // A duration of "12.5" is shown as "12.50 s". A missing one turns into NaN and is shown as
  // unknown, and a missing size counts as 0.
  const seconds = Number(format.duration)
  return ok(
    [
      input,
      `format: ${format.format_long_name ?? format.format_name ?? 'unknown'}`,
      `duration: ${Number.isFinite(seconds) ? `${seconds.toFixed(2)} s` : 'unknown'}`,
      `size: ${formatBytes(Number(format.size) || 0)}`,
      ...streams.map(streamLine),
    ].join('\n'),
  )
}

function streamLine(stream: Record<string, unknown>): string {
  const { index, codec_type: type, codec_name: codec, width, height, avg_frame_rate: rate } = stream
  // Details that do not apply become empty strings and are filtered out before joining. A video
  // stream may read "stream 0: video h264, 1920×1080, 30/1 fps", with the rate left as the
  // fraction that ffprobe gives. A rate of "0/0" means that none is known.
  const details = [
    width && height ? `${width}×${height}` : '',
    type === 'video' && rate && rate !== '0/0' ? `${rate} fps` : '',
    stream.sample_rate ? `${stream.sample_rate} Hz` : '',
    stream.channels ? `${stream.channels} channels` : '',
  ]
  return `stream ${index}: ${[`${type} ${codec ?? 'unknown'}`, ...details.filter(Boolean)].join(', ')}`
}

async function convert(input: string, action: string, usual: string, args: ToolArgs, ctx: ToolContext) {
  const extra = extraArgs(args.args, ctx)
  if (!extra.ok) return failed(extra.fault)
  // A given output wins. Otherwise the name comes from the input, with the preset or the action's
  // usual format as its ending: converting clip.mov with preset "webm" aims at clip.webm.
  const path = await writeTarget(
    args.output || defaultOutput(input, asString(args.preset) || usual, ctx),
    ctx,
  )
  // This refusal holds even when overwriting is allowed, because ffmpeg needs the input intact
  // while it writes.
  if (path === input) return failed('the output would take the place of the input: name another "output".')
  const ending = extname(path).slice(1).toLowerCase()
  // A conversion goes by the named preset, or else by the ending of the output, so out.webm picks
  // the webm flags. An ending without a preset, such as mkv, adds no flags and leaves the codecs
  // to ffmpeg. The other actions keep their own preset whatever the ending.
  const preset = PRESETS[action === 'convert' ? asString(args.preset) || ending : usual] ?? []
  const flags = [...preset, ...extra.args]
  // This text only describes the command in the write request, with quotes that keep a path with
  // spaces readable as one word. The run itself passes an array.
  const line = ['ffmpeg', '-i', input, ...flags, path].map((word) =>
    /^[\w./:=+-]+$/.test(word) ? word : shQuote(word),
  )

  let size = 0
  const failure = await writeMade(
    {
      path,
      overwrite: args.overwrite === true,
      title: 'Convert media',
      detail: line.join(' '),
      newText: `[made by ffmpeg from ${input}]`,
      // A mode that allows writes in the workspace says nothing of files that are taken from elsewhere.
      ...(!ctx.fullAccess && !isInsideWorkspace(input, ctx) && { force: true }),
    },
    async (place) => {
      // Order matters to ffmpeg: flags between the input and the last word apply to the output, so
      // the place to write comes last. The -nostdin flag keeps it from reading the keyboard.
      const run = await runProgram(
        'ffmpeg',
        ['-nostdin', '-hide_banner', '-loglevel', 'error', ...FILES_ONLY, '-i', input, ...flags, place],
        {
          // Any word that belongs to no option is one more output. Nobody has allowed it, so it goes with this folder.
          cwd: ctx.fullAccess ? ctx.workspace : dirname(place),
          timeoutMs: TIMEOUT_MS,
          signal: ctx.signal,
        },
      )
      // The timeout is tested before the exit code, so that a stopped run is not reported as an
      // ordinary ffmpeg error.
      if (run.ended === 'timeout') return failed(`stopped after ${TIMEOUT_MS / 1000} s.`)
      // Only the end of the error text is kept, since ffmpeg usually states the cause there.
      if (run.code !== 0) return failed(`ffmpeg ended with code ${run.code}.\n${run.stderr.slice(-1500)}`)
      size = (await stat(place).catch(() => null))?.size ?? 0
      return null
    },
    ctx,
  )
  return failure ?? ok(`Created: ${path} (${formatBytes(size)})`)
}

/** Beside the input, or in the workspace when that lies elsewhere. */
function defaultOutput(input: string, ending: string, ctx: ToolContext): string {
  // With /ws as the workspace, /ws/a/clip.mov leads to /ws/a/clip.mp4, but /other/clip.mov leads
  // to /ws/clip.mp4.
  const folder = isInsideWorkspace(input, ctx) ? dirname(input) : ctx.workspace
  return join(folder, `${basename(input, extname(input))}.${ending}`)
}

/**
 * Either the flags ready for use or the reason for refusing them. The caller puts the tool's name
 * in front of the reason.
 */
type Extra = { ok: true; args: string[] } | { ok: false; fault: string }

/** Further flags of the model's own. A path among them could read or write anywhere. */
function extraArgs(given: unknown, ctx: ToolContext): Extra {
  // Blank entries go before the count is taken, so they use up none of the 64 slots.
  const texts = (Array.isArray(given) ? given : []).map(asString).filter((text) => text.trim() !== '')
  const args = texts.slice(0, MAX_ARGS)
  if (args.some((text) => text.length > MAX_ARG_LENGTH))
    return { ok: false, fault: `an argument is too long (max ${MAX_ARG_LENGTH} characters).` }
  // Words like "../a.srt" or "subtitles=/tmp/a.srt" match and stop the conversion, while
  // "scale=640:-1" and "30/1" pass. With full access the test is skipped.
  const outside = ctx.fullAccess ? undefined : args.find((text) => LEADS_ELSEWHERE.test(text))
  if (outside !== undefined)
    return { ok: false, fault: `"${outside.slice(0, 80)}" leads out of the workspace. Nothing was run.` }
  // The program runs in another folder, but its inputs are meant as they stand in the workspace.
  return {
    ok: true,
    args: args.map((text, at) => (args[at - 1] === '-i' ? resolveInWorkspace(text, ctx) : text)),
  }
}

/** An address, "..", or an absolute path, also behind the sign of a filter's option. */
const LEADS_ELSEWHERE = /:\/\/|(?:^|[\\/=:,'"])\.\.(?:[\\/]|$)|(?:^|[=:,;|'"[\]\s])(?:[a-z]:)?[\\/]|^~/i
