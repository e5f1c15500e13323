import { useCallback, useLayoutEffect, useRef, useState } from "react"
import { watchGestures } from "./scroll-gestures.ts"
import { emitScrollEvent, holdStill, repeatUntilMeasured } from "./scrolling.ts"

/**
 * Pixels. Up to this distance, a view still counts as being at its end, unless the wheel, a key or a touch has scrolled
 * it up.
 */
const nearEnd = 70
const atEnd = 2
const smoothScrollMs = 400

const distanceToEnd = ({ scrollHeight, clientHeight, scrollTop }: HTMLElement) =>
  scrollHeight - clientHeight - scrollTop

const overflows = ({ scrollHeight, clientHeight }: HTMLElement) => scrollHeight > clientHeight

/**
 * Keeps a scrolled element at its end while its content grows, until the user scrolls away. Whenever `resetKey`
 * changes, the element returns to its end.
 */
export function useStickToBottom(resetKey: string) {
  const container = useRef<HTMLElement | null>(null)
  const isScrolledAway = useRef(false)
  /** Set for a moment after the user has expanded something, which must not move away from the pointer. */
  const hasJustExpanded = useRef(false)
  /** Whether the main button is down, on the scroll bar or on text that is being selected. Neither may move then. */
  const isPressed = useRef(false)
  /** Set when the user begins to select text or to scroll up: see `holdStill`. */
  const hold = useRef<AbortController>(null)
  /** The time at which the smooth scroll to the end is over, as `performance.now()` counts it. */
  const smoothScrollUntil = useRef(0)
  /** The `scrollTop` after the last jump to the end. */
  const pinnedAt = useRef(0)
  const [isAtBottom, setAtBottom] = useState(true)

  const setScrolledAway = useCallback((value: boolean) => {
    hold.current?.abort()
    isScrolledAway.current = value
    setAtBottom(!value)
  }, [])

  const pin = useCallback(() => {
    const { current } = container
    const isFree =
      isScrolledAway.current || isPressed.current || performance.now() < smoothScrollUntil.current
    if (!current || isFree) return
    if (hasJustExpanded.current) {
      if (distanceToEnd(current) > atEnd) setScrolledAway(true)
      return
    }
    current.scrollTop = current.scrollHeight
    const { scrollTop } = current
    // Measured rows are often lower than estimated. If that moves the end up, the list has to draw more rows in this
    // frame.
    if (scrollTop < pinnedAt.current) emitScrollEvent(current)
    pinnedAt.current = scrollTop
  }, [setScrolledAway])

  const contentRef = useCallback(
    (content: HTMLElement | null) => {
      if (!content) return
      let height = 0
      const sizes = new ResizeObserver(() => {
        const { current } = container
        const hasShrunk = content.offsetHeight < height
        const isHeld = hold.current?.signal.aborted === false
        height = content.offsetHeight
        // If folding something brings the view to its end, it sticks there again. But a row may also have turned out
        // lower than estimated: that must not pull back a user who has just begun to scroll up.
        if (hasShrunk && !isHeld && current && distanceToEnd(current) <= atEnd) setScrolledAway(false)
        pin()
        requestAnimationFrame(pin)
      })
      sizes.observe(content)
      // When rows are measured, the list gets its new height so late that resize observers are notified only in the
      // next frame.
      const heights = new MutationObserver(pin)
      heights.observe(content, { subtree: true, attributeFilter: ["style"] })
      return () => {
        sizes.disconnect()
        heights.disconnect()
      }
    },
    [pin, setScrolledAway],
  )

  const scrollRef = useCallback(
    (element: HTMLElement | null) => {
      container.current = element
      if (!element) return
      // The composer below grows with its text, which makes this element lower.
      const sizes = new ResizeObserver(pin)
      sizes.observe(element)
      const listeners = new AbortController()
      let position = element.scrollTop
      const release = () => {
        if (!overflows(element)) return
        // The scroll event of the last jump to the end may still be pending. It must not look as if the user had come
        // back.
        position = element.scrollTop
        setScrolledAway(true)
        hold.current = holdStill(element)
      }
      const gestures = {
        onScrollUp: release,
        onPress: (isMainButton: boolean) => {
          isPressed.current = isMainButton
          hold.current?.abort()
          if (isMainButton) hold.current = holdStill(element)
        },
        onRelease: () => {
          if (!isPressed.current) return
          isPressed.current = false
          hold.current?.abort()
          // Much text has arrived meanwhile: a jump to the end would move the selection out of view.
          if (!isScrolledAway.current && distanceToEnd(element) > nearEnd) release()
          else pin()
        },
        onExpand: () => {
          hasJustExpanded.current = true
          // By then, the change has been drawn and measured.
          setTimeout(() => {
            hasJustExpanded.current = false
          }, 50)
        },
      }
      watchGestures(element, gestures, listeners.signal)
      element.addEventListener(
        "scroll",
        ({ isTrusted }) => {
          // `emitScrollEvent` has emitted the event for the list, and the user did nothing.
          if (!isTrusted) return
          const scrolledBy = element.scrollTop - position
          position = element.scrollTop
          const distance = distanceToEnd(element)
          if (performance.now() < smoothScrollUntil.current) return
          if (isScrolledAway.current) {
            if (distance <= atEnd && scrolledBy > 0) setScrolledAway(false)
            return
          }
          if (distance <= nearEnd) return
          // Moving the focus through the buttons by keyboard scrolls as well.
          const isFocusInside = element !== document.activeElement && element.contains(document.activeElement)
          if (scrolledBy < 0 && (isPressed.current || isFocusInside)) release()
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
    [pin, setScrolledAway],
  )

  const scrollToBottom = useCallback(
    (animation: "smooth" | "instant" = "instant") => {
      setScrolledAway(false)
      const { current } = container
      if (!current) return
      // A smooth scroll would have to draw all rows in between.
      const isFar = distanceToEnd(current) > 3 * current.clientHeight
      if (animation === "instant" || isFar) {
        repeatUntilMeasured(current, pin)
        return
      }
      smoothScrollUntil.current = performance.now() + smoothScrollMs
      current.scrollTo({ top: current.scrollHeight, behavior: "smooth" })
      setTimeout(() => {
        smoothScrollUntil.current = 0
        pin()
      }, smoothScrollMs)
    },
    [pin, setScrolledAway],
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: `resetKey` changes with the shown content.
  useLayoutEffect(() => {
    const { current } = container
    setScrolledAway(false)
    if (!current || !overflows(current)) return
    const { style } = current
    style.visibility = "hidden"
    const end = repeatUntilMeasured(current, pin, () => {
      style.visibility = ""
    })
    return () => {
      end()
      style.visibility = ""
    }
  }, [resetKey, pin, setScrolledAway])

  return {
    container,
    scrollRef,
    contentRef,
    scrollToBottom,
    isAtBottom,
    /** To be called before the view is scrolled elsewhere. */
    leaveBottom: useCallback(() => setScrolledAway(true), [setScrolledAway]),
  }
}
