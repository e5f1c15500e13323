import type { ChatMessage } from "../../chat-state/types.ts"
import { AgentMark } from "../../chat-view/transcript/agent-mark.tsx"
import { RowFrame } from "../../chat-view/transcript/row-frame.tsx"
import { ChatMessageView, type ChatMessageViewProps } from "../../legacy-chat/messages/chat-message-view.tsx"
import { image } from "./media.tsx"

const file = (fileName: string, mimeType: string, preview: string | null = null) => ({
  fileName,
  mimeType,
  fileSize: 1536,
  preview,
  filePath: `/home/anna/${fileName}`,
})
const now = Date.now()
const prompt: ChatMessage = {
  id: "prompt",
  role: "user",
  timestamp: now - 300_000,
  content: "What is on this picture?\nThe report has more.",
  _selectedSkill: { name: "geometry" },
  _attachedFiles: [file("pyramid.svg", "image/svg+xml", image.src), file("report.pdf", "application/pdf")],
}
const reply: ChatMessage = {
  id: "reply",
  role: "assistant",
  timestamp: now - 240_000,
  content:
    "A **pyramid**, of which \\(V = \\frac{1}{3} a^2 h\\).\n\n| Side | Height |\n| --- | --- |\n| 230 m | 139 m |\n\n" +
    "See [the page](https://example.com) and ![a map](https://example.com/map.png).",
  _attachedFiles: [file("pyramid.html", "text/html"), file("pyramid.svg", "image/svg+xml", image.src)],
}
const written: ChatMessage = { id: "written", role: "assistant", content: "I look into the *report*, and" }

const views: ChatMessageViewProps[] = [
  { message: prompt },
  { message: reply },
  {
    message: written,
    isStreaming: true,
    streamingTools: [
      { id: "1", name: "read", status: "completed", durationMs: 340, summary: "report.pdf", updatedAt: now },
      { id: "2", name: "exec", status: "error", durationMs: 2150, updatedAt: now },
      { id: "3", name: "web_fetch", status: "running", summary: "https://example.com", updatedAt: now },
    ],
  },
]

/** Messages as they appear in a transcript. */
export const Messages = () => (
  <>
    {views.map(view => (
      <RowFrame
        key={view.message.id}
        rowKey={String(view.message.id)}
        isUser={view.message.role === "user"}
        className="pt-[20px]"
      >
        {view.message.role !== "user" && <AgentMark />}
        <ChatMessageView {...view} />
      </RowFrame>
    ))}
  </>
)
