export type HistoryErrorKind = "gateway_startup" | "timeout" | "gateway_unavailable"

const phrases: [HistoryErrorKind, string[]][] = [
  // Only other versions of the gateway say these: the shipped one accepts no connection until it is ready.
  [
    "gateway_startup",
    [
      "unavailable during gateway startup",
      "unavailable during startup",
      "not yet ready",
      "service not initialized",
    ],
  ],
  [
    "timeout",
    [
      "rpc timeout: chat.history",
      "rpc timeout: chat:history",
      "gateway ws timeout: chat.history",
      "gateway ws timeout: chat:history",
      "request timed out",
    ],
  ],
  [
    "gateway_unavailable",
    [
      "gateway not connected",
      "gateway socket is not connected",
      "gateway is unavailable",
      "service channel unavailable",
      "websocket closed before handshake",
      "connect handshake timeout",
      "gateway ws connect timeout",
      "gateway connection closed",
    ],
  ],
]

/** Returns why the gateway could not return a history, or undefined if the error's wording doesn't show that. */
export function classifyHistoryError(error: unknown): HistoryErrorKind | undefined {
  const text = String(error).toLowerCase()
  return phrases.find(([, texts]) => texts.some(phrase => text.includes(phrase)))?.[0]
}
