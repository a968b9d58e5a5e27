/*
 * Offers dialogs, opening, trash and secret storage through PowerShell scripts. Values from the
 * caller travel as `$given`, so the script text does not change with them. Dialogs go through
 * choose(), which reads the printed answer, and actions through doneByScript(), which reads the
 * exit code. The secrets look at both, because a missing entry and a failed read must not be
 * confused.
 */
import type { Done } from '../types.ts'
import { script } from './powershell.ts'
import { launch } from './run.ts'
import type { System } from './types.ts'

/**
 * Searched for in the text of the exception that Retrieve throws. Only this one counts as "nothing
 * stored".
 */
const NOT_FOUND = '0x80070490'

export const windows: System = {
  // The path is printed only after OK, so a cancelled dialog prints nothing and gives null.
  pickFolder: () =>
    choose(`
      $box = New-Object Windows.Forms.FolderBrowserDialog
      if ($box.ShowDialog() -eq 'OK') { $box.SelectedPath }`),

  // The filter alternates names and patterns: Images with png and jpg, then All with *, becomes
  // "Images|*.png;*.jpg|All|*.*".
  saveFile: (title, path, filters) =>
    choose(
      `
      $box = New-Object Windows.Forms.SaveFileDialog
      $box.Title = $given.title
      $box.InitialDirectory = Split-Path $given.path
      $box.FileName = Split-Path $given.path -Leaf
      $box.Filter = $given.filter
      if ($box.ShowDialog() -eq 'OK') { $box.FileName }`,
      {
        title,
        path,
        filter: filters
          .map(
            ({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`,
          )
          .join('|'),
      },
    ),

  async ask({ title, message, detail, buttons, defaultId, cancelId }) {
    // The form's Tag carries the answer. It starts as cancelId, so closing the window by its
    // corner counts as cancel, and a click replaces it with the button's own index. The handler
    // reads `$this.Tag` and not `$index`, which holds the last index by the time anyone clicks.
    const index = await choose(
      `
      $form = New-Object Windows.Forms.Form -Property @{
        Text = $given.title; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'; TopMost = $true
        StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'; MaximizeBox = $false; MinimizeBox = $false }
      $rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{
        FlowDirection = 'TopDown'; AutoSize = $true; WrapContents = $false; Padding = 12 }
      $rows.Controls.Add((New-Object Windows.Forms.Label -Property @{
        Text = $given.text; AutoSize = $true; MaximumSize = '560,0'; UseMnemonic = $false; Padding = 6 }))
      $row = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true }
      $form.Tag = $given.cancelId
      foreach ($index in 0..($given.buttons.Count - 1)) {
        $button = New-Object Windows.Forms.Button -Property @{
          Text = $given.buttons[$index]; Tag = $index; AutoSize = $true; UseMnemonic = $false }
        $button.Add_Click({ $form.Tag = $this.Tag; $form.Close() })
        $row.Controls.Add($button)
        if ($index -eq $given.defaultId) { $form.ActiveControl = $button }
        if ($index -eq $given.cancelId) { $form.CancelButton = $button }
      }
      $rows.Controls.Add($row)
      $form.Controls.Add($rows)
      [void]$form.ShowDialog()
      $form.Tag`,
      { title, text: [message, detail].filter(Boolean).join('\n\n'), buttons, defaultId, cancelId },
    )
    // The answer arrives as text: "1" becomes 1. Null means that the script ended without printing
    // an index.
    return index === null ? cancelId : Number(index)
  },

  async errorBox(title, text) {
    await choose(`[void][Windows.Forms.MessageBox]::Show($given.text, $given.title, 'OK', 'Error')`, {
      title,
      text,
    })
  },

  open: (pathOrUrl) => doneByScript('Start-Process -FilePath $given.target', { target: pathOrUrl }),
  reveal: (path) => launch('explorer.exe', [`/select,${path}`]),
  // The library has separate methods for files and directories, so the name is put together from
  // the kind: DeleteFile or DeleteDirectory. -LiteralPath keeps brackets in a name from being read
  // as a pattern.
  trash: (path) =>
    doneByScript(
      `
      Add-Type -AssemblyName Microsoft.VisualBasic
      $kind = if (Test-Path -LiteralPath $given.path -PathType Container) { 'Directory' } else { 'File' }
      $delete = "Delete$kind"
      [Microsoft.VisualBasic.FileIO.FileSystem]::$delete($given.path, 'OnlyErrorDialogs', 'SendToRecycleBin')`,
      { path },
    ),

  surroundings: async () => (await import('../windows/index.ts')).surroundings,

  secrets: {
    name: 'credential-manager',
    async read() {
      // A missing entry is swallowed and prints nothing, which gives null below. Any other
      // exception is thrown again, ends the script with a non-zero code and makes read() reject,
      // so that the keystore does not write a new key over one it could not read.
      const { code, out, err } = await script(`${VAULT}
        try { $vault.Retrieve('VAVEDI', 'master-key').Password }
        catch { if ($_.Exception.ToString() -notmatch '${NOT_FOUND}') { throw } }`)
      if (code !== 0) throw new Error(err)
      return out || null
    },
    async write(secret) {
      const { code, err } = await script(
        `${VAULT}
        $kind = [Windows.Security.Credentials.PasswordCredential, Windows.Security.Credentials, ContentType=WindowsRuntime]
        $vault.Add($kind::new('VAVEDI', 'master-key', $given.secret))`,
        { secret },
      )
      if (code !== 0) throw new Error(err)
    },
  },
}

/**
 * Naming the type with ContentType=WindowsRuntime makes Windows PowerShell load it. The constant
 * may stand below its users, since they read it only when called.
 */
const VAULT = `$vault = [Windows.Security.Credentials.PasswordVault, Windows.Security.Credentials, ContentType=WindowsRuntime]::new()`

/** What the script prints; null when it prints nothing. */
async function choose(text: string, given: object = {}): Promise<string | null> {
  const { out } = await script(`Add-Type -AssemblyName System.Windows.Forms\n${text}`, given)
  // "0" is a non-empty string and so passes as an answer; the first button is not lost here.
  return out || null
}

async function doneByScript(text: string, given: object): Promise<Done> {
  // scriptCall() makes errors stop the script, so a failed command shows up in the exit code.
  const { code, err } = await script(text, given)
  return code === 0 ? { ok: true } : { ok: false, error: err }
}
