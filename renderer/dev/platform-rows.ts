/** Answers of the LumarixAI platform: rows by "METHOD /path", each with the body of its answer. */
export type PlatformRows = Record<string, (request: { query: URLSearchParams; body: unknown }) => unknown>
