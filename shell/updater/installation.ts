import { spawn } from "node:child_process"
import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { rm } from "node:fs/promises"
import { join } from "node:path"

/**
 * The folder with the start script, the name of the current version in `current`, and a folder for each version. The
 * start script tries the version in `next` once.
 */
export class Installation {
  readonly folder: string
  readonly versionsFolder: string

  constructor(folder: string) {
    this.folder = folder
    this.versionsFolder = join(folder, "versions")
  }

  /** Makes the start script open `version` from now on. Removes all others except the previous one. */
  async confirm(version: string): Promise<void> {
    const before = this.#current()
    if (before === version) return
    const draft = join(this.folder, "current.new")
    writeFileSync(draft, `${version}\n`, { flush: true })
    // An atomic write: half a file would leave nothing to start.
    renameSync(draft, join(this.folder, "current"))
    const old = readdirSync(this.versionsFolder).filter(name => name !== version && name !== before)
    for (const name of old) await this.remove(name)
  }

  #current(): string | undefined {
    try {
      return readFileSync(join(this.folder, "current"), "utf8").trim()
    } catch {
      return undefined
    }
  }

  /**
   * Returns the path of the checksum of a version's archive. The file exists only if the version is complete and hasn't
   * been started yet.
   */
  checksumOf(version: string): string {
    return join(this.versionsFolder, version, "archive.sha512")
  }

  remove(version: string): Promise<void> {
    return rm(join(this.versionsFolder, version), { recursive: true, force: true })
  }

  /** Starts `version` in another process, which waits for the end of this one. */
  startNext(version: string): void {
    try {
      // Without its checksum, the version is downloaded again if it fails to start.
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

  /**
   * Returns the working directory for the new process. It stays the same, since paths in the environment can depend on
   * it, unless it is in a version's folder, which gets deleted.
   */
  #workingFolder(): string {
    try {
      const folder = process.cwd()
      if (!folder.startsWith(this.versionsFolder)) return folder
    } catch {
      // The folder is gone already.
    }
    return this.folder
  }
}
