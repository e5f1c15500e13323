import type { InputEvent } from "../types.ts"

/** A packed value on its way: its large byte arrays wait on the side it comes from, under the number. */
export interface SentValue {
  tree: unknown
  large?: { id: number; sizes: number[] }
}

/** From the page's bridge to the main process. */
export type BridgeMessage =
  | { kind: "ready" }
  | { kind: "invoke"; id: number; channel: string; args: SentValue }
  /** Files that were dropped or picked wait for their paths. */
  | { kind: "files"; id: number; count: number }
  | GuestMessage
  | AddressMessage

/** An element for an untrusted page has come into the document, or has left it. */
export type GuestMessage =
  { kind: "guest"; id: number; attributes: Record<string, string> } | { kind: "guest-gone"; id: number }

/** From any frame: an address that asks for a window of its own, or for the place of the page. */
interface AddressMessage {
  kind: "address"
  url: string
}

/** From the main process to the page's bridge. */
export type PageMessage =
  | { kind: "answer"; id: number; value: SentValue }
  | { kind: "failure"; id: number; message: string }
  | { kind: "event"; channel: string; args: SentValue; untilHeard?: boolean }
  | { kind: "paths"; id: number; paths: string[] }

/** What the main process reaches of the bridge; nothing in the page can. */
export interface BridgePort {
  receive(messages: string): void
  /** The same for messages that are fetched as a large value. Answers when they were received. */
  receiveLarge(id: number, size: number): Promise<void>
  /** The large byte arrays of a sent value, each as a blob that the main process reads from the browser. */
  takeLarge(id: number): Blob[]
  takeFiles(id: number): File[]
  /** The frame of an untrusted page; none when its element has left the document. */
  takeGuest(id: number): object | undefined
}

/** Where the page fetches the large byte arrays that were sent to it, by number, position and first byte. */
export const largeValuePath = "/~tessro/bytes/"
/** What travels at once. Whatever else is said meanwhile waits for the end of a few pieces only. */
export const pieceBytes = 1024 * 1024
/** Where a frame asks whether the application consumes a key. */
export const keyPath = "/~tessro/key"

/** The user wants a menu for the text at this place of the page. */
export interface ContextMenuCall {
  x: number
  y: number
  isEditable: boolean
  hasSelection: boolean
}

/** From the shell's own world in a frame to the main process. */
export type ShellMessage =
  | AddressMessage
  /** A key that the page had no use for. */
  | { kind: "key"; input: InputEvent }
  /** The same key in an untrusted page, whether that had a use for it or not. */
  | { kind: "escape" }
  | { kind: "context-menu"; call: ContextMenuCall }
  | { kind: "state"; focused: boolean; visible: boolean }
  | { kind: "background"; colour: string }
  | { kind: "overlay"; id: number; message: unknown }

/** From the main process to the shell's own world in the page. */
export type OverlayMessage =
  | { kind: "open"; id: number; name: string; content: unknown }
  | { kind: "message"; id: number; message: unknown }
  | { kind: "close"; id: number }

/** What the shell's script finds when it starts in a frame; the main process fills it in. */
export interface ScriptStart {
  /** The page's own scripts live in "page"; "shell" is a world of its own in the same frame. */
  world: "page" | "shell"
  /** The way to the main process. */
  post(message: string): void
  /** The name under which the main process fetches the port, once. */
  portName: string
  /** Whether the frame shows an untrusted page. */
  isGuest: boolean
  platform: string
  env: Record<string, string | undefined>
}
