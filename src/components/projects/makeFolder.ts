import { foldersAbove, fromHome } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ask, bridgeCall } from '../../store/bridge.ts'

/** Makes the folder, and those on the way to it. Gives its whole path. */
export async function makeFolder(typed: string): Promise<string> {
  const folder = fromHome(typed, (await bridgeCall('homeDir')) ?? '~')
  try {
    // Folders are made inside the workspace alone, so it is lent to the nearest one that is there.
    for (const above of foldersAbove(folder)) if ((await ask('workspaceSet', above)).ok) break
    await ask('createDir', folder)
    return folder
  } finally {
    await bridgeCall('workspaceSet', useAppStore.getState().workspace)
  }
}
