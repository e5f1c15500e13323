import { useEffect, useEffectEvent, useRef, useState } from "react"
import { payloadOf, publicPlatformRequest, textIn } from "./public-request.ts"

interface Captcha {
  uuid: string
  /** Base64. Empty if there is no image. */
  image: string
  /** The platform requires no captcha. */
  isOff: boolean
}

const none: Captcha = { uuid: "", image: "", isOff: false }

/** Loads the captcha that is sent with a password. Each one is valid once. */
export function useCaptcha(onError: (error: unknown) => void): [captcha: Captcha, load: () => void] {
  const [captcha, setCaptcha] = useState(none)
  const newest = useRef(0)

  const load = () => {
    const own = ++newest.current
    // Hides the old captcha, which would be rejected the second time.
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
  const { captchaEnabled, img, uuid } = payloadOf(await publicPlatformRequest("/captchaImage"))
  const isOff = captchaEnabled === false
  return { uuid: textIn(uuid), image: isOff ? "" : textIn(img), isOff }
}
