import type { Feature } from "../../core/startup/parts.ts"
import { getBrantlixPackageStatus } from "../../gateway/config/package-status.ts"
import { ensureDir, getBrantlixSkillsDir } from "../../gateway/config/paths.ts"

/** Where the gateway's program and its folders are found from outside. */
export const commandLine: Feature = {
  name: "command line",
  host: () => ({
    brantlix: {
      status: getBrantlixPackageStatus,
      getSkillsDir() {
        ensureDir(getBrantlixSkillsDir())
        return getBrantlixSkillsDir()
      },
    },
  }),
}
