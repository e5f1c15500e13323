/**
 * Finds the paths of dropped and picked files. Only the main process can do that, and it takes a moment. So the event
 * is held back and dispatched again when the paths are known: the page then gets them synchronously.
 */
export class FilePaths {
  #requestPaths: (id: number) => void
  #paths = new WeakMap<File, string>()
  #held = new Map<number, { files: File[]; resume: () => void }>()
  #redispatched = new WeakSet<Event>()
  #lastId = 0

  constructor(requestPaths: (id: number) => void) {
    this.#requestPaths = requestPaths
    addEventListener("drop", event => this.#holdDrop(event, event.dataTransfer), true)
    // A folder on the clipboard has no content that could be pasted. The page gets it as a drop at the same place.
    addEventListener(
      "paste",
      event => hasFolder(event.clipboardData) && this.#holdDrop(event, event.clipboardData),
      true,
    )
    for (const name of ["input", "change"]) addEventListener(name, event => this.#holdPick(event), true)
    this.#watchDetachedInputs()
  }

  pathOf = (file: unknown): string => (file instanceof File && this.#paths.get(file)) || ""

  takeFiles = (id: number): File[] => this.#held.get(id)?.files ?? []

  receive(id: number, paths: string[]): void {
    const held = this.#held.get(id)
    this.#held.delete(id)
    held?.files.forEach((file, index) => {
      this.#paths.set(file, paths[index] ?? "")
    })
    held?.resume()
  }

  #hold(event: Event, files: File[], resume: () => void): void {
    event.preventDefault()
    event.stopImmediatePropagation()
    const id = ++this.#lastId
    this.#held.set(id, { files, resume })
    this.#requestPaths(id)
  }

  #dispatch(target: EventTarget, event: Event): void {
    this.#redispatched.add(event)
    target.dispatchEvent(event)
  }

  #holdDrop(event: DragEvent | ClipboardEvent, brought: DataTransfer | null): void {
    const files = [...(brought?.files ?? [])]
    const target = event.composedPath()[0]
    if (this.#redispatched.has(event) || !files.length || !target) return
    // The original event loses its data after its dispatch. The `File` objects stay the same.
    const dataTransfer = new DataTransfer()
    for (const type of brought!.types) {
      if (type !== "Files") dataTransfer.setData(type, brought!.getData(type))
    }
    for (const file of files) dataTransfer.items.add(file)
    this.#hold(event, files, () =>
      this.#dispatch(
        target,
        new DragEvent("drop", {
          ...(event instanceof DragEvent && mouseOf(event)),
          ...{ dataTransfer, bubbles: true, cancelable: true, composed: true },
        }),
      ),
    )
  }

  #holdPick(event: Event): void {
    const input = event.composedPath()[0]
    if (this.#redispatched.has(event) || !(input instanceof HTMLInputElement) || input.type !== "file") return
    const files = [...(input.files ?? [])]
    if (!files.length) return
    // The browser fires "input" right before "change". Both are dispatched again together.
    if (event.type === "input") {
      event.stopImmediatePropagation()
      return
    }
    this.#hold(event, files, () => {
      this.#dispatch(input, new Event("input", { bubbles: true, composed: true }))
      this.#dispatch(input, new Event("change", { bubbles: true }))
    })
  }

  /** Covers file inputs that a script opens outside the document. Their events don't reach the window's listeners. */
  #watchDetachedInputs(): void {
    const watch = (input: HTMLInputElement) => {
      if (input.type !== "file" || input.isConnected) return
      for (const name of ["input", "change"]) input.addEventListener(name, this.#holdDetached, true)
    }
    const { click } = HTMLElement.prototype
    const { showPicker } = HTMLInputElement.prototype
    HTMLInputElement.prototype.click = function () {
      watch(this)
      click.call(this)
    }
    HTMLInputElement.prototype.showPicker = function () {
      watch(this)
      showPicker.call(this)
    }
  }

  #holdDetached = (event: Event): void => this.#holdPick(event)
}

const hasFolder = (data: DataTransfer | null) =>
  [...(data?.items ?? [])].some(item => item.webkitGetAsEntry()?.isDirectory)

function mouseOf(event: DragEvent): DragEventInit {
  const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event
  return { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey }
}
