import type { CreateElement } from "../element.ts"
import type { FileDialogContent, FileDialogWish } from "./contents.ts"
import { drawIcon, type IconName } from "./icons.ts"

export const onEnter = (run: () => void) => ({
  keydown(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.isComposing) return
    event.preventDefault()
    run()
  },
})

/** The line with the folder's path, which can be typed too. */
export function drawPathLine(
  create: CreateElement,
  { words, mode, canCreateFolder }: FileDialogContent,
  wish: (wish: FileDialogWish) => void,
  choose: (paths: string[]) => void,
) {
  const tool = (icon: IconName, label: string, run: () => void) =>
    create(
      "button",
      { type: "button", className: "plain", title: label, ariaLabel: label, on: { click: run } },
      drawIcon(document, icon),
    )
  const goTo = () => (mode === "files" ? choose([path.value]) : wish({ kind: "go", path: path.value }))
  const path = create("input", {
    type: "text",
    ariaLabel: words.folder,
    spellcheck: false,
    on: onEnter(goTo),
  })
  const newFolder = drawNewFolder(create, words, name => wish({ kind: "create", name }))
  const line = create(
    "div",
    { className: "tools" },
    tool("up", words.up, () => wish({ kind: "go", path: ".." })),
    tool("home", words.home, () => wish({ kind: "go", path: "~" })),
    path,
    canCreateFolder && tool("newFolder", words.newFolder, newFolder.open),
  )
  return {
    elements: [line, newFolder.element],
    show(folder: string) {
      path.value = folder
      newFolder.close()
    },
  }
}

function drawNewFolder(
  create: CreateElement,
  words: FileDialogContent["words"],
  createFolder: (name: string) => void,
) {
  const confirm = () => (name.value.trim() ? createFolder(name.value.trim()) : name.focus())
  const name = create("input", {
    type: "text",
    placeholder: words.folderName,
    ariaLabel: words.folderName,
    spellcheck: false,
    on: onEnter(confirm),
  })
  const element = create(
    "div",
    { className: "tools", hidden: true },
    name,
    create("button", { type: "button", on: { click: confirm } }, words.create),
  )
  const close = () => {
    element.hidden = true
    name.value = ""
  }
  element.addEventListener("keydown", event => {
    if (event.key !== "Escape") return
    event.preventDefault()
    close()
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
