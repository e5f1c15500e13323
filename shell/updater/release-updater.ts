/*
 * Takes an update from the check through the download to the restart, and later makes the running
 * version the current one. Each step leaves in a field what the next one needs: the check stores
 * the offer, the download stores the version it installed, and quitting starts that version.
 * Called too early, a step throws.
 */
import type { UpdateProgress } from "../../common/update-status.ts"
import type { App, AutoUpdater } from "../types.ts"
import { Installation } from "./installation.ts"
import type { Offer } from "./read-feed.ts"

/** Updates the application from a folder of releases on a web server, as written by `npm run release`. */
export class ReleaseUpdater implements AutoUpdater {
  #app: App
  #installation: Installation
  #feed = ""
  #offer: Offer | undefined
  #downloading: Promise<void> | undefined
  #downloaded: string | undefined
  #willInstall = false
  #stopped = new AbortController()

  constructor(app: App, folder: string) {
    this.#app = app
    this.#installation = new Installation(folder)
  }

  setFeedURL(url: string): void {
    this.#feed = url
  }

  async checkForUpdates() {
    if (!this.#app.isPackaged) return null
    if (!this.#feed) throw new Error("This version has no address for updates")
    const { readFeed } = await import("./read-feed.ts")
    // If reading the feed fails, an earlier offer stays in place.
    this.#offer = await readFeed(this.#feed)
    const { version, releaseDate, releaseNotes } = this.#offer.record
    return { version, releaseDate, releaseNotes }
  }

  downloadUpdate(report: (progress: UpdateProgress) => void): Promise<void> {
    // A call during a download joins it, and its own `report` is never used. The field is cleared
    // after a failure too, so that the next call tries again.
    this.#downloading ??= this.#download(report).finally(() => {
      this.#downloading = undefined
    })
    return this.#downloading
  }

  async #download(report: (progress: UpdateProgress) => void): Promise<void> {
    // Kept in a variable, since another check can replace the field during the download.
    const offer = this.#offer
    if (!offer) throw new Error("There is nothing to download")
    const { installVersion } = await import("./install-version.ts")
    await installVersion(offer, {
      installation: this.#installation,
      running: this.#app.getVersion(),
      signal: this.#stopped.signal,
      report,
    })
    this.#downloaded = offer.record.version
  }

  quitAndInstall(): void {
    if (!this.#downloaded) throw new Error("No update has been downloaded")
    // A window can prevent this quit. The new version then starts after the next one, whatever its reason.
    if (!this.#willInstall) this.#app.once("will-quit", () => this.#installation.startNext(this.#downloaded!))
    // Stays set if the quit is prevented, so that another call doesn't add a second listener and
    // start the version twice.
    this.#willInstall = true
    this.#app.quit()
  }

  async confirmVersion(): Promise<void> {
    if (this.#app.isPackaged) await this.#installation.confirm(this.#app.getVersion())
  }

  takeFailedVersion(): string | undefined {
    const version = process.env.TESSRO_FAILED_UPDATE
    // The next update's process inherits the environment.
    delete process.env.TESSRO_FAILED_UPDATE
    return version
  }

  async stop(): Promise<void> {
    // The signal stays aborted for good, so this is meant for the end of the application.
    this.#stopped.abort()
    // Waits until the download has removed its draft folder. Its error goes to the caller of
    // `downloadUpdate`.
    await this.#downloading?.catch(() => {})
  }
}
