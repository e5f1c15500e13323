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

/** Tessro doesn't create this link: an administrator may have done so. */
const systemLink = "/usr/local/bin/brantlix"

/** Returns what the user types in a terminal to use the gateway's command line. */
async function getBrantlixCliCommand(platform = process.platform): Promise<string> {
  const isWindows = platform === "win32"
  const quote = isWindows ? quotePowerShell : quotePosixPath
  // PowerShell treats a quoted path as a text, unless "&" runs it.
  const commandFor = (...paths: string[]) => `${isWindows ? "& " : ""}${paths.map(quote).join(" ")}`

  // The user may have a `brantlix` of their own there.
  if (!isWindows && (await leadsToTessro(getUserCliLink())) && existsSync(getUserCliLink()))
    return commandFor(getUserCliLink())
  if (platform === "linux" && existsSync(systemLink)) return systemLink
  const shipped = findCliWrapper(platform) ?? findPackageLink(isWindows)
  return shipped ? commandFor(shipped) : commandFor(resolveCliRuntime(), getBrantlixEntryScript())
}

/** Returns the link to the command that npm creates in a clone of the repository. */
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
