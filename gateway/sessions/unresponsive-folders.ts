import { isDriveResponsive } from "../core/files/network-drives.ts"

/**
 * Folders on network drives that didn't respond when last checked. Code that can't wait must skip them, or it hangs
 * until the drive is back.
 */
const unresponsive = new Set<string>()

export const isUnresponsive = (folder: string) => unresponsive.has(folder)

/** Checks for `isUnresponsive` whether these folders respond. */
export async function checkResponsiveness(folders: string[]) {
  const look = async (folder: string) =>
    (await isDriveResponsive(folder)) ? unresponsive.delete(folder) : unresponsive.add(folder)
  await Promise.all(folders.map(look))
}
