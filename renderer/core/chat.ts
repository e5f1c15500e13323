export { startNewChat, useChatStore } from "../dev/stand-in-chat.ts"
