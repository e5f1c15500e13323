import type { KeyInput } from "../types.ts"

/** A packed value on its way. Its large byte arrays stay with the sender, who finds them by `large.id`. */
export interface SentValue {
  tree: unknown
  large?: { id: number; sizes: number[] }
}

/** From the page's bridge to the main process. */
export type BridgeMessage =
  | { kind: "ready" }
  | { kind: "invoke"; id: number; channel: string; args: SentValue }
  /** Requests the paths of files that were dropped or picked. The main process gets them with `takeFiles`. */
  | { kind: "files"; id: number }
  | GuestMessage
  | OutsideUrlMessage

/** An element `tessro-guest` was inserted into the document, or removed from it. */
export type GuestMessage =
  { kind: "guest"; id: number; attributes: Record<string, string> } | { kind: "guest-gone"; id: number }

/** From any frame: a URL that would open in a new window or replace the page. */
interface OutsideUrlMessage {
  kind: "address"
  url: string
}

/** From the main process to the page's bridge. */
export type PageMessage =
  | { kind: "response"; id: number; value: SentValue }
  | { kind: "failure"; id: number; message: string }
  | { kind: "event"; channel: string; args: SentValue; untilHeard?: boolean }
  | { kind: "paths"; id: number; paths: string[] }

/** What the main process can call in the page's bridge. The page's own scripts have no access to it. */
export interface BridgePort {
  receive(messages: string): void
  /** Like `receive`, for messages that the page fetches as a large value. Resolves when they were received. */
  receiveLarge(id: number, size: number): Promise<void>
  /** Returns a sent value's large byte arrays as blobs, which the main process reads from the browser. */
  takeLarge(id: number): Blob[]
  takeFiles(id: number): File[]
  /** Returns the frame of an untrusted page, or undefined if its element has left the document. */
  takeGuest(id: number): object | undefined
}

/** The page fetches large byte arrays from here, by id, index and first byte. */
export const largeValuePath = "/~tessro/bytes/"
/** Bytes in one piece of a large value. Other messages wait for the end of a few pieces at most. */
export const pieceBytes = 1024 * 1024
/** The path that the page requests to find out whether the main process consumes a shortcut. */
export const keyPath = "/~tessro/key"

/** The user has requested a context menu for the text at this position in the page. */
export interface ContextMenuCall {
  x: number
  y: number
  isEditable: boolean
  hasSelection: boolean
}

/** From the shell's isolated world in a frame to the main process. */
export type ShellMessage =
  | OutsideUrlMessage
  /** A key that the page hasn't handled. */
  | { kind: "key"; input: KeyInput }
  /** The Escape key in an untrusted page, whether that has handled it or not. */
  | { kind: "escape" }
  | { kind: "context-menu"; call: ContextMenuCall }
  | { kind: "state"; focused: boolean; visible: boolean }
  | { kind: "background"; color: string }
  | { kind: "overlay"; id: number; message: unknown }

/** From the main process to the shell's isolated world in the page. */
export type OverlayMessage =
  | { kind: "open"; id: number; name: string; content: unknown }
  | { kind: "message"; id: number; message: unknown }
  | { kind: "close"; id: number }

/** The arguments of the shell's script in a frame, which the main process fills in. */
export interface ScriptStart {
  /** The page's own scripts run in "page". "shell" is an isolated world in the same frame. */
  world: "page" | "shell"
  /** Sends a message to the main process. */
  post(message: string): void
  /** The name of the global variable in which the main process finds the `BridgePort`, once. */
  portName: string
  /** Whether the frame shows an untrusted page. */
  isGuest: boolean
  platform: string
  env: Record<string, string | undefined>
}
