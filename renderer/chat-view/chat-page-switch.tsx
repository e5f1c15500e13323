import { useSettingsStore } from "../core/stores/settings.ts"
import { chatPages } from "./chat-pages.ts"

/** The page of "/": the chat, on the runtime that the user has chosen. If there is no such runtime, on `acp`. */
export function ChatPageSwitch() {
  const runtime = useSettingsStore(settings => settings.chatRuntime)
  const Page = (Object.hasOwn(chatPages, runtime) && chatPages[runtime]) || chatPages.acp!
  return <Page />
}
