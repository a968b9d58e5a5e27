# Holds what needs a program that stays: the icon, its notices, the keys. A line of JSON comes in for each request, and
# one goes out for each answer and each click.
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
Add-Type -ReferencedAssemblies System.Windows.Forms @'
using System;
using System.Runtime.InteropServices;
using System.Windows.Forms;

public class HotKeys : NativeWindow {
  const uint WithoutRepeat = 0x4000;
  const int Pressing = 0x0312;

  [DllImport("user32.dll")] static extern bool RegisterHotKey(IntPtr window, int id, uint modifiers, uint key);
  [DllImport("user32.dll")] static extern bool UnregisterHotKey(IntPtr window, int id);

  public event EventHandler Pressed;
  public int Last;

  public HotKeys() { CreateHandle(new CreateParams()); }
  public bool Take(int id, uint modifiers, uint key) {
    return RegisterHotKey(Handle, id, modifiers | WithoutRepeat, key);
  }
  public void Leave(int id) { UnregisterHotKey(Handle, id); }

  protected override void WndProc(ref Message message) {
    if (message.Msg == Pressing && Pressed != null) {
      Last = message.WParam.ToInt32();
      Pressed(this, EventArgs.Empty);
    }
    base.WndProc(ref message);
  }
}
'@

$utf8 = New-Object Text.UTF8Encoding $false
$reader = New-Object IO.StreamReader ([Console]::OpenStandardInput()), $utf8
$writer = New-Object IO.StreamWriter ([Console]::OpenStandardOutput()), $utf8
$writer.AutoFlush = $true
function Say($message) { $writer.WriteLine((ConvertTo-Json $message -Compress)) }

$keys = New-Object HotKeys
$keys.add_Pressed({ Say @{ name = 'keys'; of = $keys.Last } })

$icon = New-Object Windows.Forms.NotifyIcon
$icon.Icon = [Drawing.SystemIcons]::Application
$icon.add_MouseClick({ if ($_.Button -eq 'Left') { Say @{ name = 'icon'; of = $global:trayId } } })
$icon.add_BalloonTipClicked({ Say @{ name = 'notice'; of = $global:noticeId } })
# An icon that only carries a notice goes with it.
$icon.add_BalloonTipClosed({ if (-not $global:trayId) { $icon.Visible = $false } })

$requests = @{
  tray = {
    param($given)
    $global:trayId = $given.id
    if ($given.icon) {
      $icon.Icon = [Drawing.Icon]::FromHandle((New-Object Drawing.Bitmap ([string]$given.icon)).GetHicon())
    }
    $icon.Text = $given.tooltip
    $menu = New-Object Windows.Forms.ContextMenuStrip
    foreach ($index in 0..($given.labels.Count - 1)) {
      $label = $given.labels[$index]
      if ($null -eq $label) { [void]$menu.Items.Add((New-Object Windows.Forms.ToolStripSeparator)); continue }
      $entry = $menu.Items.Add($label.Replace('&', '&&'))
      $entry.Tag = $index
      $entry.add_Click({ Say @{ name = 'menu'; of = $global:trayId; item = $this.Tag } })
    }
    $icon.ContextMenuStrip = $menu
    $icon.Visible = $true
  }
  untray = { $global:trayId = $null; $icon.Visible = $false }
  notify = {
    param($given)
    $global:noticeId = $given.id
    $icon.Visible = $true
    # Without a text nothing would be shown.
    $text = if ($given.body) { $given.body } else { ' ' }
    $icon.ShowBalloonTip(10000, $given.title, $text, 'None')
  }
  keys = {
    param($given)
    if (-not $keys.Take($given.id, $given.modifiers, $given.key)) { throw 'Another program has these keys.' }
  }
  unkeys = { param($given) $keys.Leave($given.of) }
}

$global:line = $reader.ReadLineAsync()
$timer = New-Object Windows.Forms.Timer -Property @{ Interval = 50 }
$timer.add_Tick({
  while ($global:line.IsCompleted) {
    $text = $global:line.Result
    if ($null -eq $text) { $timer.Stop(); [Windows.Forms.Application]::Exit(); return }
    $global:line = $reader.ReadLineAsync()
    $request = ConvertFrom-Json $text
    try {
      [void](& $requests[$request.do] $request)
      Say @{ id = $request.id; ok = $true }
    } catch {
      Say @{ id = $request.id; ok = $false; error = "$_" }
    }
  }
})
$timer.Start()
[Windows.Forms.Application]::Run()
$icon.Dispose()
