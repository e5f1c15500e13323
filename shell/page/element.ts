type Properties = Record<string, unknown> & { on?: Record<string, (event: never) => void> }

/** Returns a function that creates elements. Texts are never parsed as HTML. */
export function elementCreator(document: Document) {
  return <K extends keyof HTMLElementTagNameMap>(
    name: K,
    { on = {}, ...properties }: Properties = {},
    ...children: (Node | string | false | undefined)[]
  ): HTMLElementTagNameMap[K] => {
    const element = document.createElement(name)
    for (const [property, value] of Object.entries(properties)) {
      if (value === undefined) continue
      if (property in element) Object.assign(element, { [property]: value })
      else element.setAttribute(property, String(value))
    }
    for (const [type, listener] of Object.entries(on))
      element.addEventListener(type, listener as EventListener)
    element.append(...children.filter(child => child !== false && child !== undefined))
    return element
  }
}

export type CreateElement = ReturnType<typeof elementCreator>
