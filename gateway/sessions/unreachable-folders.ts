import { isDriveResponsive } from "../core/files/network-drives.ts"

/** Those on network drives that are gone. Whoever can't wait for an answer leaves them out, or hangs until they are back. */
const silent = new Set<string>()

export const isSilent = (folder: string) => silent.has(folder)

export async function findSilent(folders: string[]) {
  const look = async (folder: string) =>
    (await isDriveResponsive(folder)) ? silent.delete(folder) : silent.add(folder)
  await Promise.all(folders.map(look))
}
