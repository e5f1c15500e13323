import { useEffect, useEffectEvent, useRef, useState } from "react"
import {
  type WechatFrameCommand,
  type WechatFrameEvent,
  type WechatLogin,
  wechatFrameOrigin,
} from "../../../../common/wechat-frame.ts"

interface WechatFrameProps {
  script: string
  /** The QR code is drawn once this is set. */
  login?: WechatLogin
  onFrameEvent: (news: WechatFrameEvent) => void
}

/** Runs WeChat's login script in a frame with an origin of its own, so that it can't access the page. */
export function WechatFrame({ script, login, onFrameEvent }: WechatFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [isLoaded, setLoaded] = useState(false)

  const handleMessage = useEffectEvent(({ source, data }: MessageEvent) => {
    if (source && source === frame.current?.contentWindow) onFrameEvent(data)
  })
  useEffect(() => {
    const listener = (event: MessageEvent) => handleMessage(event)
    addEventListener("message", listener)
    return () => removeEventListener("message", listener)
  }, [])

  useEffect(() => {
    const command: WechatFrameCommand = { script, login }
    if (isLoaded) frame.current?.contentWindow?.postMessage(command, wechatFrameOrigin)
  }, [isLoaded, script, login])

  return (
    <iframe
      ref={frame}
      title="微信扫码登录"
      src={`${wechatFrameOrigin}/`}
      onLoad={() => setLoaded(true)}
      className="size-full"
    />
  )
}
