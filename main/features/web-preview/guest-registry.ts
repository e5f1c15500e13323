import type { GuestContents } from "../../../shell/types.ts"

/** Tracks the guest, which is the one HTML preview that can be shown at a time, and the folder that it may read. */
export class WebBrowserGuestRegistry {
  #guest: GuestContents | undefined
  #pendingAttachment = false
  /** A real path: links are resolved. */
  #rootPath: string | undefined

  /** Reserves the place for a guest. Returns false if it is taken, since only one guest can be attached at a time. */
  beginAttachment(): boolean {
    if (this.#pendingAttachment || this.current()) return false
    this.#pendingAttachment = true
    return true
  }

  completeAttachment(guest: GuestContents): void {
    if (!this.#pendingAttachment || this.#guest) return
    this.#pendingAttachment = false
    this.#rootPath = undefined
    this.#guest = guest
    guest.once("destroyed", () => this.#forget(guest))
  }

  cancelAttachment(): void {
    this.#pendingAttachment = false
  }

  /** Returns false if the guest is no longer the current one. */
  bindDocumentRoot(guest: GuestContents, folder: string): boolean {
    if (this.current() !== guest) return false
    this.#rootPath = folder
    return true
  }

  clearDocumentRoot(guest = this.#guest): void {
    if (guest === this.#guest) this.#rootPath = undefined
  }

  documentRoot = (): string | undefined => (this.current() ? this.#rootPath : undefined)

  current(): GuestContents | undefined {
    this.dropDestroyedGuest()
    return this.#guest
  }

  dropDestroyedGuest(): void {
    if (this.#guest?.isDestroyed()) this.#forget(this.#guest)
  }

  #forget(guest: GuestContents): void {
    if (this.#guest !== guest) return
    this.#guest = undefined
    this.#rootPath = undefined
  }
}
