import { logger } from "../../core/logger.ts"
import { findPython } from "./find-python.ts"
import { findUv } from "./find-uv.ts"
import { installPython } from "./installation.ts"

/** Installs Python if it is missing, but not if uv is missing, too: that is downloaded only at the user's request. */
export async function ensureManagedPythonInBackground(): Promise<void> {
  try {
    const uv = await findUv()
    if (!uv || (await findPython(uv.bin)) !== undefined) return
    logger.info("Python environment missing or incomplete, attempting background repair...")
    installPython(async () => uv).catch(error => logger.error("Background Python repair failed:", error))
  } catch (error) {
    logger.error("Failed to check Python environment:", error)
  }
}
