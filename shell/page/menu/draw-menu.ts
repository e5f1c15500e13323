import { elementsOf } from "../element.ts"
import { styleOverlay } from "../overlay-style/style-overlay.ts"
import type { DrawOverlay } from "../overlay-surface.ts"
import type { MenuAnswer, MenuContent } from "./entries.ts"
import styles from "./menu.css?raw"
import { drawList } from "./menu-list.ts"
import { enter, isInBar, move, moveToEnd, moveToLetter, parentOf, submenuOf } from "./menu-moves.ts"

/** Draws the menu bar, or a menu at a position. It closes after a choice, or when the user does something else. */
export const drawMenu: DrawOverlay = ({ document, close }, { entries, at }: MenuContent) => {
  styleOverlay(document, styles)
  const answer = (answer: MenuAnswer) => close(answer)
  const choose = (chosen: number[]) => answer({ chosen })
  const bar = drawList(elementsOf(document), entries, choose, at ? "menu" : "menubar")
  document.body.append(bar)
  if (at) place(bar, at)
  const focused = () => document.activeElement!

  /** Closes submenus that don't lead to the focused entry. In the bar, the next menu opens if one was open. */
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

  document.defaultView!.addEventListener("blur", () => answer({}))
  // Not on "keydown": the page would take the "keyup" that follows as a request to open the menu again.
  document.addEventListener("keyup", ({ key }) => key === "Alt" && answer({}))

  moveToEnd(bar.querySelector("button")!, 0)
  return undefined
}

/** Positions the menu so that all of it is inside the window. */
function place(menu: HTMLElement, { x, y }: { x: number; y: number }): void {
  menu.style.left = `${Math.min(x, innerWidth - menu.offsetWidth - 4)}px`
  menu.style.top = `${Math.min(y, innerHeight - menu.offsetHeight - 4)}px`
}
