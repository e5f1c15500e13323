/*
 * Leads one QR code from loading to a result. The login is fetched on mount and handed to the
 * frame. Once the frame reports that the code is shown, polling asks for the result until a
 * problem, the expiry or unmounting stops it. A result leads to `onBind`, `signIn` or a problem,
 * whose text covers the code as a button for `onReload`. The fetch runs only on mount, so
 * `onReload` has to mount a new panel.
 */
import { RefreshCw } from "lucide-react"
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react"
import { toast } from "sonner"
import type { JsonObject } from "../../../../common/plain-object.ts"
import type { WechatFrameEvent, WechatLogin } from "../../../../common/wechat-frame.ts"
import { cx } from "../../../ui/cx.ts"
import { IconButton } from "../../../ui/icon-button.tsx"
import { Spinner } from "../../../ui/spinner.tsx"
import { usePlatformApiKeyStore } from "../../api-key-store.ts"
import { inChinese } from "../../in-chinese.tsx"
import { useCountdown } from "../use-countdown.ts"
import type { SignIn } from "../use-platform-sign-in.ts"
import { fetchWechatLogin } from "./fetch-login.ts"
import { fetchWechatResult } from "./login-result.ts"
import { poll } from "./poll.ts"
import { WechatFrame } from "./wechat-frame.tsx"

const pollingMs = 3000
const loadTimeoutMs = 20_000

interface WechatPanelProps extends SignIn {
  /** Restarts with a new QR code. */
  onReload: () => void
  onBind: (wechatUser: JsonObject) => void
}

/** One of WeChat's QR codes, until somebody has scanned it or it has expired. */
export function WechatPanel({ busy, signIn, fail, onReload, onBind }: WechatPanelProps) {
  const script = usePlatformApiKeyStore(store => store.wechatLoginScript)
  const [login, setLogin] = useState<WechatLogin>()
  const [isShown, setShown] = useState(false)
  /** Once set, the QR code is of no use any more. */
  const [problem, setProblem] = useState("")
  /** The frame has left the QR code: the user has probably confirmed the login. */
  const [isConfirmed, setConfirmed] = useState(false)
  const [secondsLeft, startCountdown] = useCountdown()
  // Lets the frame's events hurry the checks that the effect below has started.
  const polling = useRef<ReturnType<typeof poll>>(null)

  // Needs `login`, because `secondsLeft` is also 0 before the countdown starts.
  const isExpired = login !== undefined && secondsLeft === 0
  const isLoading = !isShown && !problem && !isExpired
  const isPolling = isShown && !problem && !isExpired

  const failLoading = useEffectEvent((error: unknown) => {
    setProblem("加载失败，点击重试")
    fail(error, "获取微信二维码失败")
  })

  const begin = useEffectEvent(({ login, seconds }: Awaited<ReturnType<typeof fetchWechatLogin>>) => {
    // Comes before `setLogin`, since a login with 0 seconds left counts as expired.
    startCountdown(seconds)
    setLogin(login)
  })
  useEffect(() => {
    let isCurrent = true
    fetchWechatLogin().then(
      fetched => isCurrent && begin(fetched),
      error => isCurrent && failLoading(error),
    )
    // A login that arrives after unmounting must not start a countdown, nor a late error show a
    // toast.
    return () => {
      isCurrent = false
    }
  }, [])

  useEffect(() => {
    // `isLoading` covers both the request and the drawing of the code. It stays true when the
    // login arrives, so the 20 s aren't restarted halfway.
    if (!isLoading) return
    const timer = setTimeout(() => failLoading("获取微信二维码失败"), loadTimeoutMs)
    return () => clearTimeout(timer)
  }, [isLoading])

  // Catches its own errors, since `poll` requires a check that doesn't reject. A problem set here
  // makes `isPolling` false, which ends the polling.
  const check = useEffectEvent(async (state: string, isCurrent: () => boolean) => {
    try {
      const result = await fetchWechatResult(state)
      // A request can outlive its polling, for example if the code expires meanwhile. Its result
      // is then ignored.
      if (!isCurrent()) return
      if (result.kind === "bind") onBind(result.wechatUser)
      else if (result.kind === "unbound") {
        setProblem(result.message)
        toast.warning(inChinese(result.message))
      } else if (result.kind === "signed-in" && !(await signIn(() => result.response, "微信登录失败")))
        setProblem("微信登录结果获取失败，点击重试")
    } catch (error) {
      if (!isCurrent()) return
      setProblem("微信登录结果获取失败，点击重试")
      fail(error, "微信登录失败")
    }
    // Also reached while the login is still waiting. The spinner then gives way to the code, so
    // the user can scan it again.
    setConfirmed(false)
  })

  const state = login?.state
  useEffect(() => {
    if (!state || !isPolling) return
    let isCurrent = true
    const checks = poll(() => check(state, () => isCurrent), pollingMs)
    polling.current = checks
    // `stop` prevents the next check but can't abort a running one, so that one is told to drop
    // its result.
    return () => {
      isCurrent = false
      checks.stop()
    }
  }, [state, isPolling])

  const handleFrameEvent = (news: WechatFrameEvent) => {
    if (news === "shown") setShown(true)
    else if (news === "failed") failLoading("Failed to load WeChat login script")
    else if (news === "left" && isPolling) {
      setConfirmed(true)
      // The next check could otherwise be up to 3 s away. If one is running, another follows right
      // after it.
      polling.current?.hurry()
    }
  }

  // A problem outranks the expiry, so its text stays when the time runs out.
  const overlay = problem || (isExpired && "二维码已过期，点击刷新")
  return (
    <div data-testid="wechat-login-panel" className="mt-5 flex flex-col items-center">
      <div className="relative box-content h-[400px] w-[300px] overflow-hidden rounded-lg border border-line bg-white">
        <div className={cx("size-full transition-opacity", isShown ? overlay && "opacity-20" : "opacity-0")}>
          {!busy && <WechatFrame script={script} login={login} onFrameEvent={handleFrameEvent} />}
        </div>
        {overlay ? (
          <button
            type="button"
            onClick={onReload}
            className="absolute inset-0 px-8 text-center font-medium text-[#333] -outline-offset-2 hover:text-black"
          >
            {overlay}
          </button>
        ) : (
          (isLoading || isConfirmed || busy) && (
            <Cover>
              <Spinner />
              {!isLoading && "登录中"}
            </Cover>
          )
        )}
      </div>
      <div className="mt-2.5 flex items-center gap-1.5 text-[13px] text-muted tabular-nums">
        <span role="status">
          {isPolling
            ? "等待手机端确认中"
            : isShown
              ? `有效期 ${minutes(secondsLeft)}`
              : problem && "二维码加载失败"}
        </span>
        <IconButton
          small
          icon={RefreshCw}
          label="刷新二维码"
          disabled={isLoading || busy}
          onClick={onReload}
        />
      </div>
    </div>
  )
}

/**
 * Ignores the pointer, so clicks reach what lies below.
 */
const Cover = ({ children }: { children: ReactNode }) => (
  <div className="pointer-events-none absolute inset-0 flex items-center justify-center gap-2 text-[#333]">
    {children}
  </div>
)

/**
 * 125 gives "2:05": 2 full minutes, and the remaining 5 padded to two digits.
 */
const minutes = (seconds: number) => `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`
