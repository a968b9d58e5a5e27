import { bool, int, list, obj, oneOf, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

const anyFile = 'absolute, starting with ~/, or workspace-relative'

export const DEVICE_TOOLS = {
  preview_screenshot: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use to SEE a page that you built with your own eyes. It captures an .html file, a folder holding index.html, or a running http or localhost URL. Run it after preview and ui_quality_check, LOOK at the image, fix the problems and shoot again. Do NOT use it for the user\'s live desktop (screenshot). Example: {path:"http://localhost:5173", width:1280, height:800}.',
    parameters: obj({
      path: str("URL, file or folder to capture (default: the live preview's target)"),
      width: int('Viewport width in pixels (default 1280, max 1920)'),
      height: int('Viewport height in pixels (default 800, max 1440)'),
      dest: str('Workspace path where the PNG is also saved, such as "shots/home.png"'),
    }),
  },
  fs_browse: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use it FIRST when the user mentions a folder or file OUTSIDE the workspace, such as the Desktop, Downloads or a USB drive: without a path it returns the drives and the home folders, with a path an annotated tree. Do NOT use it for paths inside the workspace (list_dir, workspace_map). Examples: {path:"~/Downloads", depth:2} or {} for the whole machine.',
    parameters: obj({
      path: str('Any absolute path or one starting with ~/; leave it out for the machine overview'),
      depth: int('Depth of the tree, 1 to 3 (default 2)'),
    }),
  },
  screenshot: {
    kind: 'meta',
    profile: 'desktop',
    description:
      "Capture the screen and return the image, so that you can look at the user's desktop, a running application or the interface you built. Ask first unless the user asked for it.",
    parameters: obj({}),
  },
  open_path: {
    kind: 'exec',
    profile: 'desktop',
    description:
      'Use to open a local file or folder with the operating system\'s default handler, or a URL in the USER\'S default browser. Do NOT use it to drive the hidden agent browser (browser_navigate) or to show a file in the file manager (reveal_in_folder). Example: {path:"C:\\\\Users\\\\me\\\\report.pdf"}.',
    parameters: obj({ path: str('Absolute file or folder path, or an http or https URL') }, ['path']),
  },
  device_launch_app: {
    kind: 'exec',
    profile: 'desktop',
    description:
      'Use to launch a native desktop application by name or full path; it stays open after VAVEDI has quit. Ask first unless the user asked. Do NOT use it for web applications (browser_navigate) or for scripts (run_command). Examples: {app:"blender"} or {app:"C:\\\\Tools\\\\app.exe"}.',
    parameters: obj(
      {
        app: str(
          'Application name that the system resolves (blender, chrome, code), or the absolute path of an .exe, .app or .desktop file',
        ),
      },
      ['app'],
    ),
  },
  clipboard_read: {
    kind: 'exec',
    profile: 'desktop',
    description: 'Read the text that is on the clipboard now.',
    parameters: obj({}),
  },
  clipboard_write: {
    kind: 'exec',
    profile: 'desktop',
    description: 'Write text to the system clipboard.',
    parameters: obj({ text: str('The text to place on the clipboard') }, ['text']),
  },
  notify_user: {
    kind: 'meta',
    profile: 'desktop',
    description:
      'Send the user a desktop notification of the operating system: progress, done, or needs attention.',
    parameters: obj({ title: str('Short title'), body: str('The text of the notification') }, [
      'title',
      'body',
    ]),
  },
  preview: {
    kind: 'exec',
    profile: 'core',
    description:
      "Control the Live Preview panel that the user sees: scan finds running dev servers, static serves the workspace's built site, dev_start runs the project's dev script (npm run dev) and detects its URL, dev_stop stops it and status reports on it. After you build a web application, call dev_start or static, so that the user sees it at once.",
    parameters: obj(
      {
        action: oneOf(
          ['scan', 'static', 'dev_start', 'python_start', 'go_start', 'dev_stop', 'status'],
          'What to do',
        ),
        dir: str('Folder for static (default: the workspace)'),
        runtime: oneOf(
          ['npm', 'python', 'custom', 'go'],
          'Runtime for dev_start (default npm). Use python for Django/FastAPI/Flask, go for Go modules.',
        ),
      },
      ['action'],
    ),
  },
  image_generate: {
    kind: 'exec',
    profile: 'advanced',
    description:
      'Use to create ORIGINAL images where an interface would otherwise show grey placeholders: hero art, illustrations, logos or social preview images, generated from a text prompt and saved into the workspace. Do NOT use it to fetch existing photos (image_search) or to change a real image (image_edit). Example: {prompt:"flat illustration of a red fox", dest:"assets/fox.png", size:"square"}.',
    parameters: obj(
      {
        prompt: str('What the image shows, in natural language, in any language'),
        dest: str(
          'Workspace-relative output path ending in .jpg or .png (default assets/generated-<ts>.jpg)',
        ),
        size: oneOf(['landscape', 'square', 'portrait', 'wide', 'icon'], 'Aspect preset (default landscape)'),
      },
      ['prompt'],
    ),
  },
  move_path: {
    kind: 'fs',
    profile: 'core',
    description:
      'Move or rename a file or folder, also across folders; atomic within one volume. For requests such as "rename this file", "move it into reports" or "tidy my downloads". Safer than a shell move: guarded, and with no surprises from glob patterns.',
    parameters: obj(
      {
        source: str('What to move, absolute or workspace-relative'),
        dest: str('The new FULL path, not a folder to move into'),
        overwrite: bool('Replace an existing destination (default false)'),
      },
      ['source', 'dest'],
    ),
  },
  delete_path: {
    kind: 'fs',
    profile: 'core',
    description:
      'Delete a file or folder. By default it goes to the trash or recycle bin of the operating system and can be recovered; with trash false it is deleted for good. Ask the user before you delete anything that you did not create in this session, and never use it on system paths, which are guarded without exception.',
    parameters: obj(
      {
        path: str('What to delete, absolute or workspace-relative'),
        trash: bool('Move to the trash instead of deleting for good (default true)'),
      },
      ['path'],
    ),
  },
  reveal_in_folder: {
    kind: 'exec',
    profile: 'desktop',
    description:
      'Show a file or folder, selected, in the operating system\'s file manager, for "show me where that file is". Read-only: it never changes anything.',
    parameters: obj({ path: str('The file or folder to show') }, ['path']),
  },
  desktop_control: {
    kind: 'exec',
    profile: 'desktop',
    description:
      'Use for keyboard and mouse automation on the REAL desktop: take a screenshot to see the screen first, then click, type, press keys or scroll. Every action waits for the user\'s approval. Windows and Linux only; macOS is not supported. Do NOT use it for pages in the agent browser (browser_click, browser_type), and never type credentials unless the user asks explicitly. Examples: {action:"screenshot"} or {action:"key", key:"ctrl+s"}.',
    parameters: obj(
      {
        action: oneOf(['screenshot', 'click', 'double_click', 'type', 'key', 'scroll'], 'What to do'),
        x: int('Screen x in pixels (click, double_click); checked against the bounds of the screen'),
        y: int('Screen y in pixels (click, double_click); checked against the bounds of the screen'),
        button: oneOf(['left', 'right', 'middle'], 'Mouse button (default left)'),
        text: str('Text to type (type), max 5000 characters'),
        key: str('Key or combination (key), such as "Enter", "Tab", "ctrl+s", "shift+End" or "alt+F4"'),
        dx: int('Scroll amount to the right (scroll)'),
        dy: int('Scroll amount downwards (scroll)'),
      },
      ['action'],
    ),
  },
  media_ffmpeg: {
    kind: 'exec',
    profile: 'advanced',
    description:
      'Work on media files with the real ffmpeg and ffprobe: probe (streams, duration and codecs), convert (transcoding with a preset, your own flags, or both), extract_audio (the audio track to MP3) and make_gif (a stretch of video to an animated GIF). Inputs may lie anywhere on disk; outputs stay inside the workspace unless the run has full access. ffmpeg must be installed (env_probe tells); when it is missing the tool says so plainly.',
    parameters: obj(
      {
        action: oneOf(['probe', 'convert', 'extract_audio', 'make_gif'], 'What to do'),
        input: str(`The media file to read (${anyFile})`),
        output: str(
          "Output file of convert, extract_audio and make_gif (default: derived from the input's name)",
        ),
        preset: oneOf(
          ['mp4', 'webm', 'mp3', 'gif'],
          "Preset for convert (default: inferred from the output's extension)",
        ),
        args: list(
          { type: 'string' },
          'Extra raw ffmpeg flags, appended after the defaults and passed directly, without a shell',
        ),
        overwrite: bool('Overwrite an existing output; otherwise the call fails on one (default false)'),
      },
      ['action', 'input'],
    ),
  },
  image_probe: {
    kind: 'fs',
    profile: 'core',
    description:
      'Inspect an image by its header alone: format (PNG, JPEG, GIF, WebP, BMP, ICO, TIFF or SVG), size in pixels and file size, with no outside program. Use it to check generated or downloaded images, or to learn dimensions before cropping or layout work; read_image shows the actual pixels.',
    parameters: obj({ path: str(`The image file (${anyFile})`) }, ['path']),
  },
  image_edit: {
    kind: 'exec',
    profile: 'advanced',
    description:
      "Edit a real image through ImageMagick: resize, crop, change the format, rotate or turn to greyscale. The input may lie anywhere on disk; the output stays inside the workspace unless the run has full access, and writing it needs the user's approval. Without ImageMagick the tool refuses plainly and gives the exact install hint; it never pretends to have edited.",
    parameters: obj(
      {
        action: oneOf(['resize', 'crop', 'convert', 'rotate', 'grayscale'], 'What to do'),
        input: str(`The input image (${anyFile})`),
        output: str('Output path inside the workspace; its extension sets the format'),
        width: int('Target width in pixels (resize, crop)'),
        height: int('Target height in pixels (resize, crop)'),
        x: int('Crop offset from the left (default 0)'),
        y: int('Crop offset from the top (default 0)'),
        degrees: int('Rotation in degrees (rotate)'),
        overwrite: bool('Overwrite an existing output (default false)'),
      },
      ['action', 'input', 'output'],
    ),
  },
} satisfies Record<string, ToolRow>
