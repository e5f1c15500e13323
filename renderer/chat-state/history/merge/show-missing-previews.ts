import { deepEqual } from "../../../core/deep-equal.ts"
import { getChat, setChat } from "../../chat-store.ts"
import { mergeAttachedFiles } from "../../files/attached-files.ts"
import { loadMissingPreviews } from "../../files/load-missing-previews.ts"
import type { ChatMessage } from "../../types.ts"
import { copyMessages } from "../snapshots.ts"

/** Loads missing previews and sizes of files. Works on copies, since shown messages are never changed in place. */
export async function showMissingPreviews(key: string, messages: readonly ChatMessage[]): Promise<void> {
  const copies = copyMessages(messages.filter(({ _attachedFiles }) => _attachedFiles?.length))
  if (!copies.length || !(await loadMissingPreviews(copies)) || getChat().currentSessionKey !== key) return
  const files = new Map(copies.map(({ _renderKey, _attachedFiles }) => [_renderKey, _attachedFiles]))
  setChat(chat => ({
    messages: chat.messages.map(message => {
      const loaded = files.get(message._renderKey)
      return loaded && message._attachedFiles && !deepEqual(loaded, message._attachedFiles)
        ? { ...message, _attachedFiles: mergeAttachedFiles(message._attachedFiles, loaded) }
        : message
    }),
  }))
}
