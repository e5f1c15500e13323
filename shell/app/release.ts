import { readFileSync } from "node:fs"
import { join } from "node:path"
import { projectFolder } from "./folders.ts"

interface Release {
  version: string
}

/** The release that this copy belongs to. Undefined in a clone of the repository. */
export const currentRelease = readRelease()

function readRelease(): Release | undefined {
  try {
    return JSON.parse(readFileSync(join(projectFolder, "release.json"), "utf8"))
  } catch {
    return undefined
  }
}

/** In a release, the folder with the start script and one folder for each version. */
export const installationFolder = join(projectFolder, "../..")
