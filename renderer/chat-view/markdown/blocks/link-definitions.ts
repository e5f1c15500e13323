import type { Association } from "mdast"
import { createNodeFinder } from "./find-nodes.ts"

/** A link definition, such as "[manual]: https://…". The whole text can use the name, also above the definition. */
export interface LinkDefinition {
  name: string
  url: string
  source: string
}

export const linkNameOf = ({ label, identifier }: Association) => (label ?? identifier).toLowerCase()

const findDefinitions = createNodeFinder("definition")

/**
 * Closes a title that is still being written. Otherwise, the definition would be invalid until the title is complete.
 */
const closeTitle = (block: string) => block.replace(/\]: *\S+ +"[^"\n]*$/, line => `${line}"`)

export const findLinkDefinitions = (blocks: readonly string[]): LinkDefinition[] =>
  blocks
    .filter(block => block.includes("]:"))
    .flatMap(block => findDefinitions(closeTitle(block)))
    .map(node => ({ name: linkNameOf(node), url: node.url, source: node.source }))

/** Returns the link definitions that a block needs to be rendered apart from the rest of its text. */
export function linkDefinitionsFor(block: string, linkDefinitions: readonly LinkDefinition[]): string {
  if (linkDefinitions.length === 0 || !block.includes("[")) return ""
  const words = block.toLowerCase()
  return linkDefinitions
    .filter(({ name, source }) => words.includes(`[${name}]`) && !block.includes(source))
    .map(({ source }) => source)
    .join("\n")
}
