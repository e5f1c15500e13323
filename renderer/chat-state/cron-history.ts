/** What the gateway's event router needs to show the result of a scheduled task. */
export { messageContentText } from "./message-text/message-content.ts"
export { fetchCronSessionHistory } from "./session-updates.ts"
