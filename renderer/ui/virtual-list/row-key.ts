/** Returns the key of the row that contains the node, or an empty text if none does. */
export function rowKeyOf(node: Node | null | undefined): string {
  const element = node instanceof Element ? node : node?.parentElement
  return element?.closest<HTMLElement>("[data-row]")?.dataset.row ?? ""
}
