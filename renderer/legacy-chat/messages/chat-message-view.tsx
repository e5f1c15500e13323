import { Sparkles } from "lucide-react"
import { memo, useMemo } from "react"
import { announcedPaths } from "../../chat-state/files/path-scanners.ts"
import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { contentBlocksText } from "../../chat-state/message-text/message-content.ts"
import { extractToolCalls } from "../../chat-state/message-text/tool-calls.ts"
import { isToolResultRole } from "../../chat-state/message-text/visibility.ts"
import type { AttachedFile, ChatMessage, StreamingToolRecord } from "../../chat-state/types.ts"
import { CopyReplyButton } from "../../chat-view/transcript/copy-reply-button.tsx"
import { UserSpeaker } from "../../chat-view/transcript/speaker.tsx"
import { UserBubble } from "../../chat-view/transcript/user-bubble.tsx"
import { AssistantMarkdown } from "./assistant-markdown.tsx"
import { contentImagesOf, imageToCopy } from "./content-images.ts"
import { isSamePath } from "./deduplicate-files.ts"
import { MessageFailure } from "./message-failure.tsx"
import { MessageFiles } from "./message-files.tsx"
import { MessageTime } from "./message-time.tsx"
import { filesOf, isUserVisible } from "./shown-files.ts"
import { StreamingToolStatusBar } from "./streaming-tools.tsx"
import { useExistingFiles } from "./use-existing-files.ts"

export interface ChatMessageViewProps {
  message: ChatMessage
  /** Shown instead of the message's own text. */
  textOverride?: string
  /** Set if the message's tool calls are shown elsewhere. A message that has nothing else isn't rendered. */
  suppressToolCards?: boolean
  /** Hides files that the agent only used on the way, if the message has other content. */
  suppressProcessAttachments?: boolean
  suppressAssistantText?: boolean
  /** Paths of files that the turn shows elsewhere. Must be the same list each time, or the message re-renders. */
  filesElsewhere?: readonly string[]
  /** The end of a long text, if the pieces before it have rows of their own. */
  lastPiece?: { text: string; linkDefinitions: string; isContinued: boolean }
  /**
   * Whether the message has a line with its time and the copy button. The line takes up space even while it is
   * invisible.
   */
  hasCopyBar?: boolean
  isStreaming?: boolean
  streamingTools?: readonly StreamingToolRecord[]
  onOpenFile?: (file: AttachedFile) => void
}

const none: readonly never[] = []

/** A message with its images and files. */
export const ChatMessageView = memo((props: ChatMessageViewProps) =>
  isToolResultRole(props.message.role) ? null : <MessageContent {...props} />,
)

function MessageContent({
  message,
  textOverride,
  suppressToolCards = false,
  suppressProcessAttachments = false,
  suppressAssistantText = false,
  filesElsewhere = none,
  lastPiece,
  hasCopyBar = true,
  isStreaming = false,
  streamingTools = none,
  onOpenFile,
}: ChatMessageViewProps) {
  const isUser = message.role === "user"
  const { _attachedFiles: attached = none, timestamp } = message
  const text = textOverride ?? extractMessageText(message)
  const shownText = isUser || !suppressAssistantText ? text.trim() && text : ""
  const images = useMemo(() => contentImagesOf(message), [message])
  const hasPreview = attached.some(({ mimeType, preview }) => mimeType.startsWith("image/") && preview)
  const contentImages = isUser && hasPreview ? none : images

  // Searches only a complete reply for file names: the files may not be written before.
  const searched = isUser || isStreaming ? "" : text
  const named = useMemo(
    () =>
      filesOf(attached, searched).filter(
        ({ filePath }) => !filePath || !filesElsewhere.some(path => isSamePath(path, filePath)),
      ),
    [attached, searched, filesElsewhere],
  )
  const existing = useExistingFiles(String(message._renderKey ?? message.id ?? timestamp), named)
  const hasCalls = !suppressToolCards && extractToolCalls(message).length > 0
  const hasOther = Boolean(shownText) || contentImages.length > 0 || hasCalls
  // Files that the agent hands over. The shown text no longer names them, but the message's content does.
  const handedOver = useMemo(
    () => (isStreaming ? [] : announcedPaths(contentBlocksText(message.content))),
    [message, isStreaming],
  )
  const files =
    suppressProcessAttachments && hasOther
      ? existing.filter(file => isUserVisible(file) || handedOver.includes(file.filePath ?? ""))
      : existing

  const tools = isStreaming && !isUser ? streamingTools : none
  if (!hasOther && files.length === 0 && tools.length === 0) return null
  const content = (
    <MessageFiles isUser={isUser} images={contentImages} files={files} onOpenFile={onOpenFile} />
  )
  const image = imageToCopy(files, contentImages)
  return isUser ? (
    <div className="group/message relative ml-auto flex w-fit max-w-4/5 flex-col items-end gap-1.5">
      <UserSpeaker />
      {content}
      {shownText && (
        <UserBubble text={shownText}>
          <ChosenSkill skill={message._selectedSkill} />
        </UserBubble>
      )}
      <MessageFailure id={message.id} />
      <span className="absolute top-full whitespace-nowrap text-[12px] text-faint opacity-0 group-hover/message:opacity-100">
        <MessageTime timestamp={timestamp} />
      </span>
    </div>
  ) : (
    <div className="group/message flex flex-col gap-[12px]">
      {tools.length > 0 && <StreamingToolStatusBar tools={tools} />}
      {shownText && <AssistantMarkdown {...(lastPiece ?? { text: shownText })} isStreaming={isStreaming} />}
      {content}
      {hasCopyBar && (shownText || image) && (
        <div className="flex min-h-[20px] items-center justify-between gap-3 text-[12px] text-faint opacity-0 group-focus-within/message:opacity-100 group-hover/message:opacity-100">
          <span>
            <MessageTime timestamp={timestamp} />
          </span>
          <CopyReplyButton data-testid="chat-message-copy" text={() => shownText} image={image} isShown />
        </div>
      )}
    </div>
  )
}

/** The skill that the user chose for the message. */
function ChosenSkill({ skill }: { skill: unknown }) {
  const { name } = (skill ?? {}) as { name?: unknown }
  if (typeof name !== "string" || !name) return null
  return (
    <span data-testid="chat-message-skill" className="flex items-center gap-1.5 text-[13px] text-accent">
      <Sparkles size={13} aria-hidden />/{name}
    </span>
  )
}
