import { expect, test, vi } from "vitest"
import { app, safeStorage } from "../../shell/fake-shell.ts"
import { temporaryHome } from "../testing/temporary-home.ts"
import * as store from "./key-store.ts"

const home = temporaryHome()

test("a key that can't be decrypted doesn't count as a sign-out, and decryption isn't retried", () => {
  app.setPath("userData", home.path("settings"))
  home.write("settings/tessro-api-key.json", { apiKey: "enc:v1:c2VhbGVk" })
  const decrypt = vi.spyOn(safeStorage, "decryptString").mockImplementation(() => {
    throw new Error("The key ring is locked")
  })
  store.loadPlatformApiKey()
  store.loadPlatformApiKey()
  expect(decrypt).toHaveBeenCalledOnce()
  expect([store.getPlatformApiKey(), store.isSignedOut()]).toEqual([undefined, false])

  const keys: unknown[] = []
  store.onPlatformApiKeyChange(() => {
    throw new Error("a listener's own fault")
  })
  const stop = store.onPlatformApiKeyChange(key => keys.push(key))
  store.savePlatformApiKey("lmx-new")
  store.clearPlatformApiKey()
  stop()
  store.savePlatformApiKey("unheard")
  expect(keys).toEqual(["lmx-new", undefined])
})
