import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync } from "node:fs"
import { dirname, join } from "node:path"
import { text } from "node:stream/consumers"
import { findCliWrapper } from "./paths.ts"

const powerShell = "System32\\WindowsPowerShell\\v1.0\\powershell.exe"

/** Adds the command's folder to the user's `PATH`. The helper script reports whether it was there already. */
export async function ensureWindowsCliOnPath(): Promise<"updated" | "already-present"> {
  const wrapper = findCliWrapper("win32")
  if (!wrapper) throw new Error("CLI wrapper not found in app resources.")
  const folder = dirname(wrapper)
  const helper = join(folder, "update-user-path.ps1")
  if (!existsSync(helper)) throw new Error(`PATH helper not found at ${helper}`)

  const options = ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass"]
  const child = spawn(
    `${process.env.SystemRoot || "C:\\Windows"}\\${powerShell}`,
    [...options, "-File", helper, "-Action", "add", "-CliDir", folder],
    { windowsHide: true, stdio: ["ignore", "pipe", "pipe"] },
  )
  const [output, errors, [code]] = await Promise.all([
    text(child.stdout),
    text(child.stderr),
    once(child, "close"),
  ])
  if (code !== 0) throw new Error(errors.trim() || `PowerShell exited with code ${code}`)
  const outcome = output.trim()
  if (outcome === "updated" || outcome === "already-present") return outcome
  throw new Error(`Unexpected PowerShell output: ${outcome || "(empty)"}`)
}
