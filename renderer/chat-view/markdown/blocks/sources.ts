import { nameOf } from "./addresses.ts"
import type { IndependentBlocks } from "./independent-blocks.ts"
import { finder, rewrite } from "./parse.ts"

const findNames = finder("definition", "linkReference")

/** As signs of their own, brackets begin neither a name nor a formula. */
const asWords = (source: string) => source.replace("[", "&#91;").replace("]", "&#93;")

const isNumber = (name: string) => /^\d+$/.test(name)

/**
 * Markdown hides "[1]: https://…" and "[Brandt]: No." as names of addresses. In an answer they are a source, and what
 * somebody said, unless its words use such names: "[the manual][help]".
 */
export function showSources(text: IndependentBlocks): IndependentBlocks {
  const { blocks, notes, addresses } = text
  const areNamesUsed = usesNames(text)
  // "[//]: # (Nobody sees this)" is a remark.
  const shown = addresses.filter(
    ({ name }) => isNumber(name) || (!areNamesUsed && /[\p{L}\p{N}]/u.test(name)),
  )
  if (shown.length === 0) return text

  const names = shown.map(({ name }) => name)
  const links = shown.filter(({ url }) => /^https?:/i.test(url)).map(({ name }) => name)
  const show = (block: string): string => {
    if (!/\]:|\[\d+\]/.test(block)) return block
    return rewrite(block, names, findNames, node => {
      const { source } = node
      const name = nameOf(node)
      // It would be a line of the words that now stand above it. Who needs it is told.
      if (node.type === "definition" && !names.includes(name)) return ""
      // A picture that leads somewhere needs no number.
      if (!names.includes(name) || source.startsWith("[![")) return source
      if (node.type === "definition" || node.referenceType !== "full") return asWords(source)
      const words = links.includes(name) ? source : source.slice(1, source.lastIndexOf("]["))
      return `${words} ${asWords(`[${name}]`)}`
    })
  }
  return {
    blocks: blocks.map(show),
    notes: show(notes),
    addresses: addresses.filter(({ name }) => !names.includes(name) || isNumber(name)),
  }
}

function usesNames({ blocks, notes, addresses }: IndependentBlocks): boolean {
  // "https://" may still be on its way.
  const isAddress = (url: string) => /[/#.]\w/.test(url) || "https://".startsWith(url)
  const named = addresses.filter(({ name, url }) => !isNumber(name) && isAddress(url))
  const words = named.length > 0 ? [...blocks, notes].join("").toLowerCase() : ""
  return named.some(({ name }) => {
    const told = addresses.filter(address => address.name === name)
    return words.split(`[${name}]`).length - 1 > told.length
  })
}
