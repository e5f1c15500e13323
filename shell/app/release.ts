import { readFileSync } from "node:fs"
import { join } from "node:path"
import { projectFolder } from "./folders.ts"

interface Release {
  version: string
}

/** What this copy was released as. A clone has no such file. */
export const release = readRelease()

function readRelease(): Release | undefined {
  try {
    return JSON.parse(readFileSync(join(projectFolder, "release.json"), "utf8"))
  } catch {
    return undefined
  }
}

/** Holds the starter and one folder for each version. */
export const installationFolder = join(projectFolder, "../..")
