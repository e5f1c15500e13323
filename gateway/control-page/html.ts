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

/** A template tag that escapes all values, except those that it has returned itself. */
export const html = (parts: TemplateStringsArray, ...values: unknown[]) =>
  new Html(String.raw({ raw: parts }, ...values.map(insert)))
