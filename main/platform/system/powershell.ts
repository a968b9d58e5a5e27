import { type Ran, type RunOptions, run } from './run.ts'

export function script(text: string, given: object = {}, options: RunOptions = {}): Promise<Ran> {
  const { args, env } = scriptCall(text, given)
  return run('powershell.exe', args, { env, ...options })
}

/** For those who run it their own way. Texts reach a script as `$given`, never as a part of it. */
export function scriptCall(text: string, given: object): { args: string[]; env: Record<string, string> } {
  const whole = `
    $ErrorActionPreference = 'Stop'; $ProgressPreference = 'SilentlyContinue'
    [Console]::OutputEncoding = [Text.Encoding]::UTF8
    $json = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String($env:VAVEDI_GIVEN))
    $given = $json | ConvertFrom-Json
    ${text}`
  return {
    args: asArguments(whole),
    env: { VAVEDI_GIVEN: Buffer.from(JSON.stringify(given)).toString('base64') },
  }
}

/** A whole script on the command line: the encoding knows no quotes. The input is left to the script itself. */
export const asArguments = (text: string): string[] => [
  '-NoProfile',
  '-STA',
  '-InputFormat',
  'None',
  '-EncodedCommand',
  Buffer.from(text, 'utf16le').toString('base64'),
]
