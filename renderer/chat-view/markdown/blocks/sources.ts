import { createNodeFinder, replaceNodes } from "./find-nodes.ts"
import type { IndependentBlocks } from "./independent-blocks.ts"
import { linkNameOf } from "./link-definitions.ts"

const findNames = createNodeFinder("definition", "linkReference")

/** Escapes the brackets, so that they begin neither a reference nor a formula. */
const escapeBrackets = (source: string) => source.replace("[", "&#91;").replace("]", "&#93;")

const isNumber = (name: string) => /^\d+$/.test(name)

/**
 * Shows lines that Markdown would hide as link definitions: in a reply, "[1]: https://…" is a source, and "[Brandt]:
 * No." is what somebody said. If the text uses names, as in "[the manual][help]", only lines with a number are shown.
 */
export function showSources(text: IndependentBlocks): IndependentBlocks {
  const { blocks, notes, linkDefinitions } = text
  const areNamesUsed = usesNames(text)
  // "[//]: # (Nobody sees this)" is a comment.
  const shown = linkDefinitions.filter(
    ({ name }) => isNumber(name) || (!areNamesUsed && /[\p{L}\p{N}]/u.test(name)),
  )
  if (shown.length === 0) return text

  const names = shown.map(({ name }) => name)
  const links = shown.filter(({ url }) => /^https?:/i.test(url)).map(({ name }) => name)
  const show = (block: string): string => {
    if (!/\]:|\[\d+\]/.test(block)) return block
    return replaceNodes(block, names, findNames, node => {
      const { source } = node
      const name = linkNameOf(node)
      // Removes a hidden definition: below a line that is now text, it would become text, too. `linkDefinitionsFor`
      // adds it to the blocks that need it.
      if (node.type === "definition" && !names.includes(name)) return ""
      // An image with a link needs no number.
      if (!names.includes(name) || source.startsWith("[![")) return source
      if (node.type === "definition" || node.referenceType !== "full") return escapeBrackets(source)
      const words = links.includes(name) ? source : source.slice(1, source.lastIndexOf("]["))
      return `${words} ${escapeBrackets(`[${name}]`)}`
    })
  }
  return {
    blocks: blocks.map(show),
    notes: show(notes),
    linkDefinitions: linkDefinitions.filter(({ name }) => !names.includes(name) || isNumber(name)),
  }
}

function usesNames({ blocks, notes, linkDefinitions }: IndependentBlocks): boolean {
  // The URL may still be incomplete, such as "https:".
  const isUrl = (url: string) => /[/#.]\w/.test(url) || "https://".startsWith(url)
  const named = linkDefinitions.filter(({ name, url }) => !isNumber(name) && isUrl(url))
  const words = named.length > 0 ? [...blocks, notes].join("").toLowerCase() : ""
  return named.some(({ name }) => {
    const definitions = linkDefinitions.filter(definition => definition.name === name)
    return words.split(`[${name}]`).length - 1 > definitions.length
  })
}
