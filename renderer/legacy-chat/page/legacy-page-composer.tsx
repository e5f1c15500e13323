import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { ChatComposer } from "../../chat-view/composer/composer.tsx"
import type { SendPrompt } from "../../chat-view/composer/send-draft.ts"
import { useAnnouncedEnd } from "../../chat-view/page/use-announced-end.ts"
import { isGatewayReady } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import type { Conversation } from "../conversation/conversation.ts"
import {
  currentConversation,
  stopWaitingForImage,
  useConversation,
} from "../conversation/use-conversation.ts"
import { ComposerBanners } from "./composer-banners.tsx"

/**
 * Returns the text that the page shows for each reply, by its `_renderKey`. Once a message is sent, earlier replies
 * keep this text, whatever the history says later.
 */
function renderedTexts({ turns }: Pick<Conversation, "turns">): Map<string, string> {
  const texts = new Map<string, string>()
  for (const { content } of turns.flatMap(({ rows }) => rows)) {
    if (content.kind !== "message" || content.message.role !== "assistant") continue
    const { _renderKey } = content.message
    if (_renderKey) texts.set(_renderKey, content.text ?? extractMessageText(content.message))
  }
  return texts
}

function stop(): void {
  stopWaitingForImage()
  useChatStore
    .getState()
    .abortRun()
    .catch(error => console.error("The reply could not be stopped:", error))
}

/** The composer, with the banners above it. */
export function LegacyPageComposer({ onTurnStart }: { onTurnStart: () => void }) {
  const isReady = useGatewayStore(gateway => isGatewayReady(gateway.status))
  const isChatKnown = useChatStore(
    chat => chat.sessionsListed || findSession(chat.sessions, chat.currentSessionKey) !== undefined,
  )
  const isBusy = useConversation(chat => chat.isBusy)
  useAnnouncedEnd(
    useChatStore(chat => chat.currentSessionKey),
    isBusy,
  )
  const send: SendPrompt = (text, attachments, targetAgentId, selectedSkill) => {
    onTurnStart()
    const texts = renderedTexts(currentConversation())
    // A message that can't be sent stays in the chat, with the reason.
    return useChatStore.getState().sendMessage(text, attachments, targetAgentId, texts, selectedSkill)
  }
  return (
    <>
      <ComposerBanners />
      {/* The page doesn't know which chat this is until the list of chats has loaded. */}
      <ChatComposer onSend={send} onStop={stop} disabled={!isReady} early={!isChatKnown} sending={isBusy} />
    </>
  )
}
