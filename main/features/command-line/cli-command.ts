import { existsSync } from "node:fs"
import { dirname, join } from "node:path"
import type { HostService } from "../../../common/host-api.ts"
import { textOf } from "../../core/text-of.ts"
import { getBrantlixPackageStatus } from "../../gateway/config/package-status.ts"
import { getBrantlixEntryScript, getBrantlixPackageDir } from "../../gateway/config/paths.ts"
import { resolveCliRuntime } from "../../gateway/process/cli-fork-options.ts"
import { leadsToTessro } from "./cli-link.ts"
import { findCliWrapper, getUserCliLink } from "./paths.ts"
import { quotePosixPath, quotePowerShell } from "./quote.ts"

const systemLink = "/usr/local/bin/brantlix"

/** What the user types in a terminal to run the gateway's commands. */
async function getBrantlixCliCommand(platform = process.platform): Promise<string> {
  const isWindows = platform === "win32"
  const quote = isWindows ? quotePowerShell : quotePosixPath
  // PowerShell takes a quoted path for a text unless it is told to run it.
  const run = (...paths: string[]) => `${isWindows ? "& " : ""}${paths.map(quote).join(" ")}`

  // A "brantlix" of the user's own may stand there.
  if (!isWindows && (await leadsToTessro(getUserCliLink())) && existsSync(getUserCliLink()))
    return run(getUserCliLink())
  if (platform === "linux" && existsSync(systemLink)) return systemLink
  const shipped = findCliWrapper(platform) ?? findPackageLink(isWindows)
  return shipped ? run(shipped) : run(resolveCliRuntime(), getBrantlixEntryScript())
}

/** The one that npm has made in a clone. */
function findPackageLink(isWindows: boolean): string | null {
  const path = join(dirname(getBrantlixPackageDir()), ".bin", isWindows ? "brantlix.cmd" : "brantlix")
  return existsSync(path) ? path : null
}

export const describeCliCommand: HostService<"brantlix">["getCliCommand"] = async () => {
  const { packageExists, entryExists, dir, entryPath } = getBrantlixPackageStatus()
  if (!packageExists) return { success: false, error: `Brantlix package not found at: ${dir}` }
  if (!entryExists) return { success: false, error: `Brantlix entry script not found at: ${entryPath}` }
  try {
    return { success: true, command: await getBrantlixCliCommand() }
  } catch (error) {
    return { success: false, error: textOf(error) }
  }
}
