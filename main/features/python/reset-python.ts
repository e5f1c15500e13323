import type { PythonReset } from "../../../common/host/uv.ts"
import { logger } from "../../core/logger.ts"
import { clearPythonDir } from "./clear-folder.ts"
import { forgetPythonDir } from "./fallback-record.ts"
import { findUv } from "./find-uv.ts"
import { findPythonDir, getFallbackPythonDir } from "./python-folder.ts"

/** Removes all Python versions that Tessro may have installed, and the record of the fallback folder. */
export async function resetManagedPython(): Promise<PythonReset> {
  const path = await findPythonDir((await findUv())?.bin)
  const fallbackPath = getFallbackPythonDir()
  const own = await clearPythonDir(path)
  const fallback = path === fallbackPath ? { removed: false } : await clearPythonDir(fallbackPath)
  const overrideCleared = await forgetPythonDir()
  if (process.env.UV_PYTHON_INSTALL_DIR !== undefined) {
    delete process.env.UV_PYTHON_INSTALL_DIR
    logger.info("Unset UV_PYTHON_INSTALL_DIR for the current run")
  }
  return {
    ...own,
    path,
    fallbackRemoved: fallback.removed,
    fallbackPath,
    ...("error" in fallback && { fallbackError: fallback.error }),
    overrideCleared,
  }
}
