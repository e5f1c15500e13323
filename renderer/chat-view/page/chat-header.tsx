import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { chatTitle } from "../../../common/chat-title.ts"
import type { ChatSessionSummary } from "../../chat-state/types.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { platform } from "../../core/platform.ts"
import { announce } from "../../ui/announce.ts"
import { ChatToolbar } from "../toolbar.tsx"

interface ChatHeaderProps {
  sessionKey: string
  session: ChatSessionSummary | undefined
  promptCount: number
  /** Whether the list of the user's prompts is open, which the toolbar calls the question directory. */
  isDirectoryOpen: boolean
  onToggleDirectory: () => void
}

export function ChatHeader({ sessionKey, session, ...directory }: ChatHeaderProps) {
  return (
    <header className="relative flex h-[39px] shrink-0 items-center gap-3 border-line border-b px-3.5">
      <div
        aria-hidden
        data-testid="chat-toolbar-drag-region"
        className="absolute inset-0 [app-region:drag]"
      />
      <Title sessionKey={sessionKey} session={session} />
      <div data-testid="chat-toolbar-actions" className="relative ml-auto min-w-0 [app-region:no-drag]">
        <ChatToolbar
          questionDirectoryOpen={directory.isDirectoryOpen}
          questionDirectoryCount={directory.promptCount}
          onToggleQuestionDirectory={directory.onToggleDirectory}
        />
      </div>
    </header>
  )
}

/**
 * Only Windows shows the title, which is the session's key if there is no other. Elsewhere, the title is for screen
 * readers, and a new chat has the name "New chat".
 */
function Title({ sessionKey, session }: Pick<ChatHeaderProps, "sessionKey" | "session">) {
  const { t } = useTranslation("common")
  const label = useChatStore(chat => chat.sessionLabels[sessionKey])
  const title = chatTitle(sessionKey, session, label)
  const isNew = !session || session.createdLocally
  const name = isNew ? t("sidebar.newChat") : title
  useAnnouncedTitle(sessionKey, session && name !== sessionKey ? name : "")
  if (platform() !== "win32") {
    // Only for screen readers. As a text it would also be found by a search in the page.
    return <h1 aria-label={name} className="absolute" />
  }
  return (
    <h1 title={title} className="pointer-events-none relative min-w-0 truncate text-[13px] font-medium">
      {title}
    </h1>
  )
}

/** Announces to screen readers which chat was opened, as soon as its title is known. */
function useAnnouncedTitle(sessionKey: string, title: string): void {
  const announcedKey = useRef("")
  useEffect(() => {
    if (!title || announcedKey.current === sessionKey) return
    announcedKey.current = sessionKey
    announce(title)
  }, [sessionKey, title])
}
