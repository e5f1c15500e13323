import { mkdir, rm, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"

const folder = () => join(getBrantlixStateDir(), "media", "names")

/** Notes for the gateway what the user calls a file: its copy has another name, and "chat.send" has no place for it. */
export async function noteNameOfCopy({ filePath, fileName }: ChatMediaItem): Promise<void> {
  const name = basename(filePath)
  if (name === fileName) return
  await mkdir(folder(), { recursive: true, mode: 0o700 })
  await writeFile(join(folder(), name), fileName, { mode: 0o600 })
}

/** Once the gateway has taken the message, it keeps the name with it. */
export const forgetNameOfCopy = ({ filePath }: ChatMediaItem) =>
  rm(join(folder(), basename(filePath)), { force: true })
