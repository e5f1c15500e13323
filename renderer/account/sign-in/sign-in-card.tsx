/*
 * Decides which sign-in form is shown and gives all of them the same sign-in state. The tab, the
 * chosen method and a scanned WeChat user are reduced to one form name, which selects both the
 * title and the form. Forms are unmounted when the user switches, so whatever has to survive a
 * switch is kept here and passed down.
 */
import { type ReactNode, useEffect, useRef, useState } from "react"
import type { JsonObject } from "../../../common/plain-object.ts"
import { Callout } from "../../ui/callout.tsx"
import { ChoiceCards } from "../../ui/choice-cards.tsx"
import { LinkButton } from "../../ui/link-button.tsx"
import { ToggleButtons } from "../../ui/toggle-buttons.tsx"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { AccountForm } from "./account-form.tsx"
import { PhoneForm } from "./phone-form.tsx"
import { usePlatformSignIn } from "./use-platform-sign-in.ts"
import { WechatPanel } from "./wechat/wechat-panel.tsx"

type Method = "account" | "phone" | "wechat"

const methods: { value: Method; label: string; description: string }[] = [
  { value: "account", label: "账号登录", description: "账号 / 手机号 / 邮箱" },
  { value: "phone", label: "手机登录", description: "短信验证码登录" },
  { value: "wechat", label: "微信扫码", description: "扫码确认登录" },
]

/**
 * Has two more keys than there are methods: "register" is reached by the tab, and "bind" by
 * scanning a WeChat code.
 */
const titles = {
  account: "欢迎使用 Tessro",
  phone: "手机验证码登录",
  wechat: "微信扫码登录",
  register: "创建 Tessro 账号",
  bind: "绑定手机号",
}

/**
 * Each method has its own form. When the user switches to another, only the typed account name and phone number are
 * kept.
 */
export function SignInCard() {
  // Shared by all forms. Its `busy` locks the tabs and methods during an attempt, and its `error`
  // appears below whichever form is shown, so each switch has to clear it.
  const signIn = usePlatformSignIn()
  // If false, the WeChat choice is filtered out and the cards take two columns instead of three.
  const offersWechat = usePlatformApiKeyStore(store => store.wechatLoginScript !== "")
  const [tab, setTab] = useState<"login" | "register">("login")
  const [method, setMethod] = useState<Method>("account")
  // Set once the WeChat panel reports a user who still has to link a phone, and null otherwise.
  const [wechatUser, setWechatUser] = useState<JsonObject | null>(null)
  // Serves as the key of the WeChat panel. Going from 0 to 1 makes React discard the panel with
  // its state and mount a new one.
  const [wechatCodeCount, setWechatCodes] = useState(0)
  const [account, setAccount] = useState("")
  const [phone, setPhone] = useState("")
  const card = useRef<HTMLDivElement>(null)
  // Runs on mount only, so this effect doesn't take the focus from the tab or method the user has
  // just clicked.
  useEffect(() => card.current?.querySelector("input")?.focus(), [])
  // The order matters. With the tab "login", the method "wechat" and a scanned user, the form is
  // "bind". On the tab "register", neither the user nor the method counts.
  const form = tab === "register" ? "register" : wechatUser ? "bind" : method

  // The WeChat user has to be dropped, because "bind" would otherwise win over the method just
  // chosen.
  const showMethod = (next: Method) => {
    signIn.clearError()
    setWechatUser(null)
    setMethod(next)
  }
  const showTab = (next: typeof tab) => {
    setTab(next)
    // Registering sets the method to "phone", so a user who came from the account form finds the
    // phone form on returning to the tab "login", with the number still filled in. On the way back
    // the method stays as it is, but the error and the WeChat user are cleared.
    showMethod(next === "register" ? "phone" : method)
    if (next === "register") setAccount("")
  }
  // Signing in, registering and binding all edit the same phone number.
  const phoneFields = { ...signIn, phone, onPhone: setPhone }

  // These are functions so that only the selected form is created.
  const forms: Record<typeof form, () => ReactNode> = {
    account: () => <AccountForm {...signIn} account={account} onAccount={setAccount} />,
    // The three phone forms stand at the same place in the tree. Without different keys, React
    // would keep one instance and carry its code and invitation over to another purpose.
    phone: () => <PhoneForm key="login" {...phoneFields} purpose="login" />,
    register: () => <PhoneForm key="register" {...phoneFields} purpose="register" />,
    bind: () => <PhoneForm key="bind" {...phoneFields} purpose="bind" wechatUser={wechatUser ?? {}} />,
    wechat: () => (
      <WechatPanel
        key={wechatCodeCount}
        {...signIn}
        onReload={() => {
          signIn.clearError()
          setWechatCodes(wechatCodeCount + 1)
        }}
        onBind={user => {
          signIn.clearError()
          // Binding starts with an empty number, not with one typed earlier for signing in or
          // registering.
          setPhone("")
          setWechatUser(user)
        }}
      />
    ),
  }

  return (
    <>
      <div ref={card} className="rounded-xl border border-line bg-surface p-6">
        <div className="flex items-center justify-between gap-4">
          <h1 className="text-[20px] leading-7 font-semibold">{titles[form]}</h1>
          <ToggleButtons
            value={tab}
            onChange={showTab}
            disabled={signIn.busy}
            options={[
              { value: "login", label: "登录", testId: "auth-login-tab" },
              { value: "register", label: "新用户注册", testId: "auth-register-tab" },
            ]}
          />
        </div>
        {form !== "wechat" && (
          <p className="mt-1.5 text-[13px] text-pretty text-muted">
            {tab === "register"
              ? "手机号注册后会自动登录，并为客户端完成 API Key 授权。"
              : "登录后自动获取 API Key，并同步配置 LumarixAI 模型服务。"}
          </p>
        )}
        {tab === "login" && (
          <div data-testid="login-methods" className="mt-5">
            <ChoiceCards
              aria-label="登录"
              value={method}
              onChange={showMethod}
              options={methods
                .filter(({ value }) => value !== "wechat" || offersWechat)
                .map(({ description, ...option }) => ({
                  ...option,
                  description: <span className="text-[12px]">{description}</span>,
                  disabled: signIn.busy,
                }))}
              className={offersWechat ? "grid-cols-3" : "grid-cols-2"}
              data-testid="login-method"
            />
          </div>
        )}
        {forms[form]()}
        {signIn.error && <Callout tone="danger" title={signIn.error} className="mt-3.5" />}
        {form !== "wechat" && (
          <p className="mt-3.5 text-center text-[13px] text-muted">
            {tab === "login" ? "还没有账号？" : "已有账号？"}
            <LinkButton
              disabled={signIn.busy}
              onClick={() => showTab(tab === "login" ? "register" : "login")}
            >
              {tab === "login" ? "新用户注册" : "登录"}
            </LinkButton>
          </p>
        )}
      </div>
      <p className="mt-3.5 text-center text-[12px] text-muted">
        {tab === "login" ? "登录" : "注册"}即表示你已知晓并接受 Tessro 服务条款与隐私政策
      </p>
    </>
  )
}
