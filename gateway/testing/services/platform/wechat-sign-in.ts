/*
 * Plays both sides of a sign-in by QR code, joined by a `state` that `loginConfig` issues. The
 * login script shows the code page in a frame, and a button there, or a call of `confirm`, records
 * how the user confirmed. `loginResult` says to wait until then, and afterwards returns the API
 * key or a ticket. With the ticket and a code from a text message, `bindPhone` returns the key of
 * the account with that phone number.
 */
import type { FakeResponse, ReceivedRequest } from "../http-service.ts"
import { done, type openAccounts, type Person, refusal } from "./accounts.ts"

type Confirmation = "bound" | "without phone"

/**
 * The platform's routes for signing in with WeChat. Also stands in for WeChat itself: its script, the page with the QR
 * code, and the phone that confirms.
 */
export function openWechat(url: () => string, person: Person, accounts: ReturnType<typeof openAccounts>) {
  // Undefined marks a state that was issued but not confirmed yet. A Map keeps the order of
  // insertion, and setting a key again doesn't move it, so `newest` finds the state added last.
  const states = new Map<string, Confirmation | undefined>()
  const newest = () => [...states.keys()].at(-1) ?? ""
  const confirm = (how: Confirmation, state = newest()) => void states.set(state, how)
  const query = ({ path }: ReceivedRequest) => new URL(path, url()).searchParams
  const page = (type: string, text: string) =>
    new Response(text, {
      headers: { "content-type": `${type}; charset=utf-8`, "access-control-allow-origin": "*" },
    })

  const routes: Record<string, (asked: ReceivedRequest) => FakeResponse> = {
    "/ai/auth/weixin/website/loginConfig"() {
      const state = `state-${states.size + 1}`
      states.set(state, undefined)
      const redirectUri = `${url()}/wechat/done`
      return { ...done, data: { appid: "wx-app", redirectUri, state, scope: "snsapi_login", ttl: 300 } }
    },
    "/ai/auth/weixin/website/loginResult"(asked) {
      const state = query(asked).get("state") ?? ""
      const how = states.get(state)
      // An unknown state gets the same answer as one that still waits.
      if (!how) return { code: 601, msg: "等待扫码" }
      if (how === "bound") return { ...done, data: { apiKey: person.apiKey } }
      const data = { status: "PHONE_BIND_REQUIRED", authTicket: `ticket-${state}`, nickName: "WeChat user" }
      // The code is 601, as while waiting, so a client has to look at `data.status` to tell the
      // two apart.
      return { code: 601, msg: "请绑定手机号", data }
    },
    "/ai/auth/weixin/website/bindPhone"({ body }) {
      // The ticket is the state with a prefix: "ticket-state-1" leads back to "state-1". `String`
      // keeps a missing ticket from throwing.
      if (!states.has(String(body.authTicket).replace("ticket-", ""))) return refusal("微信授权已失效")
      if (!accounts.isRightMessage(body)) return refusal("短信验证码错误")
      // Creates the account if the phone number is new, and otherwise uses the one that exists.
      return { ...done, apiKey: accounts.personAt(body.phone, body.accountName).apiKey }
    },
  }
  const outside: Record<string, (asked: ReceivedRequest) => FakeResponse> = {
    "/wechat/login.js": () => page("text/javascript", loginScript(url())),
    "/wechat/code": () => page("text/html", codePage),
    "/wechat/done": () => page("text/html", "<p>Confirmed"),
    "/wechat/is-confirmed": asked => ({ yes: Boolean(states.get(query(asked).get("state") ?? "")) }),
    "/wechat/confirm"(asked) {
      // The code page adds the id of the clicked button to the query without a value, hence `has`
      // and not `get`.
      confirm(query(asked).has("without-phone") ? "without phone" : "bound", query(asked).get("state")!)
      return done
    },
  }
  return { routes, outside, confirm }
}

/**
 * The service's address is filled in here, while `options` is read in the browser. The redirect at
 * the end happens inside the frame, not in the page around it.
 */
const loginScript = (url: string) => `
window.WxLogin = function (options) {
  const frame = document.createElement("iframe")
  frame.src = "${url}/wechat/code?state=" + encodeURIComponent(options.state) + "&to=" + options.redirect_uri
  frame.width = 300
  frame.height = 400
  frame.style.border = "0"
  document.getElementById(options.id).replaceChildren(frame)
}
`

/** A click replaces the confirmation on the phone. After it, the page redirects itself, as the real one does. */
const codePage = `<!doctype html>
<body style="font: 14px sans-serif; text-align: center">
<p>This stands for WeChat's code.</p>
<p><button id="confirm">Confirm on the phone</button></p>
<p><button id="without-phone">Confirm, no phone bound yet</button></p>
<script>
  const query = new URLSearchParams(location.search)
  const state = "state=" + encodeURIComponent(query.get("state"))
  for (const button of document.querySelectorAll("button"))
    button.onclick = () => fetch("/wechat/confirm?" + state + "&" + button.id)
  setInterval(async () => {
    const { yes } = await (await fetch("/wechat/is-confirmed?" + state)).json()
    if (yes) location.replace(query.get("to"))
  }, 300)
</script>
`
