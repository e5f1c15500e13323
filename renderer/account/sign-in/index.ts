import type { Page } from "../../pages/page.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"

export const signInPage: Page = {
  path: "/api-key",
  load: async () => (await import("./sign-in-page.tsx")).PlatformLoginPage,
  outsideLayout: true,
  start: () => void usePlatformApiKeyStore.getState().init(),
}
