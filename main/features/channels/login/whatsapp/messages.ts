/** What the process that links WhatsApp gets to do. */
export interface LinkingRequest {
  /** The address of the library's main module. */
  library: string
  /** The address of the gateway's module that has a process use the proxy of its environment. */
  proxyUse: string
  /** Takes the keys that the phone links. */
  folder: string
  /** All pauses follow it: shorter in tests. */
  second: number
}

/** What it tells. After the last two nothing follows, and it waits to be ended. */
export type LinkingMessage =
  | { type: "log"; text: string }
  | { type: "qr"; text: string }
  | { type: "linked" }
  | { type: "failed"; message: string }

export const connectionFailed = "Connection failed after multiple retries"
