import { spawnSync } from "node:child_process"
import { cpSync, existsSync, globSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { inProject, projectFolder } from "../project.ts"
import { shippedPackages } from "./shipped-packages.ts"

/** Writes the content of the archive into `folder`: the script that starts Tessro, and one version beside it. */
export function gatherRelease(version: string, parts: string[], folder: string): void {
  const top = join(folder, "tessro")
  const versionFolder = join(top, "versions", version)
  for (const part of parts) if (existsSync(inProject(part))) copy(part, join(versionFolder, part))
  for (const path of shippedPackages()) copyPackage(path, join(versionFolder, path))

  copy("node_modules/node/bin/node", join(versionFolder, "bin/node"))
  dropSymbols(join(versionFolder, "bin/node"))
  const [nodeLicense] = globSync("node_modules/node/node_modules/*/LICENSE", { cwd: projectFolder })
  if (nodeLicense) copy(nodeLicense, join(versionFolder, "bin/LICENSE"))
  copy("scripts/release/start", join(versionFolder, "start"))
  copy("scripts/release/brantlix", join(versionFolder, "cli/brantlix"))
  // Node runs no TypeScript below "node_modules", so the gateway is a link there, too.
  symlinkSync("../gateway", join(versionFolder, "node_modules/brantlix"))
  symlinkSync("gateway", join(versionFolder, "brantlix"))
  writeFileSync(join(versionFolder, "release.json"), `${JSON.stringify({ version })}\n`)

  copy("scripts/release/tessro", join(top, "tessro"))
  copy("scripts/release/Tessro.desktop", join(top, "Tessro.desktop"))
  writeFileSync(join(top, "current"), `${version}\n`)
}

function copy(from: string, to: string): void {
  cpSync(inProject(from), to, { recursive: true, filter: isShipped, verbatimSymlinks: true })
}

/** What Tessro installs later in this clone. */
const installedLater = ["gateway/node_modules", "resources/bin"].map(path => inProject(path))

const isShipped = (path: string) => !/\.test\.tsx?$|\/testing$/.test(path) && !installedLater.includes(path)

/**
 * Copies a package without those in its own node_modules: each of them has its own entry in the lock file, or isn't
 * shipped.
 */
function copyPackage(path: string, to: string): void {
  const inner = inProject(path, "node_modules")
  // Some packages, such as that of libvips, state their license only in their description.
  const kept = readdirSync(inProject(path)).some(name => license.test(name)) ? license : /readme/i
  const filter = (file: string) => file !== inner && (!onlyForDevelopers.test(file) || kept.test(file))
  mkdirSync(dirname(to), { recursive: true })
  cpSync(inProject(path), to, { recursive: true, filter, verbatimSymlinks: true })
}

/** Half of what the packages contain: source maps, documentation, and TypeScript, which Node doesn't run there. */
const onlyForDevelopers = /\.(map|md|[cm]?ts)$/
const license = /licen[cs]e|notice/i

/** Removes the program's symbols, a fifth of its size: only its developers need them. */
function dropSymbols(program: string): void {
  // If the tool is missing, the program stays as it is.
  spawnSync("strip", [program])
}
