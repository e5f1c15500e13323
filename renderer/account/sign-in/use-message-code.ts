/*
 * Sends one code at a time and then blocks further requests until a countdown of 120 s has run
 * out. The `uuid` from the response is kept for the caller. A failure goes to `fail` and starts no
 * countdown, so the user can try again at once.
 */
import { useRef, useState } from "react"
import { toast } from "sonner"
import { inChinese } from "../in-chinese.tsx"
import { payloadOf, publicPlatformRequest, textIn } from "./public-request.ts"
import { useCountdown } from "./use-countdown.ts"
import type { SignIn } from "./use-platform-sign-in.ts"

const resendSeconds = 120

/** Makes the platform send a verification code to a phone, by SMS. */
export function useMessageCode({ fail, clearError }: Pick<SignIn, "fail" | "clearError">) {
  /** Identifies the last code to the platform. */
  const [uuid, setUuid] = useState("")
  const [isSending, setSending] = useState(false)
  const [secondsLeft, startCountdown] = useCountdown()
  // A ref, because a second click before the next render would still see the old `isSending`.
  const isInProgress = useRef(false)

  const send = async (phone: string) => {
    if (isInProgress.current || secondsLeft > 0) return
    isInProgress.current = true
    setSending(true)
    clearError()
    try {
      const response = await publicPlatformRequest("/sendPhoneMessage", { phone: phone.trim() })
      setUuid(textIn(payloadOf(response).uuid))
      startCountdown(resendSeconds)
      toast.success(inChinese("验证码已发送"))
    } catch (error) {
      fail(error, "发送验证码失败")
    } finally {
      isInProgress.current = false
      setSending(false)
    }
  }
  return { uuid, isSending, secondsLeft, send }
}
