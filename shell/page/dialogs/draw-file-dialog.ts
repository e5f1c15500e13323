import { escapeHidden } from "../../../common/hidden-characters.ts"
import type { DrawOverlay } from "../overlay-surface.ts"
import type { FileDialogAction, FileDialogContent, FileDialogUpdate, FolderEntry } from "./dialog-messages.ts"
import { matchesFilter } from "./entry-filter.ts"
import { drawPathLine, onEnter } from "./file-dialog-tools.ts"
import listStyles from "./file-list.css?raw"
import { FileList } from "./file-list.ts"
import styles from "./files.css?raw"
import { styleDialog } from "./style-dialog.ts"

/** Without "./", a folder with the name "~" would be taken for the home folder. */
const pathOf = ({ name }: FolderEntry) => `./${name}`

/**
 * The dialog that opens files or folders, or names a file to save. The main process reads the disk, and decides what
 * the user's choice leads to.
 */
export const drawFileDialog: DrawOverlay = ({ document, send }, content: FileDialogContent) => {
  const { texts, language, mode, several, filters, title, buttonLabel, fileName } = content
  const sendAction = (action: FileDialogAction) => send(action)
  const cancel = () => sendAction({ kind: "cancel" })
  const create = styleDialog(document, language, styles + listStyles, cancel)
  let entries: FolderEntry[] = []

  const extensions = () => filters[filter.selectedIndex]!.extensions
  const choose = (paths: string[], replace = false) =>
    sendAction({ kind: "choose", folder: pathLine.path.value, paths, extensions: extensions(), replace })
  const confirm = () => {
    if (mode !== "save") choose(list.selected.map(pathOf))
    else if (name.value.trim()) choose([name.value.trim()])
    else name.focus()
  }
  const showEntries = (selected?: string) => {
    const filter = { mode, hiddenToo: hidden.checked, extensions: extensions() }
    list.show(
      entries.filter(entry => matchesFilter(entry, filter)),
      selected,
    )
  }

  const name = create("input", { type: "text", value: fileName, spellcheck: false, on: onEnter(confirm) })
  const pathLine = drawPathLine(create, content, {
    sendAction,
    onEnter: path => (mode === "files" ? choose([]) : sendAction({ kind: "go", path })),
    onTyping: () => list.selectNone(),
  })
  const note = create("div", { className: "note", role: "alert" })
  const list = new FileList(create, {
    language,
    several,
    emptyText: mode === "folders" ? texts.noFolders : texts.empty,
    onOpen(entry) {
      if (entry.isFolder && list.selected.length < 2) sendAction({ kind: "go", path: pathOf(entry) })
      else confirm()
    },
    onSelect([entry]) {
      if (entry) pathLine.show()
      if (entry && !entry.isFolder) name.value = entry.name
    },
  })
  list.element.addEventListener("keydown", ({ key }) => {
    if (key === "Backspace") sendAction({ kind: "go", path: ".." })
  })
  const hidden = create("input", { type: "checkbox", on: { change: () => showEntries() } })
  const filter = create(
    "select",
    { hidden: filters.length < 2 || mode === "folders", on: { change: () => showEntries() } },
    ...filters.map(({ name }) => create("option", {}, name)),
  )
  const button = (label: string, run: () => void, className = "") =>
    create("button", { type: "button", className, on: { click: run } }, label)

  const form = create(
    "form",
    { role: "dialog", ariaModal: "true", ariaLabel: title, tabIndex: -1 },
    create("header", {}, create("h1", {}, title)),
    create(
      "main",
      {},
      mode === "save" && create("label", {}, texts.name, name),
      ...pathLine.elements,
      note,
      list.element,
    ),
    create(
      "footer",
      {},
      create("label", {}, hidden, texts.hiddenFiles),
      filter,
      button(texts.cancel, cancel),
      button(buttonLabel, confirm, "primary"),
    ),
  )
  document.body.append(form)

  const receive = (update: FileDialogUpdate) => {
    note.replaceChildren()
    if (update.kind === "folder") {
      entries = update.entries
      pathLine.show(update.path)
      list.element.ariaLabel = update.path
      showEntries(update.selected)
      if (document.activeElement !== form) list.element.focus()
    } else {
      note.append(create("span", {}, escapeHidden(update.text)))
      if (update.kind === "replace") note.append(button(texts.replace, () => choose([update.path], true)))
    }
  }
  if (mode !== "save") focusInTurn(form, list.element)
  content.start.forEach(receive)
  if (mode === "save") name.select()
  return receive as never
}

/** A screen reader announces the dialog's title, and continues in its list, only if both get the focus in turn. */
function focusInTurn(form: HTMLElement, list: HTMLElement): void {
  form.focus()
  // By then, the browser has reported to the screen reader all changes from a menu that opened the dialog. Without the
  // pause, neither title nor list is announced.
  setTimeout(() => form.ownerDocument.activeElement === form && list.focus(), 1000)
  // A user who knows the dialog needn't wait.
  form.addEventListener("keydown", event => {
    if (event.target !== form) return
    event.stopPropagation()
    list.focus()
    if (!list.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
  })
}
