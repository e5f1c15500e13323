/**
 * Something of the shell's own above the page, such as a menu or a dialog. It is drawn into a document of its
 * own, so that neither its keys and clicks nor its styles meet the page's.
 */
export interface Overlay {
  readonly document: Document
  /** Tells the main process something. */
  send(message: unknown): void
  /** Takes it off the page, gives the focus back, and tells the main process how it ended. */
  close(message: unknown): void
}

/** Draws an overlay; what it returns gets the messages that the main process sends later. */
export type DrawOverlay = (overlay: Overlay, content: never) => undefined | ((message: never) => void)
