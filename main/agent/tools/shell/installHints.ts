/** What to do about a program that is not installed. */
export function installHintFor(program: string): string {
  // firstExecutable gives an empty string when it can make out no program, for instance when the
  // command begins with a quote.
  if (program === '') return 'check the executable name and PATH, then retry.'
  // Lower case serves the lookup; the answers below repeat the program as it was written.
  const name = program.toLowerCase()
  if (name === 'curl' || name === 'wget')
    return `${program} is required — install it with your package manager (winget/choco/apt/brew) then retry.`
  return (
    TOOLCHAINS.find(({ programs }) => programs.split(' ').includes(name))?.hint ??
    `install "${program}" (or correct its PATH) then retry.`
  )
}

/** The program that a command line starts, without its folder, leading assignments and `sudo`. */
export function firstExecutable(command: string): string {
  // Assignments go first, then sudo: "FOO=1 sudo /usr/bin/Python3 a.py" becomes "/usr/bin/Python3
  // a.py", and the steps below make "Python3" of it.
  const started = command
    .trim()
    .replace(/^(?:(?:env\s+)?[\w-]+=\S*\s+)*/, '')
    .replace(/^sudo\s+/, '')
  const [path = ''] = /^[\w./:@+-]+/.exec(started) ?? []
  // Without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the whole name.
  return path.slice(path.lastIndexOf('/') + 1)
}

/**
 * Names are separated by single spaces and must be in lower case, because the lookup compares them
 * with a lowered name.
 */
const TOOLCHAINS: readonly { programs: string; hint: string }[] = [
  {
    programs: 'node npm npx pnpm yarn bun tsc vite next jest vitest eslint prettier',
    hint: 'Node.js is required — install it from https://nodejs.org/en/download then retry.',
  },
  {
    programs: 'python python3 pip pip3 pytest poetry',
    hint: 'Python is required — install from https://www.python.org/downloads/ (Windows: "winget install Python.Python.3") then retry.',
  },
  {
    programs: 'git',
    hint: 'Git is required — install from https://git-scm.com/downloads (Windows: "winget install Git.Git") then retry.',
  },
  {
    programs: 'cargo rustc rustup',
    hint: 'Rust is required — install from https://rustup.rs then retry.',
  },
  { programs: 'go', hint: 'Go is required — install from https://go.dev/dl/ then retry.' },
  {
    programs: 'java javac mvn gradle',
    hint: 'A JDK is required — install from https://adoptium.net then retry.',
  },
  {
    programs: 'dotnet',
    hint: '.NET SDK is required — install from https://dotnet.microsoft.com/download then retry.',
  },
  {
    programs: 'php composer',
    hint: 'PHP is required — install from https://www.php.net/downloads then retry.',
  },
  {
    programs: 'ruby bundle gem',
    hint: 'Ruby is required — install from https://www.ruby-lang.org/en/downloads/ then retry.',
  },
  {
    programs: 'docker',
    hint: 'Docker is required — install from https://docs.docker.com/get-docker/ then retry.',
  },
  {
    programs: 'ffmpeg',
    hint: 'ffmpeg is required — install from https://ffmpeg.org/download.html (Windows: "winget install Gyan.FFmpeg") then retry.',
  },
  {
    programs: 'gh',
    hint: 'GitHub CLI is required — install from https://cli.github.com then run "gh auth login".',
  },
]
