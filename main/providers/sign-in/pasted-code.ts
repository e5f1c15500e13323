export interface ReceivedCode {
  code?: string
  state?: string
}

/** Accepts the whole URL, its query, "code#state" or the code alone. */
export function readPastedCode(input: string): ReceivedCode {
  const text = input.trim()
  const address = URL.parse(text)
  if (address) return fromQuery(address.searchParams)
  const [code, ...state] = text.split("#")
  if (state.length) return { code, state: state.join("#") }
  return text.includes("code=") ? fromQuery(new URLSearchParams(text)) : { code: text }
}

const fromQuery = (query: URLSearchParams): ReceivedCode => ({
  code: query.get("code") ?? undefined,
  state: query.get("state") ?? undefined,
})
