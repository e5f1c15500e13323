import { useEffect, useRef, useState } from "react"
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { inChinese } from "../in-chinese.tsx"
import { apiKeyIn, type Fields } from "./ask-platform.ts"

export interface SignIn {
  /** A sign-in is on its way. */
  busy: boolean
  /** What went wrong last. */
  error: string
  clearError: () => void
  /** Tells what went wrong. */
  fail: (error: unknown, fallback: string) => void
  /** Signs in with the key that the platform answers. One at a time, and never twice by itself. Answers whether it worked. */
  signIn: (request: () => Fields | Promise<Fields>, fallback: string) => Promise<boolean>
}

export function useSignIn(): SignIn {
  const [error, setError] = useState("")
  const [isWorking, setWorking] = useState(false)
  const validating = usePlatformApiKeyStore(store => store.validating)
  const storeError = usePlatformApiKeyStore(store => store.error)
  const isUnderWay = useRef(false)
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const fail: SignIn["fail"] = (error, fallback) => {
    const text = errorMessage(error) || fallback
    setError(text)
    toast.error(inChinese(text))
  }

  const signIn: SignIn["signIn"] = async (request, fallback) => {
    if (isUnderWay.current) return true
    isUnderWay.current = true
    setWorking(true)
    setError("")
    try {
      const answer = await request()
      // Who has gone back meanwhile wants to go on where they were.
      if (!isShown.current) return true
      await acceptKey(answer)
      toast.success(inChinese("登录成功"))
      return true
    } catch (error) {
      if (isShown.current) fail(error, fallback)
      return false
    } finally {
      isUnderWay.current = false
      setWorking(false)
    }
  }

  return {
    busy: isWorking || validating,
    error: error || (storeError ?? ""),
    clearError: () => {
      setError("")
      usePlatformApiKeyStore.setState({ error: null })
    },
    fail,
    signIn,
  }
}

async function acceptKey(answer: Fields): Promise<void> {
  const apiKey = apiKeyIn(answer)
  if (!apiKey) throw new Error("未获取到 API Key")
  const accepted = await usePlatformApiKeyStore.getState().acceptLogin(apiKey)
  if (!accepted) throw new Error(usePlatformApiKeyStore.getState().error || "API Key 校验失败")
}
