/*
 * Gives the history fields their starting values: no messages and no load under way.
 */
import type { HistoryFields } from "../types.ts"

export const initialHistory: HistoryFields = {
  messages: [],
  loading: false,
  loadingMoreHistory: false,
  hasMoreHistory: false,
  thinkingLevel: null,
}
