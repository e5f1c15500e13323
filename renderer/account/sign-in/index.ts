/*
 * Defines the sign-in page at "/api-key", imports its component on demand and has `start`
 * initialize the API key store, on which the page waits.
 */
import type { PageDefinition } from "../../pages/page-definition.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"

export const signInPage: PageDefinition = {
  path: "/api-key",
  load: async () => (await import("./sign-in-page.tsx")).PlatformLoginPage,
  outsideLayout: true,
  start: () => void usePlatformApiKeyStore.getState().init(),
}
