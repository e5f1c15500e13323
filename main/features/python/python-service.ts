import type { HostService } from "../../../common/host-api.ts"
import { logger } from "../../core/logger.ts"
import { textOf } from "../../core/text-of.ts"
import { findOrFetchUv } from "./fetch-uv.ts"
import { installPython, isInstalling, resetPython } from "./installation.ts"

export const uvActions: HostService<"uv"> = {
  async installAll() {
    try {
      await installPython(findOrFetchUv)
      return { success: true }
    } catch (error) {
      logger.error("Failed to setup uv/python:", error)
      return { success: false, error: textOf(error) }
    }
  },

  async resetPython() {
    const failed = (error: string) => ({ success: false, removed: false, path: "", error })
    if (isInstalling()) return failed("Python is being installed right now. Try again when that is done.")
    try {
      return { success: true, ...(await resetPython()) }
    } catch (error) {
      return failed(textOf(error))
    }
  },
}
