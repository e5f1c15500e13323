import { elementsOf } from "../element.ts"
import type { DrawOverlay } from "../overlay.ts"
import { dressOverlay } from "../overlay-look/dress-overlay.ts"
import type { MenuEntry } from "./entries.ts"
import styles from "./menu.css?raw"
import { drawList } from "./menu-list.ts"
import { enter, isInBar, move, moveToEnd, moveToLetter, parentOf, submenuOf } from "./menu-moves.ts"

export type MenuAnswer = { chosen?: number[] }

/** The menu bar. It is there until something is chosen or the user turns away. */
export const drawMenu: DrawOverlay = ({ document, close }, entries: MenuEntry[]) => {
  dressOverlay(document, styles)
  const answer = (answer: MenuAnswer) => close(answer)
  const bar = drawList(elementsOf(document), entries, chosen => answer({ chosen }), "menubar")
  document.body.append(bar)
  const focused = () => document.activeElement!

  /** Only what leads to the focus is open; in the bar the next menu opens by itself once one is. */
  bar.addEventListener("focusin", () => {
    const wasOpen = bar.querySelector("[aria-expanded=true]")
    for (const button of bar.querySelectorAll("[aria-expanded=true]")) {
      if (button !== focused() && !submenuOf(button)?.contains(focused())) button.ariaExpanded = "false"
    }
    if (wasOpen && isInBar(focused()) && submenuOf(focused())) focused().ariaExpanded = "true"
  })
  bar.addEventListener("pointermove", ({ target }) => {
    const button = (target as Element).closest("button")
    if (button && button !== focused()) button.focus()
    if (button && !isInBar(button) && submenuOf(button)) button.ariaExpanded = "true"
  })
  bar.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest("button")
    if (button && submenuOf(button)) button.ariaExpanded = button.ariaExpanded === "true" ? "false" : "true"
  })
  document.addEventListener("pointerdown", ({ target }) => {
    if (!bar.contains(target as Node)) answer({})
  })

  const toBar = (step: 1 | -1) => {
    let top = focused()
    for (let parent = parentOf(top); parent; parent = parentOf(top)) top = parent
    move(top, step)
  }
  const moves: Record<string, () => void> = {
    ArrowDown: () => (isInBar(focused()) ? enter(focused()) : move(focused(), 1)),
    ArrowUp: () => (isInBar(focused()) ? enter(focused()) : move(focused(), -1)),
    ArrowRight: () => (!isInBar(focused()) && submenuOf(focused()) ? enter(focused()) : toBar(1)),
    ArrowLeft: () => {
      const parent = parentOf(focused())
      if (parent && !isInBar(parent)) parent.focus()
      else toBar(-1)
    },
    Home: () => moveToEnd(focused(), 0),
    End: () => moveToEnd(focused(), -1),
    Escape: () => {
      const parent = parentOf(focused())
      if (!parent) return answer({})
      parent.focus()
      parent.ariaExpanded = "false"
    },
    Enter: () => (submenuOf(focused()) ? enter(focused()) : (focused() as HTMLElement).click()),
    F10: () => answer({}),
  }
  moves[" "] = moves.Enter!
  document.addEventListener("keydown", event => {
    const { key } = event
    event.preventDefault()
    if (moves[key]) moves[key]()
    else if (key.length === 1) moveToLetter(focused(), key)
  })

  // Not on the way down: the page would take the way up for another call.
  document.addEventListener("keyup", ({ key }) => key === "Alt" && answer({}))

  moveToEnd(bar.querySelector("button")!, 0)
  return undefined
}
