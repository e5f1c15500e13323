/*
 * Answers the account requests of the pages from memory. The variable `saved` is the whole sign-in
 * state: logging in, validating and clearing set it, and `status`, `value` and `proxy` read it.
 * Platform requests go through `respondTo`, which finds the answer in tables keyed by method and
 * path.
 */
import type { PlatformRequest, PlatformResponse, PlatformUserInfo } from "../../common/host/apiKey.ts"
import type { HostService } from "../../common/host-api.ts"
import { fakeSignIns } from "./fake-sign-ins.ts"
import { fakeUsage } from "./fake-usage.ts"
import { fakeWallet } from "./fake-wallet.ts"
import type { PlatformHandlers } from "./platform-handlers.ts"
import { urlOptions } from "./url-options.ts"

/**
 * Simulates the LumarixAI platform, as far as the pages use it. With "?account=out" in the page's URL, nobody is signed
 * in, and with "?account=none", the platform has no URL.
 */
const accountOption = urlOptions.get("account")
/**
 * Any value of the option starts the page signed out, so "none" does so as well.
 */
let saved = accountOption === null

const info: PlatformUserInfo = {
  userId: 1042,
  userName: "anna.k",
  nickName: "Anna Keller",
  email: "anna.k@brightline.example",
  company: "Brightline",
  roles: ["master"],
}

async function respondTo(rows: PlatformHandlers, request: PlatformRequest): Promise<PlatformResponse> {
  // The base is there only because `URL` can't parse a bare path. A request for "/a/b?page=2"
  // without a method looks up "GET /a/b", and the row gets `page` in its query.
  const { pathname, searchParams } = new URL(request.path, "https://platform.example")
  const name = `${request.method ?? "GET"} ${pathname}`
  const row = rows[name]
  // An unknown route is reported in the answer instead of thrown, as a platform's own 404 would
  // be.
  if (!row) return { success: false, status: 404, error: `The fake platform has no "${name}".` }
  return { success: true, status: 200, body: await row({ query: searchParams, body: request.body }) }
}

export const fakeAccount: HostService<"apiKey"> = {
  status: () => ({
    saved,
    hasAddress: accountOption !== "none",
    wechatLoginScript: "https://wechat.example/login.js",
    transferImage: "/fake-transfer.png",
    utcOffset: "",
  }),
  value: () => ({
    apiKey: saved ? "sk-…1234" : null,
    saved,
    verified: saved,
    info: saved ? info : null,
  }),
  // Works without an account, unlike `proxy`, because signing in needs it.
  publicAuth: request => respondTo(fakeSignIns, request),
  proxy: request =>
    saved
      ? respondTo({ ...fakeWallet, ...fakeUsage }, request)
      : { success: false, status: 0, error: "Nobody is signed in." },
  // Returns no user info, but from now on `value` does.
  acceptLogin() {
    saved = true
    return { success: true, info: null }
  },
  validate() {
    saved = true
    return { success: true, info }
  },
  refreshCatalog: () => ({ success: true, refreshed: false, throttled: true, models: [] }),
  clear() {
    saved = false
    return { success: true }
  },
}
