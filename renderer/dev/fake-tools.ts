import type { HostService } from "../../common/host-api.ts"
import { sleep } from "../core/sleep.ts"
import { urlOptions } from "./url-options.ts"

/**
 * With "?package=missing" in the page's URL, the gateway's entry script is missing. With "?python=failing", the
 * installation of Python fails, and with "?python=slow", it takes ten minutes.
 */

const packageDir = "/opt/tessro/node_modules/brantlix"

export const fakeBrantlix: HostService<"brantlix"> = {
  status: () => ({
    packageExists: true,
    isBuilt: true,
    entryExists: urlOptions.get("package") !== "missing",
    entryPath: `${packageDir}/brantlix.mjs`,
    dir: packageDir,
    version: "0.1.0",
  }),
  getSkillsDir: () => "/home/you/.brantlix/skills",
  getCliCommand: () => ({ success: true, command: "'/home/you/.local/bin/brantlix'" }),
}

const installError = `Error: uv is missing, and could not be fetched with pip (Debian, Ubuntu: python3-pip). Chats work without it. Skills that need Python will work once uv is installed.
uv not found in system PATH and bundled binary missing. Checked: /opt/tessro/resources/bin/linux-x64/uv`

let hasPython = true

export const fakeUv: HostService<"uv"> = {
  async installAll() {
    const option = urlOptions.get("python")
    await sleep(option === "slow" ? 600_000 : 1500)
    if (option === "failing") return { success: false, error: installError }
    hasPython = true
    return { success: true }
  },
  async resetPython() {
    await sleep(800)
    const removed = hasPython
    hasPython = false
    return { success: true, removed, path: "/home/you/.local/share/uv/python" }
  },
}

/** "Run Doctor" finds no problems. "Run Doctor Fix" fails, with almost as much output as the host accepts (10 MB). */
export const fakeApp: HostService<"app"> = {
  async brantlixDoctor({ mode }) {
    await sleep(600)
    const isFix = mode === "fix"
    return {
      mode,
      success: !isFix,
      exitCode: isFix ? 1 : 0,
      stdout: isFix
        ? `first line\n${"The log is full of words.\n".repeat(400_000)}last line\n`
        : "No problems found\n",
      stderr: "",
      command: `brantlix doctor ${isFix ? "--fix --yes " : ""}--non-interactive`,
      cwd: packageDir,
      durationMs: 412.3,
    }
  },
}
