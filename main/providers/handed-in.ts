/**
 * What this capability needs of others that aren't there yet, in its simplest form. Whoever builds one of them puts
 * an import in its place.
 */

/** Every request of the main process to a provider goes through this. */
export const proxyAwareFetch: typeof fetch = (input, init) => fetch(input, init)

/** The proxy variables for the model-request proxy's worker, which lie over those of the main process. */
export const buildProxyEnv = async (): Promise<NodeJS.ProcessEnv> => ({})

/** The key of the user's platform account. */
export const getPlatformApiKey = (): string | undefined => undefined

export const hasPlatformApiKey = () => getPlatformApiKey() !== undefined

/** Whether this version knows where the platform is. */
export const hasPlatformAddress = (): boolean => false

/** A request to the platform, with the user's key. Fails without one, before anything is sent. */
export async function requestPlatformApi(
  _path: string,
  _options?: RequestInit & { apiPrefix?: string },
): Promise<Response> {
  const error = new Error("No LumarixAI API key configured. The user must complete the API key gate first.")
  error.name = "LumarixApiKeyMissingError"
  throw error
}

/** What the platform answers to such a request. Any answer but a success is a failure. */
export async function requestPlatformApiJson(
  path: string,
  options?: Parameters<typeof requestPlatformApi>[1],
): Promise<unknown> {
  const response = await requestPlatformApi(path, options)
  if (!response.ok) throw new Error(`LumarixAI request failed (${response.status})`)
  return response.json()
}
