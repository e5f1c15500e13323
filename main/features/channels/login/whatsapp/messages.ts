/** What the application sends to the process that links WhatsApp. */
export interface LinkingRequest {
  /** The URL of the library's main module. */
  library: string
  /** The URL of the gateway's module that makes a process use the proxy from its environment. */
  proxyUse: string
  /** The folder for the keys of the linked phone. */
  folder: string
  /** Milliseconds. The unit of all pauses, which is shorter in tests. */
  second: number
}

/**
 * The messages of the process that links WhatsApp. After "linked" or "failed" it sends nothing more, and waits to be
 * ended.
 */
export type LinkingMessage =
  | { type: "log"; text: string }
  | { type: "qr"; text: string }
  | { type: "linked" }
  | { type: "failed"; message: string }

export const connectionFailed = "Connection failed after multiple retries"
