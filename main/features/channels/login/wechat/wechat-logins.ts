import { randomUUID } from "node:crypto"
import { textOf } from "../../../../core/text-of.ts"
import { withConfigLock } from "../../../../gateway/config/config-lock.ts"
import { endpoint } from "../../endpoints.ts"
import type { NotifyPage } from "../notify-page.ts"
import { readWechatRouteTag } from "./route-tag.ts"
import { saveWechatAccount } from "./save-account.ts"
import { fetchWechatCode, type WechatCode } from "./service.ts"
import { waitForScan } from "./wait-for-scan.ts"

interface Options {
  notifyPage: NotifyPage
  /** Prepares the gateway for WeChat. */
  prepare(): Promise<void>
  /** Adds an account to the gateway's configuration. */
  saveAccount(accountId: string, agentId?: string): Promise<void>
  /** Milliseconds between two requests to the service. */
  pauseMs?: number
}

interface Login {
  /** Undefined for a new account. There is one login at a time for each account, and one for all new accounts. */
  accountId: string | undefined
  agentId: string | undefined
  sessionKey: string
  cancelling: AbortController
}

/** Manages logins in which the user scans a code with WeChat, and confirms it there. */
export function createWechatLogins({ notifyPage, prepare, saveAccount, pauseMs = 1000 }: Options) {
  const current = new Map<string | undefined, Login>()
  /** Whether a login was neither cancelled nor replaced. Only then may it notify the page. */
  const isCurrent = (login: Login) => current.get(login.accountId) === login

  const show = ({ sessionKey }: Login, { image }: WechatCode) =>
    notifyPage("qr", { qr: image, raw: image, sessionKey })

  async function start(accountId?: string, agentId?: string): Promise<void> {
    if (!endpoint("wechat")) throw new Error("WeChat can't be connected in this version of Tessro.")
    cancel(accountId)
    const login = { accountId, agentId, sessionKey: randomUUID(), cancelling: new AbortController() }
    current.set(accountId, login)
    try {
      await prepare()
      const code = await fetchWechatCode(await readWechatRouteTag(accountId))
      if (!isCurrent(login)) return
      show(login, code)
      void complete(login, code)
    } catch (error) {
      if (!isCurrent(login)) return
      current.delete(accountId)
      throw error
    }
  }

  /** Never rejects. */
  async function complete(login: Login, code: WechatCode): Promise<void> {
    const end: NotifyPage = (step, payload) => {
      if (!isCurrent(login)) return
      current.delete(login.accountId)
      notifyPage(step, payload)
    }
    try {
      const bot = await waitForScan(code, {
        signal: login.cancelling.signal,
        onNewCode: next => show(login, next),
        pauseMs,
      })
      if (typeof bot === "string") return end("error", bot)
      // One lock for both steps: a clean-up in between would find a login without its channel, and remove it.
      const accountId = await withConfigLock(async () => {
        const saved = await saveWechatAccount(bot)
        await saveAccount(saved, login.agentId)
        return saved
      })
      end("success", { accountId, rawAccountId: bot.id, message: "WeChat connected successfully." })
    } catch (error) {
      end("error", textOf(error))
    }
  }

  function cancel(accountId?: string): void {
    current.get(accountId)?.cancelling.abort()
    current.delete(accountId)
  }

  return { start, cancel }
}
