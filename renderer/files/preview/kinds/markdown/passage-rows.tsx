import { MarkdownText } from "../../../../chat-view/markdown/markdown-text.tsx"
import { elements } from "./elements.tsx"
import type { Passage } from "./passages.ts"

/** Finds a passage again while it is out of view. */
export const passageKey = (row: number): string => `passage-${row}`

/** Notes are typed line by line, and a file's lines may end anywhere. */
const noteElements = { ...elements }

/** The rows of a `Virtualizer`, which takes them only as its own children. `first` counts those above them. */
export const passageRows = (passages: Passage[], { first = 0, isNote = false } = {}) =>
  passages.map(({ text, addresses, isPlain }, index) => (
    <div
      // biome-ignore lint/suspicious/noArrayIndexKey: passages have no other name.
      key={index}
      data-row={passageKey(first + index)}
      className={index ? "markdown continued" : "markdown"}
    >
      {isPlain ? (
        <div className="whitespace-pre-wrap wrap-anywhere">{text}</div>
      ) : (
        <MarkdownText
          text={text}
          addresses={addresses}
          elements={isNote ? noteElements : elements}
          keepsLines={isNote}
        />
      )}
    </div>
  ))
