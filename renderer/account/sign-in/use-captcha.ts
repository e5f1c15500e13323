import { useEffect, useEffectEvent, useRef, useState } from "react"
import { askPlatform, payloadOf, textIn } from "./ask-platform.ts"

interface Captcha {
  uuid: string
  /** Empty when there is none. */
  image: string
  /** The platform asks for no answer. */
  isOff: boolean
}

const none: Captcha = { uuid: "", image: "", isOff: false }

/** The picture whose answer goes with a password. Each one serves once. */
export function useCaptcha(onError: (error: unknown) => void): [captcha: Captcha, load: () => void] {
  const [captcha, setCaptcha] = useState(none)
  const newest = useRef(0)

  const load = () => {
    const own = ++newest.current
    // Whoever answers the last picture once more is refused.
    setCaptcha(({ isOff }) => ({ ...none, isOff }))
    fetchCaptcha().then(
      captcha => own === newest.current && setCaptcha(captcha),
      error => {
        if (own !== newest.current) return
        setCaptcha(none)
        onError(error)
      },
    )
  }

  const loadFirst = useEffectEvent(load)
  useEffect(() => {
    loadFirst()
    return () => {
      newest.current++
    }
  }, [])
  return [captcha, load]
}

async function fetchCaptcha(): Promise<Captcha> {
  const { captchaEnabled, img, uuid } = payloadOf(await askPlatform("/captchaImage"))
  const isOff = captchaEnabled === false
  return { uuid: textIn(uuid), image: isOff ? "" : textIn(img), isOff }
}
