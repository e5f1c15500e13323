import { findNodes, placeOf } from "./parse.ts"
import { remember } from "./remember.ts"

/** "[manual]: https://…", which gives a name to an address: all of the text may use it, also what stands above. */
export interface NamedAddress {
  name: string
  source: string
}

const addressesIn = remember(500, block =>
  findNodes(block, "definition").map(
    (node): NamedAddress => ({
      name: (node.label ?? node.identifier).toLowerCase(),
      source: block.slice(...placeOf(node)),
    }),
  ),
)

export const findAddresses = (blocks: readonly string[]): NamedAddress[] =>
  blocks.flatMap(block => (block.includes("]:") ? addressesIn(block) : []))

/** The lines that a block needs to be drawn apart from the rest of its text. */
export function addressesFor(block: string, addresses: readonly NamedAddress[]): string {
  if (addresses.length === 0 || !block.includes("[")) return ""
  const words = block.toLowerCase()
  return addresses
    .filter(({ name, source }) => words.includes(`[${name}]`) && !block.includes(source))
    .map(({ source }) => source)
    .join("\n")
}
