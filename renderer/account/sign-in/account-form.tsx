/*
 * Signs the user in with an account name, a password and the code from a captcha image. The fields
 * are checked here first, then sent trimmed to "/login" with the `uuid` of the captcha, inside the
 * `signIn` function that the parent passes in. A failed attempt costs the user only the code: it
 * is emptied and a new image is loaded, while account and password stay.
 */
import { useState } from "react"
import { Field } from "../../ui/field.tsx"
import { PasswordInput } from "../../ui/password-input.tsx"
import { publicPlatformRequest } from "./public-request.ts"
import { StepForm } from "./step-form.tsx"
import { TextField } from "./text-field.tsx"
import { useCaptcha } from "./use-captcha.ts"
import type { SignIn } from "./use-platform-sign-in.ts"
import { codeFault, useValidation } from "./use-validation.ts"

interface AccountFormProps extends SignIn {
  /**
   * The parent holds the account name, so it outlives this form when the user switches to another
   * method. Password and code are local state and are lost then.
   */
  account: string
  onAccount: (account: string) => void
}

export function AccountForm({ account, onAccount, busy, signIn, fail, clearError }: AccountFormProps) {
  const [password, setPassword] = useState("")
  const [code, setCode] = useState("")
  // A captcha that can't be loaded is reported through the same `fail` as other errors of the
  // sign-in, with its own text.
  const [captcha, loadCaptcha] = useCaptcha(error => fail(error, "获取验证码失败"))

  // Each entry is either false or the text of the fault. While the captcha is off, `code` is
  // false, so an empty code doesn't hold up the sign-in.
  const { check, faultOf } = useValidation({
    account: !account.trim() && "请输入账号、手机号或邮箱",
    password: !password.trim() && "请输入密码",
    code: !captcha.isOff && codeFault(code),
  })

  const submit = async () => {
    // Called without a name, `check` covers the whole form, unlike `check("phone")` in the phone
    // form.
    if (!check()) return
    const fields = { username: account.trim(), password: password.trim(), code: code.trim() }
    const signedIn = await signIn(
      () => publicPlatformRequest("/login", { ...fields, uuid: captcha.uuid }),
      "登录失败",
    )
    // After a failure, the typed code and the image are replaced together, because the code
    // belongs to the old image and its `uuid`. The error isn't cleared here, so the user can still
    // read why the attempt failed.
    if (signedIn) return
    setCode("")
    loadCaptcha()
  }

  return (
    <StepForm action="登录" working="登录中..." busy={busy} onSubmit={submit}>
      <TextField
        label="账号"
        fault={faultOf("account")}
        value={account}
        disabled={busy}
        onChange={onAccount}
        placeholder="请输入账号、手机号或邮箱"
        autoComplete="username"
        spellCheck={false}
        data-testid="auth-username-input"
      />
      <Field label="密码" {...faultOf("password")}>
        {control => (
          <PasswordInput
            {...control}
            value={password}
            disabled={busy}
            onChange={event => setPassword(event.target.value)}
            placeholder="请输入密码"
            showLabel="显示密码"
            hideLabel="隐藏密码"
            data-testid="auth-password-input"
          />
        )}
      </Field>
      <TextField
        label="验证码"
        fault={faultOf("code")}
        value={code}
        disabled={busy}
        onChange={setCode}
        placeholder="请输入验证码"
        autoComplete="off"
        data-testid="auth-captcha-input"
        beside={
          <button
            type="button"
            aria-label="刷新图形验证码"
            onClick={() => {
              // Here the user asks for a new image, so a message from an earlier attempt is
              // removed first.
              clearError()
              loadCaptcha()
            }}
            className="h-[30px] w-[96px] shrink-0 overflow-hidden rounded-lg border border-line bg-white text-[13px] text-[#555] transition-colors hover:border-line-strong"
          >
            {captcha.image ? (
              <img
                src={`data:image/gif;base64,${captcha.image}`}
                alt="验证码"
                className="size-full object-contain"
              />
            ) : (
              "刷新验证码"
            )}
          </button>
        }
      />
    </StepForm>
  )
}
