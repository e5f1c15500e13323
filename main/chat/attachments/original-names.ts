import { mkdir, rm, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"

const folder = () => join(getBrantlixStateDir(), "media", "names")

/**
 * Stores a file's original name for the gateway: the staged copy has another one, and "chat.send" has no field for it.
 */
export async function storeOriginalName({ filePath, fileName }: ChatMediaItem): Promise<void> {
  const name = basename(filePath)
  if (name === fileName) return
  await mkdir(folder(), { recursive: true, mode: 0o700 })
  await writeFile(join(folder(), name), fileName, { mode: 0o600 })
}

/** To be called when the gateway has accepted the message, since the gateway then stores the name with it. */
export const removeOriginalName = ({ filePath }: ChatMediaItem) =>
  rm(join(folder(), basename(filePath)), { force: true })
