/*
 * One form serves three purposes: signing in by phone, registering, and linking a phone to a
 * WeChat user. `useMessageCode` requests the message code and provides the `uuid` that is sent
 * along with it. On submit, the fields are checked, and the trimmed phone and code go with the
 * `uuid` to the function for the current `purpose`. Each of these runs its requests inside
 * `tools.signIn` with its own text for a failure.
 */
import { useState } from "react"
import { toast } from "sonner"
import type { JsonObject } from "../../../common/plain-object.ts"
import { Button } from "../../ui/button.tsx"
import { inChinese } from "../in-chinese.tsx"
import { publicPlatformRequest, textIn } from "./public-request.ts"
import { StepForm } from "./step-form.tsx"
import { TextField } from "./text-field.tsx"
import { useMessageCode } from "./use-message-code.ts"
import type { SignIn } from "./use-platform-sign-in.ts"
import { codeFault, phoneFault, useValidation } from "./use-validation.ts"

interface PhoneFormProps extends SignIn {
  /** "register" has more fields, and signs in with the same code. "bind" links a phone to a WeChat user. */
  purpose: "login" | "register" | "bind"
  /** What the platform has sent about the WeChat user. */
  wechatUser?: JsonObject
  /**
   * Held by the parent, so the number is kept when the user moves between signing in and
   * registering. The other fields are local state.
   */
  phone: string
  onPhone: (phone: string) => void
}

const actions = { login: "手机号登录", register: "注册并登录", bind: "确认绑定并登录" }

/**
 * `busy` is taken out for the fields, and `tools` keeps the rest of `SignIn`, which both the
 * message code and the three submit functions use.
 */
export function PhoneForm({ purpose, wechatUser = {}, phone, onPhone, busy, ...tools }: PhoneFormProps) {
  const [company, setCompany] = useState("")
  const [code, setCode] = useState("")
  const [invitation, setInvitation] = useState("")
  // `isSending` also disables the phone and code fields, so the number can't be changed while a
  // code for it is being requested. As long as `secondsLeft` is above 0, the button shows the
  // countdown and can't send again.
  const { uuid, isSending, secondsLeft, send } = useMessageCode(tools)
  const isRegistering = purpose === "register"
  // Empty if the ticket is missing or isn't a string, which the validation below turns into a
  // fault when binding.
  const authTicket = textIn(wechatUser.authTicket)

  const logIn = (fields: JsonObject) =>
    tools.signIn(() => publicPlatformRequest("/phoneLogin", fields), "登录失败")

  // Two requests in one attempt. `publicPlatformRequest` throws if the platform refuses, so the
  // toast and the sign-in are reached only after the registration has succeeded. `signIn` receives
  // the response of "/phoneLogin", just as it does from `logIn`.
  const register = (fields: JsonObject) =>
    tools.signIn(async () => {
      await publicPlatformRequest("/ai/user/registerByPhone", {
        type: 1,
        uuid,
        nickName: company.trim(),
        phone: fields.phone,
        code: fields.code,
        invitationType: 0,
        invitationCode: invitation.trim(),
        registerSource: "1",
      })
      toast.success(inChinese("注册成功，正在自动登录"))
      return publicPlatformRequest("/phoneLogin", fields)
    }, "注册失败")

  // Sends the ticket along with the phone, code and `uuid`. The account is named after the WeChat
  // user. A nickname of blanks is trimmed to nothing, so the phone number takes its place.
  const bind = (fields: JsonObject) =>
    tools.signIn(
      () =>
        publicPlatformRequest("/ai/auth/weixin/website/bindPhone", {
          authTicket,
          ...fields,
          accountName: textIn(wechatUser.nickName) || fields.phone,
          type: 0,
          registerSource: "0",
          registerSkill: "",
          invitationType: 0,
        }),
      "绑定手机号失败",
    )

  // One set of rules fits all three purposes, since `ticket` counts only for "bind" and `company`
  // only for "register". For "login" both are false, which leaves the phone and the code to be
  // checked.
  const { check, faultOf } = useValidation({
    ticket: purpose === "bind" && !authTicket && "微信授权已失效，请刷新二维码后重试",
    company: isRegistering && !company.trim() && "请输入公司名称",
    phone: phoneFault(phone),
    code: codeFault(code),
  })

  const submit = () => {
    // The keys of this object have to match the values of `purpose`.
    if (check()) ({ login: logIn, register, bind })[purpose]({ phone: phone.trim(), code: code.trim(), uuid })
  }

  return (
    <StepForm
      action={actions[purpose]}
      working={isRegistering ? "注册中..." : "登录中..."}
      busy={busy}
      disabled={isSending}
      onSubmit={submit}
    >
      {isRegistering && (
        <TextField
          label="公司名称"
          fault={faultOf("company")}
          value={company}
          disabled={busy}
          onChange={setCompany}
          placeholder="请输入公司名称"
          autoComplete="organization"
          data-testid="auth-company-input"
        />
      )}
      <TextField
        label="手机号"
        fault={faultOf("phone")}
        type="tel"
        value={phone}
        disabled={busy || isSending}
        onChange={onPhone}
        placeholder="请输入手机号"
        autoComplete="tel-national"
        data-testid="auth-phone-input"
      />
      <TextField
        label="验证码"
        fault={faultOf("code")}
        inputMode="numeric"
        value={code}
        disabled={busy || isSending}
        onChange={setCode}
        placeholder="请输入短信验证码"
        autoComplete="one-time-code"
        data-testid="auth-phone-code-input"
        beside={
          <Button
            variant="outline"
            busy={isSending}
            disabled={busy || secondsLeft > 0}
            onClick={() => check("phone") && send(phone)}
            data-testid="auth-send-code-button"
            className="w-[112px] tabular-nums"
          >
            {secondsLeft > 0 ? `${secondsLeft}秒后重试` : "获取验证码"}
          </Button>
        }
      />
      {isRegistering && (
        <TextField
          label="邀请码"
          value={invitation}
          disabled={busy}
          onChange={setInvitation}
          placeholder="请输入邀请码（选填）"
          autoComplete="off"
          data-testid="auth-invitation-input"
        />
      )}
    </StepForm>
  )
}
