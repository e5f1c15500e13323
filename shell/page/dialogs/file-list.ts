import { escapeHidden } from "../../../common/hidden-characters.ts"
import type { CreateElement } from "../element.ts"
import type { FolderEntry } from "./dialog-messages.ts"
import { formatDate, formatSize } from "./formats.ts"
import { drawIcon } from "./icons.ts"
import { Selection } from "./selection.ts"

interface FileListOptions {
  language: string
  several: boolean
  emptyText: string
  /** Called for a double click or Enter: to enter a folder, or to choose a file. */
  onOpen(entry: FolderEntry): void
  onSelect(entries: FolderEntry[]): void
}

const rowHeight = 28

/**
 * A list of a folder's entries, with the keyboard control of a file manager. Only the visible rows are in the document,
 * since a folder may hold thousands.
 */
export class FileList {
  readonly element: HTMLElement
  #create: CreateElement
  #options: FileListOptions
  #entries: FolderEntry[] = []
  #rows: HTMLElement[] = []
  #rowContainer: HTMLElement
  #selection = new Selection(0)
  #typed = { text: "", at: 0 }

  constructor(create: CreateElement, options: FileListOptions) {
    this.#create = create
    this.#options = options
    this.#rowContainer = create("div")
    this.element = create(
      "div",
      {
        role: "listbox",
        tabIndex: 0,
        ariaMultiSelectable: String(options.several),
        on: {
          keydown: (event: KeyboardEvent) => this.#press(event),
          click: (event: MouseEvent) => this.#click(event),
          dblclick: (event: MouseEvent) => this.#open(this.#rowOf(event)),
          scroll: () => this.#draw(),
        },
      },
      this.#rowContainer,
    )
  }

  get selected(): FolderEntry[] {
    return this.#selection.indices.map(index => this.#entries[index]!)
  }

  show(entries: FolderEntry[], selected = ""): void {
    this.#entries = entries
    this.#rows = []
    this.#rowContainer.style.height = `${entries.length * rowHeight}px`
    this.element.scrollTop = 0
    this.#selection = new Selection(entries.length)
    this.#select(entries.findIndex(({ name }) => name === selected))
  }

  selectNone(): void {
    this.#select(-1)
  }

  #draw(): void {
    const first = Math.floor(this.element.scrollTop / rowHeight)
    const end = Math.min(first + Math.ceil(screen.height / rowHeight), this.#entries.length)
    const rows = Array.from({ length: Math.max(end - first, 0) }, (_, row) => this.#row(first + row))
    this.#rowContainer.replaceChildren(...rows)
    if (!this.#entries.length) this.#rowContainer.append(this.#create("p", {}, this.#options.emptyText))
  }

  #row(index: number): HTMLElement {
    this.#rows[index] ??= this.#drawRow(this.#entries[index]!, index)
    const row = this.#rows[index]
    row.ariaSelected = String(this.#selection.has(index))
    return row
  }

  #drawRow({ name, isFolder, modified, size }: FolderEntry, index: number): HTMLElement {
    const { language } = this.#options
    const shownName = escapeHidden(name)
    const row = this.#create(
      "div",
      {
        role: "option",
        id: `entry-${index}`,
        title: shownName,
        ariaPosInSet: String(index + 1),
        ariaSetSize: String(this.#entries.length),
      },
      drawIcon(this.element.ownerDocument, isFolder ? "folder" : "file"),
      this.#create("span", {}, shownName),
      this.#create("span", {}, formatDate(modified, language)),
      this.#create("span", {}, isFolder ? "" : formatSize(size, language)),
    )
    row.style.top = `${index * rowHeight}px`
    return row
  }

  #rowOf = ({ target }: Event) =>
    this.#rows.indexOf((target as Element).closest("[role=option]") as HTMLElement)

  #click(event: MouseEvent): void {
    const { several } = this.#options
    this.#select(this.#rowOf(event), several && event.shiftKey, several && (event.ctrlKey || event.metaKey))
  }

  #select(index: number, extend = false, toggle = false): void {
    this.#selection.select(index, extend, toggle)
    const { current } = this.#selection
    if (current >= 0) {
      const row = this.#row(current)
      this.#rowContainer.append(row)
      row.scrollIntoView({ block: "nearest" })
    }
    this.#draw()
    this.element.setAttribute("aria-activedescendant", current < 0 ? "" : `entry-${current}`)
    this.#options.onSelect(this.selected)
  }

  #open(index: number): void {
    const entry = this.#entries[index]
    if (entry) this.#options.onOpen(entry)
  }

  #press(event: KeyboardEvent): void {
    const { current } = this.#selection
    const last = this.#entries.length - 1
    const page = Math.floor(this.element.clientHeight / rowHeight) - 1
    const steps: Record<string, number> = {
      ArrowDown: current + 1,
      ArrowUp: current < 0 ? last : current - 1,
      PageDown: current + page,
      PageUp: current - page,
      Home: 0,
      End: last,
    }
    const step = steps[event.key]
    if (step !== undefined) {
      if (last >= 0) this.#select(Math.min(Math.max(step, 0), last), this.#options.several && event.shiftKey)
    } else if (event.key === "Enter" && current >= 0) this.#open(current)
    else if (event.key === "a" && event.ctrlKey && this.#options.several) this.#selectAll(last)
    else if (event.key.length === 1 && !event.ctrlKey && !event.altKey) this.#jump(event)
    else return
    event.preventDefault()
  }

  #selectAll(last: number): void {
    this.#select(0)
    this.#select(last, true)
  }

  /** Selects the first name that begins with the letters that were typed without a long pause. */
  #jump({ key, timeStamp }: KeyboardEvent): void {
    const isNew = timeStamp - this.#typed.at > 800
    this.#typed = { text: (isNew ? "" : this.#typed.text) + key.toLowerCase(), at: timeStamp }
    const found = this.#entries.findIndex(({ name }) => name.toLowerCase().startsWith(this.#typed.text))
    if (found >= 0) this.#select(found)
  }
}
