/*
 * Keeps accounts, their keys and the default account in memory, with short waits in place of a
 * real backend. Creating and updating go through one save function, which can fail before it
 * changes anything. Signing in takes two routes: the request returns at once, and the code,
 * success or error follows as a host event. Special words in keys, names and codes select the
 * failures.
 */
import type { HostService } from "../../common/host-api.ts"
import type { ProviderAccount, ProviderVendor } from "../../common/provider-account.ts"

/**
 * Simulates accounts for the settings page. A key with "bad" in it is rejected, one with "offline" can't be tested, and
 * an account with "full" in its name can't be stored. The sign-in of MiniMax shows a code, and that of OpenAI asks for
 * a URL.
 */

const vendor = (id: string, name: string, fields?: Partial<ProviderVendor>): ProviderVendor => ({
  id,
  name,
  canSignIn: false,
  providerConfig: { baseUrl: `https://api.${id}.example/v1` },
  ...fields,
})

const vendors = [
  vendor("anthropic", "Anthropic", {
    defaultModelId: "claude-opus-4-7",
    apiKeyUrl: "https://console.anthropic.com/settings/keys",
  }),
  vendor("openai", "OpenAI", { defaultModelId: "gpt-5.5", canSignIn: true }),
  vendor("google", "Google"),
  vendor("ark", "Volcengine Ark", {
    codePlan: { baseUrl: "https://ark.example/api/coding/v3", modelId: "ark-code-latest" },
  }),
  vendor("minimax-portal", "MiniMax (Global)", { defaultAuthMode: "oauth_device", canSignIn: true }),
  vendor("minimax-portal-cn", "MiniMax (CN)", { defaultAuthMode: "oauth_device" }),
  vendor("ollama", "Ollama", { providerConfig: { baseUrl: "http://127.0.0.1:11434/v1" } }),
]

/**
 * Replaced rather than changed in place, so a list handed out earlier stays as it was.
 */
let accounts: ProviderAccount[] = []
let defaultAccountId: string | null = null
/**
 * Keys are held apart from the accounts, so that the account list doesn't contain them; the page
 * gets a masked form.
 */
const keys = new Map<string, string>()

const wait = (ms: number) => new Promise(finished => setTimeout(finished, ms))

async function save(account: ProviderAccount, apiKey: string | undefined) {
  await wait(300)
  // Reported in the result instead of thrown, and checked before the account or its key is stored.
  if (account.label.includes("full")) return { success: false as const, error: "No space left on device" }
  // Removes an account with the same ID first, so an update doesn't duplicate it but moves it to
  // the end.
  accounts = [...accounts.filter(({ id }) => id !== account.id), account]
  // Without a new key, the stored one stays.
  if (apiKey) keys.set(account.id, apiKey)
  return { success: true as const, account }
}

export const fakeProviders: Partial<HostService<"providers">> = {
  accounts: () => accounts,
  vendors: () => vendors,
  accountKeyInfo: () =>
    accounts.map(({ id }) => {
      const key = keys.get(id)
      // Shows the first and last four characters: "sk-test-12345678" becomes "sk-t********5678".
      return {
        accountId: id,
        hasKey: key !== undefined,
        keyMasked: key ? `${key.slice(0, 4)}********${key.slice(-4)}` : null,
      }
    }),
  getDefaultAccount: () => ({ accountId: defaultAccountId }),
  getAccount: ({ accountId }) => accounts.find(({ id }) => id === accountId) ?? null,
  createAccount: ({ account, apiKey }) => save(account, apiKey),
  // The updates are laid over the stored account, so fields they leave out keep their values.
  updateAccount: ({ accountId, updates, apiKey }) =>
    save({ ...accounts.find(({ id }) => id === accountId)!, ...updates }, apiKey),
  async deleteAccount({ accountId }) {
    await wait(300)
    accounts = accounts.filter(({ id }) => id !== accountId)
    // Runs after the removal, so the first account left becomes the default, or null if none is
    // left. Deleting another account doesn't touch the default.
    if (defaultAccountId === accountId) defaultAccountId = accounts[0]?.id ?? null
    return { success: true }
  },
  async setDefaultAccount({ accountId }) {
    await wait(300)
    defaultAccountId = accountId
    return { success: true }
  },
  async validateKey({ apiKey }) {
    await wait(700)
    // Checked before "offline", so a key with both words counts as rejected. Only this answer sets
    // "authFailure", which tells a refused key from a failed connection.
    if (apiKey.includes("bad")) {
      return { valid: false, authFailure: true, error: "This token was revoked on 12 December." }
    }
    if (apiKey.includes("offline")) return { valid: false, error: "The provider can't be reached: ENOTFOUND" }
    return { valid: true }
  },
  async requestOAuth({ provider }) {
    // The delay lets the request return first; the page has to be listening for the event by then.
    setTimeout(() => {
      // OpenAI gets the manual mode, in which the user pastes an address. Any other provider gets
      // a device code, typed in at the verification address, and an expiry time.
      if (provider === "openai") {
        const message =
          "The port for the way back is in use. Sign in, then paste the address on which you end."
        const authorizationUrl = "https://auth.example/authorize"
        window.sendHostEvent("oauth:code", { provider, mode: "manual", authorizationUrl, message })
      } else {
        const verificationUri = "https://minimax.example/device"
        window.sendHostEvent("oauth:code", {
          provider,
          verificationUri,
          userCode: "WDJB-MJHT",
          expiresIn: 300,
        })
      }
    }, 1000)
    return { success: true }
  },
  // The call itself succeeds either way; the outcome arrives as an event. A code with "old" in it
  // stands for a sign-in whose state no longer matches.
  async submitOAuth({ code }) {
    if (code.includes("old")) window.sendHostEvent("oauth:error", { message: "OpenAI OAuth state mismatch" })
    else
      window.sendHostEvent("oauth:success", { provider: "openai", accountId: "openai-codex", success: true })
    return { success: true }
  },
  cancelOAuth: () => ({ success: true }),
  list: () => [],
}
