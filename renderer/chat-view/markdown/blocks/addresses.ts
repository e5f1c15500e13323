import type { Association } from "mdast"
import { finder } from "./parse.ts"

/** "[manual]: https://…", which gives a name to an address: all of the text may use it, also what stands above. */
export interface NamedAddress {
  name: string
  url: string
  source: string
}

export const nameOf = ({ label, identifier }: Association) => (label ?? identifier).toLowerCase()

const findDefinitions = finder("definition")

/** An address would lose its name again for as long as its title is written. */
const closeTitle = (block: string) => block.replace(/\]: *\S+ +"[^"\n]*$/, line => `${line}"`)

export const findAddresses = (blocks: readonly string[]): NamedAddress[] =>
  blocks
    .filter(block => block.includes("]:"))
    .flatMap(block => findDefinitions(closeTitle(block)))
    .map(node => ({ name: nameOf(node), url: node.url, source: node.source }))

/** The lines that a block needs to be drawn apart from the rest of its text. */
export function addressesFor(block: string, addresses: readonly NamedAddress[]): string {
  if (addresses.length === 0 || !block.includes("[")) return ""
  const words = block.toLowerCase()
  return addresses
    .filter(({ name, source }) => words.includes(`[${name}]`) && !block.includes(source))
    .map(({ source }) => source)
    .join("\n")
}
