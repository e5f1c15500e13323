/**
 * Writes a release and its record into `release/<channel>`. Any web server can offer `release` as the URL for updates.
 * The first argument is the version, by default that of package.json, the second another folder than `release`.
 */

import { mkdirSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { channelOfVersion, isReleaseVersion } from "../common/release-feed.ts"
import { buildPage } from "./build-page.ts"
import { CommandError, runCommand } from "./command-error.ts"
import { inProject } from "./project.ts"
import { gatherRelease } from "./release/gather.ts"
import { publishRelease } from "./release/publish.ts"

/** What the application needs to run. A new top-level folder of the project has to be added here. */
const parts = [
  "common",
  "shell",
  "main",
  "model-proxy",
  "gateway",
  "resources",
  "build/page",
  "build/preload.js",
  "package.json",
  "tessro-extensions.json",
]

await runCommand(async () => {
  const {
    2: version = JSON.parse(readFileSync(inProject("package.json"), "utf8")).version,
    3: folder = inProject("release"),
  } = process.argv
  if (!isReleaseVersion(version)) {
    throw new CommandError(
      `"${version}" is no version. It has three numbers and an ending if you like: 1.4.0 or 1.4.0-beta.2.`,
    )
  }
  await buildPage()
  const draft = join(folder, "draft")
  const feed = join(folder, channelOfVersion(version))
  rmSync(draft, { recursive: true, force: true })
  mkdirSync(feed, { recursive: true })
  try {
    gatherRelease(version, parts, draft)
    const archive = publishRelease(version, draft, feed)
    console.log(`Tessro ${version} is in ${archive}`)
  } finally {
    rmSync(draft, { recursive: true, force: true })
  }
})
