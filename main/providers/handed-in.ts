import type { JsonObject } from "../core/plain-object.ts"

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

/** Some sign-ins need a plug-in of the gateway's. Ours answers without. */
export const registerAuthPlugin = (_config: JsonObject, _providerKey: string): void => {}
export const removeAuthPlugin = (_config: JsonObject, _providerKey: string): void => {}
