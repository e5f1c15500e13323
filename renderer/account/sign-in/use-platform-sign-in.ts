import { useEffect, useRef, useState } from "react"
import { toast } from "sonner"
import type { JsonObject } from "../../../common/plain-object.ts"
import { errorMessage } from "../../core/errors.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { inChinese } from "../in-chinese.tsx"
import { apiKeyIn } from "./public-request.ts"

export interface SignIn {
  /** A sign-in is in progress. */
  busy: boolean
  /** The message of the last error. */
  error: string
  clearError: () => void
  /** Shows an error in the form and in a toast. */
  fail: (error: unknown, fallback: string) => void
  /**
   * Signs in with the key that `request` returns, one sign-in at a time and without retries. Resolves with false if it
   * failed.
   */
  signIn: (request: () => JsonObject | Promise<JsonObject>, fallback: string) => Promise<boolean>
}

export function usePlatformSignIn(): SignIn {
  const [error, setError] = useState("")
  const [isWorking, setWorking] = useState(false)
  const validating = usePlatformApiKeyStore(store => store.validating)
  const storeError = usePlatformApiKeyStore(store => store.error)
  const isInProgress = useRef(false)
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
    if (isInProgress.current) return true
    isInProgress.current = true
    setWorking(true)
    setError("")
    try {
      const response = await request()
      // The user has left the page, and signing in would reset the chats.
      if (!isShown.current) return true
      await acceptKey(response)
      toast.success(inChinese("登录成功"))
      return true
    } catch (error) {
      if (isShown.current) fail(error, fallback)
      return false
    } finally {
      isInProgress.current = false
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

async function acceptKey(response: JsonObject): Promise<void> {
  const apiKey = apiKeyIn(response)
  if (!apiKey) throw new Error("未获取到 API Key")
  const accepted = await usePlatformApiKeyStore.getState().acceptLogin(apiKey)
  if (!accepted) throw new Error(usePlatformApiKeyStore.getState().error || "API Key 校验失败")
}
