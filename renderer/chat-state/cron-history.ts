/** What the notice of a finished task needs to tell what the task has written. */
export { messageContentText } from "./message-text/content.ts"
export { fetchCronSessionHistory } from "./session-updates.ts"
