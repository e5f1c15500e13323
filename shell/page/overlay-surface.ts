/**
 * Something that the shell draws above the page, such as a menu or a dialog. It has a document of its own, so that
 * neither its keys and clicks nor its styles mix with those of the page.
 */
export interface Overlay {
  readonly document: Document
  /** Sends a message to the main process. */
  send(message: unknown): void
  /** Removes the overlay, restores the focus, and sends the result to the main process. */
  close(message: unknown): void
}

/** Draws an overlay. Returns the function for later messages from the main process, if the overlay takes any. */
export type DrawOverlay = (overlay: Overlay, content: never) => undefined | ((message: never) => void)
