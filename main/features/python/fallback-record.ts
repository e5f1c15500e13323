import { readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { writeFileAtomic } from "../../core/files/write-file-atomic.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"

/** Returns the path of the record. It exists while Python is in the fallback folder, and names that folder. */
const recordPath = () => join(getBrantlixHome(), "tessro", "uv-python-install-dir.txt")

/** Makes uv find Python in the fallback folder after a restart. Otherwise uv would download it again. */
export async function applyRecordedPythonDir(): Promise<void> {
  if (process.env.UV_PYTHON_INSTALL_DIR?.trim()) return
  const recorded = await readFile(recordPath(), "utf8").catch(() => "")
  if (recorded.trim()) process.env.UV_PYTHON_INSTALL_DIR = recorded.trim()
}

export async function recordPythonDir(folder: string): Promise<void> {
  const file = recordPath()
  try {
    await writeFileAtomic(file, `${folder}\n`)
    logger.info(`Persisted UV_PYTHON_INSTALL_DIR override to ${file} -> ${folder}`)
  } catch (error) {
    logger.warn(`Failed to persist UV_PYTHON_INSTALL_DIR override at ${file}: ${messageOf(error)}`)
  }
}

/** Returns whether there was a record to remove. */
export async function forgetPythonDir(): Promise<boolean> {
  const file = recordPath()
  try {
    await rm(file)
    logger.info(`Cleared persisted UV_PYTHON_INSTALL_DIR override at ${file}`)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT")
      logger.warn(`Failed to clear persisted UV_PYTHON_INSTALL_DIR override at ${file}: ${messageOf(error)}`)
    return false
  }
}
