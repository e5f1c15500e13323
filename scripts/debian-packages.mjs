// Plain JavaScript: the first command on a new machine needs it before Tessro's own Node can run.
import { spawnSync } from "node:child_process"
import { readFileSync } from "node:fs"

/**
 * Whether Tessro can install system packages: only as root, and only on Debian. On Ubuntu, for example, the package
 * "chromium" only leads to another package system.
 */
export function canInstallDebianPackages() {
  try {
    return process.getuid?.() === 0 && /^ID="?debian"?$/m.test(readFileSync("/etc/os-release", "utf8"))
  } catch {
    return false
  }
}

/**
 * Installs the packages. Returns undefined, or what went wrong.
 * @param {string[]} packages
 * @returns {string | undefined}
 */
export function installDebianPackages(packages) {
  console.log(`Installing what Tessro needs of Debian (apt-get install ${packages.join(" ")}) …`)
  for (const args of [["update"], ["install", "-y", "--no-install-recommends", ...packages]]) {
    const result = spawnSync("apt-get", args, {
      encoding: "utf8",
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
      stdio: ["ignore", "ignore", "pipe"],
    })
    if (result.status === 0) continue
    const reason =
      result.error?.message ??
      result.stderr.split("\n").find(line => line.startsWith("E:")) ??
      "no reason given"
    return `"apt-get ${args[0]}" failed (${reason.replace(/^E: /, "")}). Check the network connection and run the command again, or install ${packages.join(" and ")} by hand.`
  }
}
