import { spawnSync } from "node:child_process"
import { readFileSync } from "node:fs"
import { findBrowser } from "../shell/browser/find-browser.ts"
import { CommandError } from "./command-error.ts"

const packages = ["chromium", "fonts-noto-cjk"]

/** Makes sure that there is a browser for the window; on Debian, as root, by installing one. */
export function installBrowser(env = process.env): void {
  if (findBrowser(env)) return
  if (env.TESSRO_BROWSER) {
    throw new CommandError(
      `TESSRO_BROWSER names "${env.TESSRO_BROWSER}", and no program is there. Set it to the path of Chromium or Chrome, or unset it to let Tessro look for one.`,
    )
  }
  if (!isDebian() || process.getuid?.() !== 0) {
    throw new CommandError(
      'Tessro needs Chromium or Chrome and found neither. Install one ("sudo apt install chromium"), or set TESSRO_BROWSER to its path.',
    )
  }
  console.log(`Installing the browser for Tessro's window (apt-get install ${packages.join(" ")}) …`)
  apt("update")
  apt("install", "-y", "--no-install-recommends", ...packages)
  if (!findBrowser(env)) {
    throw new CommandError(
      "apt-get installed Chromium, but it is not on the search path. Set TESSRO_BROWSER to its path.",
    )
  }
}

function apt(...args: string[]): void {
  const result = spawnSync("apt-get", args, {
    encoding: "utf8",
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    stdio: ["ignore", "ignore", "pipe"],
  })
  if (result.status === 0) return
  const reason =
    result.error?.message ??
    result.stderr.split("\n").find(line => line.startsWith("E:")) ??
    "no reason given"
  throw new CommandError(
    `Chromium could not be installed: "apt-get ${args[0]}" failed (${reason.replace(/^E: /, "")}). Check the network connection and run the command again, or install Chromium by hand.`,
  )
}

/** Ubuntu, for one, has a package of the same name that only leads to another package system. */
function isDebian(): boolean {
  try {
    return /^ID="?debian"?$/m.test(readFileSync("/etc/os-release", "utf8"))
  } catch {
    return false
  }
}
