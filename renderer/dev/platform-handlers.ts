/** Functions that return the body of a response of the LumarixAI platform, by "METHOD /path". */
export type PlatformHandlers = Record<string, (request: { query: URLSearchParams; body: unknown }) => unknown>
