import type { CreateElement } from "../element.ts"
import type { FileDialogAction, FileDialogContent } from "./dialog-messages.ts"
import { drawIcon, type IconName } from "./icons.ts"

/** Returns a listener that calls `run` for the Enter key, unless that ends a text composition. */
export const onEnter = (run: () => void) => ({
  keydown(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.isComposing) return
    event.preventDefault()
    run()
  },
})

interface PathLineEvents {
  sendAction(action: FileDialogAction): void
  onEnter(path: string): void
  onTyping(): void
}

/** Draws the line with the folder's path, which the user can also type. */
export function drawPathLine(
  create: CreateElement,
  { texts, canCreateFolder }: FileDialogContent,
  { sendAction, onEnter: enter, onTyping }: PathLineEvents,
) {
  let shown = ""
  const tool = (icon: IconName, label: string, run: () => void) =>
    create(
      "button",
      { type: "button", className: "plain", title: label, ariaLabel: label, on: { click: run } },
      drawIcon(document, icon),
    )
  const path = create("input", {
    type: "text",
    ariaLabel: texts.folder,
    spellcheck: false,
    on: { ...onEnter(() => enter(path.value)), input: onTyping },
  })
  const opener = tool("newFolder", texts.newFolder, () => newFolder.open())
  const newFolder = drawNewFolder(create, texts, {
    create: name => sendAction({ kind: "create", name }),
    cancel: () => opener.focus(),
  })
  const line = create(
    "div",
    { className: "tools" },
    tool("up", texts.up, () => sendAction({ kind: "go", path: ".." })),
    tool("home", texts.home, () => sendAction({ kind: "go", path: "~" })),
    path,
    canCreateFolder && opener,
  )
  return {
    elements: [line, newFolder.element],
    path,
    /** Shows the folder's path in place of what the user has typed. */
    show(folder = shown) {
      shown = folder
      path.value = folder
      // Shows the end of a long path, which says more.
      path.scrollLeft = path.scrollWidth
      newFolder.close()
    },
  }
}

function drawNewFolder(
  create: CreateElement,
  texts: FileDialogContent["texts"],
  events: { create(name: string): void; cancel(): void },
) {
  const confirm = () => (name.value.trim() ? events.create(name.value.trim()) : name.focus())
  const name = create("input", {
    type: "text",
    placeholder: texts.folderName,
    ariaLabel: texts.folderName,
    spellcheck: false,
    on: onEnter(confirm),
  })
  const element = create(
    "div",
    { className: "tools", hidden: true },
    name,
    create("button", { type: "button", on: { click: confirm } }, texts.create),
  )
  const close = () => {
    element.hidden = true
    name.value = ""
  }
  element.addEventListener("keydown", event => {
    if (event.key !== "Escape") return
    event.preventDefault()
    close()
    events.cancel()
  })
  return {
    element,
    close,
    open() {
      element.hidden = false
      name.focus()
    },
  }
}
