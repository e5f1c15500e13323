import { spawn } from "node:child_process"
import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { rm } from "node:fs/promises"
import { join } from "node:path"

/**
 * A folder with the starter, the name of the current version in `current`, and each version's own folder. The starter
 * gives the version in `next` one try.
 */
export class Installation {
  readonly folder: string
  readonly versions: string

  constructor(folder: string) {
    this.folder = folder
    this.versions = join(folder, "versions")
  }

  /** From now on the starter opens `version`. All others go, but for the one before it. */
  async confirm(version: string): Promise<void> {
    const before = this.#current()
    if (before === version) return
    const draft = join(this.folder, "current.new")
    writeFileSync(draft, `${version}\n`, { flush: true })
    // Half a file would leave nothing to start.
    renameSync(draft, join(this.folder, "current"))
    const old = readdirSync(this.versions).filter(name => name !== version && name !== before)
    for (const name of old) await this.remove(name)
  }

  #current(): string | undefined {
    try {
      return readFileSync(join(this.folder, "current"), "utf8").trim()
    } catch {
      return undefined
    }
  }

  /** Lies in a version that is complete and has not been tried yet: the checksum of its archive. */
  checksumOf(version: string): string {
    return join(this.versions, version, "archive.sha512")
  }

  remove(version: string): Promise<void> {
    return rm(join(this.versions, version), { recursive: true, force: true })
  }

  /** Starts `version` in a process of its own, which waits for the end of this one. */
  startNext(version: string): void {
    try {
      // Should it fail, the next download fetches it anew.
      rmSync(this.checksumOf(version), { force: true })
      writeFileSync(join(this.folder, "next"), version)
    } catch (error) {
      console.error(`Tessro ${version} can't be started; the version before it comes back:`, error)
      process.env.TESSRO_FAILED_UPDATE = version
    }
    const options = { cwd: this.#workingFolder(), detached: true, stdio: "ignore" } as const
    const starter = spawn(join(this.folder, "tessro"), options)
    starter.on("error", error => console.error("Tessro can't be started again:", error))
    starter.unref()
  }

  /** The same one, since paths in the environment can depend on it. But a version's folder gets deleted. */
  #workingFolder(): string {
    try {
      const folder = process.cwd()
      if (!folder.startsWith(this.versions)) return folder
    } catch {
      // It is gone already.
    }
    return this.folder
  }
}
