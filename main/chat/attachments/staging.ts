import { randomUUID } from "node:crypto"
import { constants } from "node:fs"
import { type FileHandle, open, realpath, stat, unlink } from "node:fs/promises"
import { join } from "node:path"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"
import { ensureStagingDirectory, verifyStagingDirectory } from "./staging-directory.ts"

export interface StagingHooks {
  beforeDestinationOpen?(destination: { stagingDir: string; destinationPath: string }): void | Promise<void>
}

interface StagedFile {
  path: string
  size: number
}

const createFlags = constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL | (constants.O_NOFOLLOW ?? 0)

/**
 * Returns a function that creates files in a folder of this run. Other programs, such as the agent's, may write around
 * that folder, so each file is checked to be the one that was created here.
 */
export function createStaging(hooks: StagingHooks = {}) {
  const ownFolder = `tarvo-${process.pid}-${randomUUID()}`
  let ensured: ReturnType<typeof ensureStagingDirectory> | undefined

  return async function createStagedFile(
    name: string,
    write: (file: FileHandle) => Promise<void>,
  ): Promise<StagedFile> {
    // A failure is cached, too: a folder that was once not ours isn't trusted later.
    ensured ??= ensureStagingDirectory(getBrantlixStateDir(), [
      "media",
      "outbound",
      "tarvo-staging",
      ownFolder,
    ])
    const chain = await ensured
    await verifyStagingDirectory(chain)
    const stagingDir = chain.at(-1)!.canonicalPath
    const destinationPath = join(stagingDir, name)
    await hooks.beforeDestinationOpen?.({ stagingDir, destinationPath })

    const file = await open(destinationPath, createFlags, 0o600)
    const identity = await file.stat({ bigint: true }).catch(async error => {
      await file.close().catch(() => {})
      throw error
    })
    const check = async () => {
      await verifyStagingDirectory(chain)
      const path = await realpath(destinationPath)
      const found = await stat(path, { bigint: true })
      const isOurs = found.dev === identity.dev && found.ino === identity.ino
      if (!isOurs || !isPathInside(path, stagingDir)) throw new Error("Invalid Tarvo staging destination")
      return path
    }
    try {
      await check()
      await write(file)
      const { size } = await file.stat()
      await check()
      await file.close()
      return { path: await check(), size }
    } catch (error) {
      await file.close().catch(() => {})
      await removeIfSame(destinationPath, identity)
      throw error
    }
  }
}

async function removeIfSame(path: string, identity: { dev: bigint; ino: bigint }): Promise<void> {
  try {
    const { dev, ino } = await stat(path, { bigint: true })
    if (dev === identity.dev && ino === identity.ino) await unlink(path)
  } catch {
    // The file is gone, or isn't ours.
  }
}
