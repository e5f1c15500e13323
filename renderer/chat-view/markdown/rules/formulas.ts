import type { CompileContext } from "mdast-util-from-markdown"
import { content } from "micromark-core-commonmark"
import type { Code, Construct, Extension, State, Token, TokenType } from "micromark-util-types"
import type { Processor } from "unified"
import { type FoundFormula, findDisplayFormula, findFormula } from "./find-formula.ts"

declare module "micromark-util-types" {
  interface TokenTypeMap {
    formula: "formula"
    displayFormula: "displayFormula"
    unfinishedFormula: "unfinishedFormula"
    formulaText: "formulaText"
  }
}

const dollar = 36
const backslash = 92

const isLineEnd = (code: Code) => code === null || code < -2

/**
 * Creates a rule of the parser. It reads the formula that `find` returns, unless the paragraph, list item or quotation
 * ends before it. `textAfter` is the rule for what follows the formula in its last line.
 */
const createRule = (
  find: (position: number) => FoundFormula | undefined,
  textAfter?: Construct,
): Construct => ({
  // No line of a formula begins a list or quotation, as "+ x" and "> 0" would.
  concrete: true,
  tokenize(effects, ok, nok) {
    const { interrupt } = this
    const position = () => this.now().offset
    /** Reads the text of one line up to `end`. */
    const readText = (
      type: TokenType,
      end: number,
      next: State,
      fields?: { contentType: "content" },
    ): State => {
      const read: State = code => {
        if (position() < end && !isLineEnd(code)) {
          effects.consume(code)
          return read
        }
        effects.exit(type)
        return next(code)
      }
      return code => {
        effects.enter(type, fields)
        return read(code)
      }
    }
    return first => {
      const found = find(position())
      if (!found) return nok(first)
      const formula: State = code => {
        effects.enter(found.type)
        return line(code)
      }
      const line: State = code => {
        // The first line is enough to end the paragraph above (`interrupt`). If that belongs to a list item, the parser
        // would take further lines for the item's text, or for new items, such as "+ x".
        if (position() >= found.end || (interrupt && isLineEnd(code))) {
          effects.exit(found.type)
          const isDone = !textAfter || isLineEnd(code) || interrupt
          return isDone ? ok(code) : effects.attempt(textAfter, ok, nok)(code)
        }
        if (code === null) return nok(code)
        if (!isLineEnd(code)) return readText("formulaText", found.end, line)(code)
        // Of a token called "lineEnding", the parser would make another line break behind the formula.
        effects.enter("formulaText")
        effects.consume(code)
        effects.exit("formulaText")
        return line
      }
      if (position() === found.start) return formula(first)
      // The parser makes a paragraph of such a token.
      effects.enter("content")
      const textBefore: State = code => {
        effects.exit("content")
        return formula(code)
      }
      return readText("chunkContent", found.start, textBefore, { contentType: "content" })(first)
    }
  },
})

/**
 * Adds a formula to the parsed text: as code, since the component for code renders it. A comma or full stop behind its
 * last mark becomes a part of it.
 */
function addFormula(this: CompileContext, token: Token): undefined {
  const value = this.sliceSerialize(token)
    .replace(/^(?:\$\$?|\\.)/, "")
    .replace(/(?:(?<!(?<!\\)\\)\$+|\\[)\]])([.,;:]?)\s*$/, "$1")
  const data = {
    hProperties: { className: ["language-math", token.type] },
    hChildren: [{ type: "text" as const, value }],
  }
  this.enter({ type: "inlineCode", value, data }, token)
  this.exit(token)
}

/**
 * The text that is parsed. The parser shows a rule only the current line, but a formula needs an end. Parsing never
 * pauses, so no other text can take its place meanwhile.
 */
let text = ""

const withinText = createRule(position => findFormula(text, position))
const createExtension = (isGrowing: boolean): Extension => ({
  text: { [dollar]: withinText, [backslash]: withinText },
  flow: { null: createRule(position => findDisplayFormula(text, position, isGrowing), content) },
})
const extensions = { complete: createExtension(false), growing: createExtension(true) }

/**
 * Teaches the parser the formulas "$x$", "$$x$$", "\(x\)" and "\[x\]". If the text `isGrowing`, its last formula needs
 * no end.
 */
export function remarkFormulas(this: Processor, { isGrowing = false } = {}): void {
  const parse = this.parser!
  this.parser = (document, file) => {
    // The parser doesn't count a byte order mark (BOM).
    text = document.replace(/^\uFEFF/, "")
    return parse(text, file)
  }
  const data = this.data()
  data.micromarkExtensions ??= []
  data.micromarkExtensions.push(isGrowing ? extensions.growing : extensions.complete)
  data.fromMarkdownExtensions ??= []
  data.fromMarkdownExtensions.push({
    enter: { formula: addFormula, displayFormula: addFormula, unfinishedFormula: addFormula },
  })
}
