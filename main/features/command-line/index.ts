import { app } from "#shell"
import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import { logger } from "../../core/logger.ts"
import { firstPaint } from "../../core/window/main-window.ts"
import type { Feature } from "../../feature.ts"
import { getBrantlixPackageStatus } from "../../gateway/config/package-status.ts"
import { ensureDir, getBrantlixSkillsDir } from "../../gateway/config/paths.ts"

/** The gateway's own commands: in the user's terminal, and for the page. */
export const commandLine: Feature = {
  name: "command line",
  host: () => ({
    brantlix: {
      status: getBrantlixPackageStatus,
      getSkillsDir() {
        ensureDir(getBrantlixSkillsDir())
        return getBrantlixSkillsDir()
      },
      ...lazyActions(["getCliCommand"], async () => {
        const { describeCliCommand } = await import("./cli-command.ts")
        return { getCliCommand: describeCliCommand }
      }),
    },
    app: lazyActions(["brantlixDoctor"], async () => {
      const { runBrantlixDoctor } = await import("../../gateway/doctor/run-doctor.ts")
      return {
        brantlixDoctor: payload => runBrantlixDoctor(payload?.mode === "fix" ? "fix" : "diagnose"),
      }
    }),
  }),
  start({ switches }) {
    // If the application runs from a clone, it leaves the user's terminal alone.
    if (switches.testMode || !app.isPackaged) return
    firstPaint
      .then(() => import("./install.ts"))
      .then(({ installCommandLine }) => installCommandLine())
      .catch(error => logger.warn("CLI auto-install failed:", error))
  },
}
