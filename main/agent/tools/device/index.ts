import type { ToolExecutor } from '../../toolkit/context.ts'
import { clipboardRead, clipboardWrite } from './clipboard.ts'
import { desktopControl } from './desktopControl.ts'
import { imageGenerate } from './imageGenerate.ts'
import { imageProbe } from './imageProbe.ts'
import { launchApp } from './launch.ts'
import { mediaFfmpeg } from './media.ts'
import { notifyUser } from './notify.ts'
import { openPath, revealInFolder } from './open.ts'
import { screenshot } from './screen.ts'

/** What the user has before them: screen, clipboard, windows, programs, media. */
export const deviceTools: Record<string, ToolExecutor> = {
  clipboard_read: clipboardRead,
  clipboard_write: clipboardWrite,
  desktop_control: desktopControl,
  device_launch_app: launchApp,
  image_generate: imageGenerate,
  image_probe: imageProbe,
  media_ffmpeg: mediaFfmpeg,
  notify_user: notifyUser,
  open_path: openPath,
  reveal_in_folder: revealInFolder,
  screenshot,
}
