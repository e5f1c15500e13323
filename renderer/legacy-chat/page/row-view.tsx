/*
 * Turns one transcript row into markup: a frame with the right distance to the row above, an
 * optional agent mark, and the content. The `kind` of the content decides which component draws it
 * and also affects the spacing. Clicks on files leave the row through two handlers: attachments of
 * a message go to `openMessageFile`, generated files to `openChange`.
 */
import { memo } from "react"
import { AgentMark } from "../../chat-view/transcript/agent-mark.tsx"
import { isSameRow } from "../../chat-view/transcript/is-same-row.ts"
import { NoteLine } from "../../chat-view/transcript/note-line.tsx"
import { RowFrame } from "../../chat-view/transcript/row-frame.tsx"
import { useArtifactPanelStore } from "../../files/artifact-panel-store.ts"
import { isHtmlExtension } from "../../files/file-types.ts"
import type { PreviewFile } from "../../files/preview-file.ts"
import { messageKey, type RowContent, type TurnRow } from "../conversation/row-content.ts"
import { AssistantMarkdown } from "../messages/assistant-markdown.tsx"
import { ChatMessageView } from "../messages/chat-message-view.tsx"
import { GeneratedFileCards } from "./generated-file-cards.tsx"
import { IndicatorLine } from "./indicators.tsx"
import { openMessageFile } from "./open-message-file.ts"
import { RunGraph } from "./run-graph.tsx"

export interface ChatRow extends TurnRow {
  /** The index of the message in the chat. */
  index?: number
}

/**
 * Returns the padding class for the top of a row. The first check that applies wins, so their
 * order is part of the result: a user's row gets 24px whatever its content is.
 */
function spaceAbove({ isUser, hasMark, content }: ChatRow): string {
  if (isUser) return "pt-[24px]"
  // Together with the space above the next row, this is the usual distance.
  if (content.kind === "graph" && !content.group && !content.files.length) return "pt-[8px]"
  // Comes before the check for continued content, so a row with a mark gets 20px even if its text
  // continues an earlier piece.
  if (hasMark) return "pt-[20px]"
  // Only texts and messages can continue the piece above, and then they get no extra space. A
  // message without `lastPiece` yields undefined here and gets the usual 12px, as do notes and
  // indicators.
  const isContinued =
    content.kind === "text"
      ? content.isContinued
      : content.kind === "message" && content.lastPiece?.isContinued
  return isContinued ? "" : "pt-[12px]"
}

/** A row of the transcript. If its message has nothing to show, it takes up no space. */
export const ChatRowView = memo(({ row }: { row: ChatRow }) => {
  // `memo` skips a render when `isSameRow` accepts the old and new props. A field that is used
  // here but not compared there would leave an outdated row on the screen.
  const { key, isUser, hasMark, content, index } = row
  // Compares with undefined because 0 is a valid index: the first message gets the id
  // `chat-message-0`.
  const isMessage = content.kind === "message" && index !== undefined
  return (
    <RowFrame
      rowKey={key}
      isUser={isUser}
      id={isMessage ? `chat-message-${index}` : undefined}
      data-testid={isMessage ? `chat-message-${index}` : undefined}
      data-message-key={isMessage ? messageKey(content.message, index) : undefined}
      className={`${spaceAbove(row)} empty:hidden`}
    >
      {hasMark && <AgentMark />}
      <Content content={content} />
    </RowFrame>
  )
}, isSameRow)

function Content({ content }: { content: RowContent }) {
  switch (content.kind) {
    case "message":
      return (
        <ChatMessageView
          message={content.message}
          textOverride={content.text}
          suppressAssistantText={content.isShownInSteps}
          suppressToolCards={content.isInTurn}
          suppressProcessAttachments={content.isInTurn}
          filesElsewhere={content.filesElsewhere}
          lastPiece={content.lastPiece}
          hasCopyBar={!content.isInterim}
          isStreaming={content.isStreaming}
          streamingTools={content.tools}
          onOpenFile={openMessageFile}
        />
      )
    case "text":
      // `isStreaming` follows the spread, so it is false here whatever the content holds.
      return <AssistantMarkdown {...content} isStreaming={false} />
    case "note":
      return <NoteLine note={content.note} />
    case "graph":
      // A row can have files without a group. Then the cards stand alone, and `spaceAbove` uses
      // its general rules instead of the 8px for a bare graph.
      return (
        <div className="flex flex-col gap-[12px]">
          {content.group && <RunGraph turnKey={content.turnKey} group={content.group} />}
          <GeneratedFileCards files={content.files} onOpen={openChange} />
        </div>
      )
    case "indicator":
      return <IndicatorLine indicator={content.indicator} />
  }
}

function openChange(file: PreviewFile): void {
  // Reads the store with `getState`, since this runs in a click handler, where hooks can't be
  // called.
  const panel = useArtifactPanelStore.getState()
  if (isHtmlExtension(file.ext)) panel.openPreview(file)
  else panel.openChanges(file)
}
