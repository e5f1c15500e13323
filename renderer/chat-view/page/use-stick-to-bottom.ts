import { useCallback, useLayoutEffect, useRef, useState } from "react"
import { watchGestures } from "./scroll-gestures.ts"
import { holdStill, tellScrolled, waitUntilSettled } from "./scrolling.ts"

/** Nearer to the end than this, the view counts as being there. */
const nearEnd = 70
const atEnd = 2
const glideMs = 400

const distanceToEnd = ({ scrollHeight, clientHeight, scrollTop }: HTMLElement) =>
  scrollHeight - clientHeight - scrollTop

const overflows = ({ scrollHeight, clientHeight }: HTMLElement) => scrollHeight > clientHeight

/**
 * Keeps a scrolled element at its end while the content grows, until the user goes elsewhere. It begins at the end
 * again whenever `resetKey` changes.
 */
export function useStickToBottom(resetKey: string) {
  const container = useRef<HTMLElement | null>(null)
  const escaped = useRef(false)
  /** The user has just opened something: it must not move under the pointer. */
  const opened = useRef(false)
  /** The pointer is down, on the scroll bar or on text that is being selected: it must not move either. */
  const isPressed = useRef(false)
  /** The user has just begun to select or to scroll up. */
  const hold = useRef<AbortController>(null)
  /** A smooth way to the end is under way. */
  const glidingUntil = useRef(0)
  const pinnedAt = useRef(0)
  const [isAtBottom, setAtBottom] = useState(true)

  const setEscaped = useCallback((value: boolean) => {
    hold.current?.abort()
    escaped.current = value
    setAtBottom(!value)
  }, [])

  const pin = useCallback(() => {
    const { current } = container
    const isFree = escaped.current || isPressed.current || performance.now() < glidingUntil.current
    if (!current || isFree) return
    if (opened.current) {
      if (distanceToEnd(current) > atEnd) setEscaped(true)
      return
    }
    current.scrollTop = current.scrollHeight
    const { scrollTop } = current
    // New rows are often lower than they were thought to be.
    if (scrollTop < pinnedAt.current) tellScrolled(current)
    pinnedAt.current = scrollTop
  }, [setEscaped])

  const contentRef = useCallback(
    (content: HTMLElement | null) => {
      if (!content) return
      let height = 0
      const sizes = new ResizeObserver(() => {
        const { current } = container
        const hasShrunk = content.offsetHeight < height
        const isHeld = hold.current?.signal.aborted === false
        height = content.offsetHeight
        // Nothing may be left below the view when something was folded. But a row that was lower than it was thought
        // to be is no reason to fetch back somebody who has just begun to scroll up.
        if (hasShrunk && !isHeld && current && distanceToEnd(current) <= atEnd) setEscaped(false)
        pin()
        requestAnimationFrame(pin)
      })
      sizes.observe(content)
      // Rows that are measured give the list its height so late that its size is told only in the next frame.
      const heights = new MutationObserver(pin)
      heights.observe(content, { subtree: true, attributeFilter: ["style"] })
      return () => {
        sizes.disconnect()
        heights.disconnect()
      }
    },
    [pin, setEscaped],
  )

  const scrollRef = useCallback(
    (element: HTMLElement | null) => {
      container.current = element
      if (!element) return
      // The message field below takes the room that it needs.
      const sizes = new ResizeObserver(pin)
      sizes.observe(element)
      const listeners = new AbortController()
      let position = element.scrollTop
      const release = () => {
        if (!overflows(element)) return
        // The way to the end may still be told: it is not the user coming back.
        position = element.scrollTop
        setEscaped(true)
        hold.current = holdStill(element)
      }
      const gestures = {
        onScrollUp: release,
        onPress: (isMainButton: boolean) => {
          isPressed.current = isMainButton
          hold.current?.abort()
          if (isMainButton) hold.current = holdStill(element)
        },
        onLetGo: () => {
          if (!isPressed.current) return
          isPressed.current = false
          hold.current?.abort()
          // Much has come meanwhile, and what was selected would be gone.
          if (!escaped.current && distanceToEnd(element) > nearEnd) release()
          else pin()
        },
        onOpen: () => {
          opened.current = true
          // By then the change has been drawn and measured.
          setTimeout(() => {
            opened.current = false
          }, 50)
        },
      }
      watchGestures(element, gestures, listeners.signal)
      element.addEventListener(
        "scroll",
        ({ isTrusted }) => {
          // The list was told something, and the user did nothing.
          if (!isTrusted) return
          const way = element.scrollTop - position
          position = element.scrollTop
          const distance = distanceToEnd(element)
          if (performance.now() < glidingUntil.current) return
          if (escaped.current) {
            if (distance <= atEnd && way > 0) setEscaped(false)
            return
          }
          if (distance <= nearEnd) return
          // Going through the buttons by keyboard scrolls as well.
          const isFocusInside = element !== document.activeElement && element.contains(document.activeElement)
          if (way < 0 && (isPressed.current || isFocusInside)) release()
          else pin()
        },
        { passive: true, signal: listeners.signal },
      )
      return () => {
        sizes.disconnect()
        listeners.abort()
        hold.current?.abort()
        container.current = null
      }
    },
    [pin, setEscaped],
  )

  const scrollToBottom = useCallback(
    (animation: "smooth" | "instant" = "instant") => {
      setEscaped(false)
      const { current } = container
      if (!current) return
      // All that lies between would have to be drawn.
      const isFar = distanceToEnd(current) > 3 * current.clientHeight
      if (animation === "instant" || isFar) {
        waitUntilSettled(current, pin)
        return
      }
      glidingUntil.current = performance.now() + glideMs
      current.scrollTo({ top: current.scrollHeight, behavior: "smooth" })
      setTimeout(() => {
        glidingUntil.current = 0
        pin()
      }, glideMs)
    },
    [pin, setEscaped],
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: another key shows other content.
  useLayoutEffect(() => {
    const { current } = container
    setEscaped(false)
    if (!current || !overflows(current)) return
    const { style } = current
    style.visibility = "hidden"
    const end = waitUntilSettled(current, pin, () => {
      style.visibility = ""
    })
    return () => {
      end()
      style.visibility = ""
    }
  }, [resetKey, pin, setEscaped])

  return {
    container,
    scrollRef,
    contentRef,
    scrollToBottom,
    isAtBottom,
    /** Before the view is taken elsewhere. */
    leaveBottom: useCallback(() => setEscaped(true), [setEscaped]),
  }
}
