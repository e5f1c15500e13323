import { existsSync, readFileSync } from "node:fs"
import { inProject } from "../project.ts"

interface LockedPackage {
  dev?: boolean
  link?: boolean
}

/** Left out, since the program (154 MB) is already in the release's own folder `bin`. */
const node = /^node_modules\/node(-bin-setup)?(\/|$)/

/**
 * Returns the folders of all packages that the application needs. The lock file also lists those for other systems,
 * which aren't installed.
 */
export function shippedPackages(): string[] {
  const { packages } = JSON.parse(readFileSync(inProject("package-lock.json"), "utf8")) as {
    packages: Record<string, LockedPackage>
  }
  return Object.entries(packages)
    .filter(([path, { dev, link }]) => path.includes("node_modules/") && !dev && !link && !node.test(path))
    .map(([path]) => path)
    .filter(path => existsSync(inProject(path)))
}
