import { isDriveResponsive } from "../core/files/network-drives.ts"

/**
 * Folders on network drives that didn't respond when last checked. Code that can't wait must skip them, or it hangs
 * until the drive is back.
 */
const silent = new Set<string>()

export const isSilent = (folder: string) => silent.has(folder)

export async function findSilent(folders: string[]) {
  const look = async (folder: string) =>
    (await isDriveResponsive(folder)) ? silent.delete(folder) : silent.add(folder)
  await Promise.all(folders.map(look))
}
