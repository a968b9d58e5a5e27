/*
 * Draws the page's own icons, each as a thin component over LineIcon that supplies path data on
 * its 24-unit grid. The caller's look is spread first and the paths come after it, so a look can
 * change size, stroke width, class or style but never the drawing. The main path is drawn at full
 * strength and the back path fainter, at LineIcon's default of 0.5 unless the icon sets its own
 * backOpacity.
 */
import { type IconLook, LineIcon } from './LineIcon.tsx'

export const WorkspaceIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M3 7.5A2.5 2.5 0 0 1 5.5 5h3.2a2 2 0 0 1 1.5.7L11.6 7h6.9A2.5 2.5 0 0 1 21 9.5v7a2.5 2.5 0 0 1-2.5 2.5h-13A2.5 2.5 0 0 1 3 16.5z"
    back="M3 11.5h18"
  />
)
/** Two pages, one on the other: sessions, and copying. */
export const PagesIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M10.5 8h7A2.5 2.5 0 0 1 20 10.5v8a2.5 2.5 0 0 1-2.5 2.5h-7A2.5 2.5 0 0 1 8 18.5v-8A2.5 2.5 0 0 1 10.5 8z"
    back="M16 5.2A2.5 2.5 0 0 0 13.6 3.5H6.5A2.5 2.5 0 0 0 4 6v8a2.5 2.5 0 0 0 1.7 2.4"
    backOpacity={0.6}
  />
)
/**
 * Each dot is two half arcs, because one arc that ends where it starts draws nothing. From 4.5,5.5
 * they go to 8.5 and back, a circle of radius 2 around 6.5,5.5. The back lines start at y 7.5 and
 * y 10, the lower edges of their dots, so moving a dot means moving its line.
 */
export const BranchIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M4.5 5.5a2 2 0 1 0 4 0 2 2 0 1 0-4 0M4.5 18.5a2 2 0 1 0 4 0 2 2 0 1 0-4 0M15.5 8a2 2 0 1 0 4 0 2 2 0 1 0-4 0"
    back="M6.5 7.5v9M17.5 10c0 3.5-2.5 4.5-5.5 4.8-2.5.2-4.3.4-5.3 1.7"
    backOpacity={0.7}
  />
)
export const UsageIcon = (look: IconLook) => (
  <LineIcon {...look} d="M7 16.5v-4M12 16.5v-9M17 16.5V10" back="M4 20h16" />
)
export const PlusIcon = (look: IconLook) => <LineIcon {...look} d="M12 5v14M5 12h14" />
export const OpenFolderIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M3.5 17.5V7A2 2 0 0 1 5.5 5h3.2a2 2 0 0 1 1.5.7L11.6 7h5.9a2 2 0 0 1 2 2v1.5"
    back="M3.5 17.5 6 11.8a2 2 0 0 1 1.9-1.3h12a1.5 1.5 0 0 1 1.4 2l-1.9 5.2A2 2 0 0 1 17.5 19h-12a2 2 0 0 1-2-1.5z"
    backOpacity={0.8}
  />
)
/**
 * Four boxes, 6 units wide, leave a gap of 4 between 10 and 14. The links cross it at 7 and 17,
 * the middles of the boxes.
 */
export const McpIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M4 5.5A1.5 1.5 0 0 1 5.5 4h3A1.5 1.5 0 0 1 10 5.5v3A1.5 1.5 0 0 1 8.5 10h-3A1.5 1.5 0 0 1 4 8.5zM14 5.5A1.5 1.5 0 0 1 15.5 4h3A1.5 1.5 0 0 1 20 5.5v3a1.5 1.5 0 0 1-1.5 1.5h-3A1.5 1.5 0 0 1 14 8.5zM4 15.5A1.5 1.5 0 0 1 5.5 14h3a1.5 1.5 0 0 1 1.5 1.5v3A1.5 1.5 0 0 1 8.5 20h-3A1.5 1.5 0 0 1 4 18.5zM14 15.5a1.5 1.5 0 0 1 1.5-1.5h3a1.5 1.5 0 0 1 1.5 1.5v3a1.5 1.5 0 0 1-1.5 1.5h-3a1.5 1.5 0 0 1-1.5-1.5z"
    back="M10 7h4M10 17h4M7 10v4M17 10v4"
    backOpacity={0.6}
  />
)
export const HelixIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M7 3c0 6 10 6 10 12 0 2.8-1.5 4.6-3 6M17 3c0 6-10 6-10 12 0 2.8 1.5 4.6 3 6"
    back="M8 5.5h8M8 15h8M9 18.5h6"
  />
)
export const PreviewIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M6 4h12a2.5 2.5 0 0 1 2.5 2.5v11A2.5 2.5 0 0 1 18 20H6a2.5 2.5 0 0 1-2.5-2.5v-11A2.5 2.5 0 0 1 6 4zM10.5 12v4.2l3.6-2.1z"
    back="M3.5 8.5h17"
  />
)
/**
 * The frame is the same path as in PreviewIcon; change both to keep them alike.
 */
export const TerminalIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M6 4h12a2.5 2.5 0 0 1 2.5 2.5v11A2.5 2.5 0 0 1 18 20H6a2.5 2.5 0 0 1-2.5-2.5v-11A2.5 2.5 0 0 1 6 4zM7.5 9l3 3-3 3"
    back="M13 15h3.5"
    backOpacity={0.7}
  />
)
export const BookIcon = (look: IconLook) => (
  <LineIcon
    {...look}
    d="M19 17.5V4H7.5A2.5 2.5 0 0 0 5 6.5v12M19 17.5H7A2 2 0 0 0 5 19a1.5 1.5 0 0 0 1.5 1.5H19z"
    back="M9 8h6M9 11h4"
  />
)
