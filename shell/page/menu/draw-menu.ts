import { elementCreator } from "../element.ts"
import { styleOverlay } from "../overlay-style/style-overlay.ts"
import type { DrawOverlay } from "../overlay-surface.ts"
import styles from "./menu.css?raw"
import { enterSubmenu, isInBar, move, moveToEnd, moveToLetter, parentOf, submenuOf } from "./menu-focus.ts"
import { drawList } from "./menu-list.ts"
import type { MenuAnswer, MenuContent } from "./menu-messages.ts"

/** Draws the menu bar, or a menu at a position. It closes after a choice, or when the user does something else. */
export const drawMenu: DrawOverlay = ({ document, close }, { entries, at }: MenuContent) => {
  styleOverlay(document, styles)
  const closeWith = (answer: MenuAnswer) => close(answer)
  const choose = (chosen: number[]) => closeWith({ chosen })
  const menu = drawList(elementCreator(document), entries, choose, at ? "menu" : "menubar")
  document.body.append(menu)
  if (at) place(menu, at)
  const focused = () => document.activeElement!

  /** Closes submenus that don't lead to the focused entry. In the bar, the next menu opens if one was open. */
  menu.addEventListener("focusin", () => {
    const wasOpen = menu.querySelector("[aria-expanded=true]")
    for (const button of menu.querySelectorAll("[aria-expanded=true]")) {
      if (button !== focused() && !submenuOf(button)?.contains(focused())) button.ariaExpanded = "false"
    }
    if (wasOpen && isInBar(focused()) && submenuOf(focused())) focused().ariaExpanded = "true"
  })
  menu.addEventListener("pointermove", ({ target }) => {
    const button = (target as Element).closest("button")
    if (button && button !== focused()) button.focus()
    if (button && !isInBar(button) && submenuOf(button)) button.ariaExpanded = "true"
  })
  menu.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest("button")
    if (button && submenuOf(button)) button.ariaExpanded = button.ariaExpanded === "true" ? "false" : "true"
  })
  document.addEventListener("pointerdown", ({ target }) => {
    if (!menu.contains(target as Node)) closeWith({})
  })

  /** Moves the focus to the next or the previous menu of the bar, from any depth. */
  const moveInBar = (step: 1 | -1) => {
    let top = focused()
    for (let parent = parentOf(top); parent; parent = parentOf(top)) top = parent
    move(top, step)
  }
  const moves: Record<string, () => void> = {
    ArrowDown: () => (isInBar(focused()) ? enterSubmenu(focused()) : move(focused(), 1)),
    ArrowUp: () => (isInBar(focused()) ? enterSubmenu(focused()) : move(focused(), -1)),
    ArrowRight: () => (!isInBar(focused()) && submenuOf(focused()) ? enterSubmenu(focused()) : moveInBar(1)),
    ArrowLeft: () => {
      const parent = parentOf(focused())
      if (parent && !isInBar(parent)) parent.focus()
      else moveInBar(-1)
    },
    Home: () => moveToEnd(focused(), 0),
    End: () => moveToEnd(focused(), -1),
    Escape: () => {
      const parent = parentOf(focused())
      if (!parent) return closeWith({})
      parent.focus()
      parent.ariaExpanded = "false"
    },
    Enter: () => (submenuOf(focused()) ? enterSubmenu(focused()) : (focused() as HTMLElement).click()),
    F10: () => closeWith({}),
  }
  moves[" "] = moves.Enter!
  document.addEventListener("keydown", event => {
    const { key } = event
    event.preventDefault()
    if (moves[key]) moves[key]()
    else if (key.length === 1) moveToLetter(focused(), key)
  })

  document.defaultView!.addEventListener("blur", () => closeWith({}))
  // Not on "keydown": the page would take the "keyup" that follows as a request to open the menu again.
  document.addEventListener("keyup", ({ key }) => key === "Alt" && closeWith({}))

  moveToEnd(menu.querySelector("button")!, 0)
  return undefined
}

/** Positions the menu so that all of it is inside the window. */
function place(menu: HTMLElement, { x, y }: { x: number; y: number }): void {
  menu.style.left = `${Math.min(x, innerWidth - menu.offsetWidth - 4)}px`
  menu.style.top = `${Math.min(y, innerHeight - menu.offsetHeight - 4)}px`
}
