class Html {
  readonly text: string
  constructor(text: string) {
    this.text = text
  }
  toString() {
    return this.text
  }
}

const entities: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
}

function escapeValue(value: unknown): string {
  if (Array.isArray(value)) return value.map(escapeValue).join("")
  if (value instanceof Html) return value.text
  if (value === undefined || value === null || value === false) return ""
  return String(value).replace(/[&<>"']/g, sign => entities[sign]!)
}

/**
 * A template tag that escapes all values, except those that it has returned itself. Undefined, null and false are left
 * out, so that `condition && html`…`` works.
 */
export const html = (parts: TemplateStringsArray, ...values: unknown[]) =>
  new Html(String.raw({ raw: parts }, ...values.map(escapeValue)))
