import { useCallback, useEffect, useRef } from "react"

/**
 * A message can be given before its chat is able to take it. The answer waits for that moment: false when it won't
 * come, or the user has gone to another chat meanwhile.
 */
export function useReadyChat(sessionKey: string, isReady: boolean, isHopeless: boolean) {
  const waiting = useRef<((isReady: boolean) => void)[]>([])
  const settle = useCallback((answer: boolean) => {
    for (const resolve of waiting.current.splice(0)) resolve(answer)
  }, [])

  useEffect(() => {
    if (isReady || isHopeless) settle(isReady)
  }, [isReady, isHopeless, settle])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is what is left.
  useEffect(() => () => settle(false), [sessionKey, settle])

  return () => new Promise<boolean>(resolve => waiting.current.push(resolve))
}
