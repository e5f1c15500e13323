/** The key of the row that holds it, as the row's element tells it. Empty for what is in none. */
export function rowKeyOf(node: Node | null | undefined): string {
  const element = node instanceof Element ? node : node?.parentElement
  return element?.closest<HTMLElement>("[data-row]")?.dataset.row ?? ""
}
