import type { UpdateInfo, UpdateStatus } from "../../../common/update-status.ts"
import type { App, AutoUpdater } from "../../../shell/types.ts"
import { forwardToRenderer } from "../../core/host-api/page-events.ts"
import { logger } from "../../core/logger.ts"
import { markAppQuitting } from "../../core/shutdown/quitting.ts"
import { messageOf } from "../../core/text-of.ts"
import { compareVersions } from "./compare-versions.ts"
import { feedUrl } from "./feed-url.ts"
import { assertCanInstallUpdate } from "./install-location.ts"

const secondsBeforeInstall = 5

/** Keeps the state of an update and notifies the page of it. Checks, downloads and installs only on request. */
export class AppUpdater {
  #app: App
  #updater: AutoUpdater
  #status: UpdateStatus = { status: "idle" }
  #checking: Promise<UpdateInfo | null> | undefined
  /** The version that the last check found, if it is newer than the running one. */
  #offered: UpdateInfo | undefined
  #downloaded: UpdateInfo | undefined
  #countdown: NodeJS.Timeout | undefined

  constructor(app: App, updater: AutoUpdater) {
    this.#app = app
    this.#updater = updater
    const feed = feedUrl(app.getVersion())
    logger.info(`[Updater] Version: ${app.getVersion()}, feedUrl: ${feed || "none"}`)
    updater.setFeedURL(feed)
  }

  getStatus = (): UpdateStatus => this.#status

  /** Replaces the whole status: fields that aren't passed again are removed. */
  #show(status: UpdateStatus): void {
    this.#status = status
    forwardToRenderer("update:status-changed", status)
  }

  /** Returns the available version if it is newer than the running one, or else null. */
  checkForUpdates(): Promise<UpdateInfo | null> {
    if (this.#status.status === "downloading") return Promise.resolve(null)
    this.#checking ??= this.#check().finally(() => {
      this.#checking = undefined
    })
    return this.#checking
  }

  async #check(): Promise<UpdateInfo | null> {
    // A download may have started meanwhile. Its status must stay.
    const showUnlessDownloading = (status: UpdateStatus) => {
      if (this.#status.status === "checking") this.#show(status)
    }
    this.#show({ status: "checking" })
    try {
      const info = await this.#updater.checkForUpdates()
      if (!info) {
        showUnlessDownloading({
          status: "error",
          error: "Update check skipped (dev mode – app is not packaged)",
        })
        return null
      }
      const current = this.#app.getVersion()
      if (compareVersions(info.version, current) <= 0) {
        logger.info(`[Updater] Check result is not newer (${info.version}); current=${current}`)
        this.#offered = undefined
        this.#downloaded = undefined
        showUnlessDownloading({ status: "not-available", info })
        return null
      }
      this.#offered = info
      if (this.#downloaded?.version !== info.version) this.#downloaded = undefined
      showUnlessDownloading({ status: this.#downloaded ? "downloaded" : "available", info })
      return info
    } catch (error) {
      logger.error("[Updater] Check for updates failed:", error)
      // What was downloaded earlier can still be installed.
      const info = this.#downloaded
      showUnlessDownloading(
        info ? { status: "downloaded", info } : { status: "error", error: messageOf(error) },
      )
      throw error
    }
  }

  async downloadUpdate(): Promise<void> {
    const info = this.#offered
    let hasBegun = false
    try {
      assertCanInstallUpdate(this.#app)
      if (!info) throw new Error("There is no newer version to download. Check for updates first.")
      hasBegun = true
      if (this.#status.status !== "downloading") this.#show({ status: "downloading" })
      await this.#updater.downloadUpdate(progress => this.#show({ status: "downloading", progress }))
      this.#downloaded = info
      this.#show({ status: "downloaded", info })
    } catch (error) {
      logger.error("[Updater] Download update failed:", error)
      // An interrupted download can be retried. One that was refused would be refused again.
      this.#show(hasBegun ? { status: "available", info } : { status: "error", error: messageOf(error) })
      throw error
    }
  }

  quitAndInstall(): void {
    logger.info("[Updater] quitAndInstall called")
    // Checked before anything else: once the application counts as quitting, closing its window ends it.
    if (!this.#downloaded) throw new Error("No update has been downloaded yet")
    try {
      assertCanInstallUpdate(this.#app)
    } catch (error) {
      this.#show({ status: "error", error: messageOf(error) })
      throw error
    }
    markAppQuitting()
    this.#updater.quitAndInstall()
  }

  /**
   * Installs the update after five seconds, and sends the countdown to the page. Nothing calls this yet: for updates
   * that don't wait for the user.
   */
  startAutoInstallCountdown(): void {
    clearInterval(this.#countdown)
    let seconds = secondsBeforeInstall
    const sendCountdown = () => forwardToRenderer("update:auto-install-countdown", { seconds })
    sendCountdown()
    this.#countdown = setInterval(() => {
      seconds--
      sendCountdown()
      if (seconds > 0) return
      clearInterval(this.#countdown)
      try {
        this.quitAndInstall()
      } catch (error) {
        logger.error("[Updater] Auto-install failed:", error)
      }
    }, 1000)
  }

  cancelAutoInstall(): void {
    clearInterval(this.#countdown)
    forwardToRenderer("update:auto-install-countdown", { seconds: -1, cancelled: true })
  }
}
