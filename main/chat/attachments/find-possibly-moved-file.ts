import { realpath } from "node:fs/promises"
import { join } from "node:path"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { realPathOfLookalike } from "../../core/files/lookalike-path.ts"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"

type MediaRoots = () => Promise<string[]>

/**
 * Returns a file's real path. If a sent file is missing, looks in the current media folders: they have moved if the
 * user was renamed or the home folder restored from a backup.
 */
export async function findPossiblyMovedFile(path: string, mediaRoots: MediaRoots): Promise<string> {
  await requireResponsiveDrive(path)
  try {
    return await realPathOfLookalike(path)
  } catch (error) {
    const [, sent] = /^.+[/\\]media[/\\](.+)$/.exec(path) ?? []
    for (const root of sent ? await mediaRoots() : []) {
      const moved = await realpath(join(root, sent!)).catch(() => undefined)
      if (moved && isPathInside(moved, root)) return moved
    }
    throw error
  }
}

/** Whether a file is in one of the media folders, where the gateway keeps what was sent. */
export const isInMediaRoots = async (realPath: string, mediaRoots: MediaRoots): Promise<boolean> =>
  (await mediaRoots()).some(root => isPathInside(realPath, root))
