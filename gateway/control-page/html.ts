class Html {
  readonly text: string
  constructor(text: string) {
    this.text = text
  }
  toString() {
    return this.text
  }
}

const codes: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" }

function insert(value: unknown): string {
  if (Array.isArray(value)) return value.map(insert).join("")
  if (value instanceof Html) return value.text
  return String(value ?? "").replace(/[&<>"']/g, sign => codes[sign]!)
}

/** Marks up text: whatever is put in is shown as it is written, unless it was made here too. */
export const html = (parts: TemplateStringsArray, ...values: unknown[]) =>
  new Html(String.raw({ raw: parts }, ...values.map(insert)))
