import { MarkdownText } from "../../../../chat-view/markdown/markdown-text.tsx"
import { fileElements } from "./file-elements.tsx"
import type { Passage } from "./passages.ts"

/** Returns the key that identifies a passage even while it is out of view. */
export const passageKey = (row: number): string => `passage-${row}`

/**
 * Notes keep their line breaks, while the lines of a file can end anywhere. `MarkdownText` caches its results by this
 * object, so notes need one of their own.
 */
const noteElements = { ...fileElements }

/** Returns the rows of a `Virtualizer`, which must be its direct children. `first` is the number of rows above them. */
export const passageRows = (passages: Passage[], { first = 0, isNote = false } = {}) =>
  passages.map(({ text, linkDefinitions, isPlain }, index) => (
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
          linkDefinitions={linkDefinitions}
          elements={isNote ? noteElements : fileElements}
          keepsLines={isNote}
        />
      )}
    </div>
  ))
