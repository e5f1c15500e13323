import { useEffect } from "react"
import { create } from "zustand"
import { useShallow } from "zustand/shallow"
import type { AttachedFile } from "../../chat-state/types.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { folderMimeType } from "../../files/file-types.ts"
import { mustExist } from "./shown-files.ts"

/**
 * Caches whether files exist, while their chat is open: rows that scroll out of view are unmounted, and lose their
 * state.
 */
const useFileExistence = create<Record<string, boolean>>(() => ({}))
const pendingChecks = new Set<string>()

useChatStore.subscribe(({ currentSessionKey }, before) => {
  if (currentSessionKey !== before.currentSessionKey) useFileExistence.setState({}, true)
})

/**
 * Returns the files without those that are only named and don't exist. Each message checks for itself: a file that was
 * missing for one may have been written before the next.
 */
export function useExistingFiles(messageKey: string, files: readonly AttachedFile[]): AttachedFile[] {
  const keyOf = ({ filePath }: AttachedFile) => `${messageKey}\0${filePath}`
  useEffect(() => {
    const existence = useFileExistence.getState()
    const unknown = files.filter(
      file => mustExist(file) && existence[keyOf(file)] === undefined && !pendingChecks.has(keyOf(file)),
    )
    if (unknown.length > 0) void checkFiles(new Map(unknown.map(file => [keyOf(file), file])))
  })
  return useFileExistence(
    useShallow(existence => files.filter(file => !mustExist(file) || existence[keyOf(file)])),
  )
}

async function checkFiles(files: ReadonlyMap<string, AttachedFile>): Promise<void> {
  for (const key of files.keys()) pendingChecks.add(key)
  const existence = await Promise.all(
    Array.from(files, async ([key, file]) => [key, await exists(file)] as const),
  )
  for (const key of files.keys()) pendingChecks.delete(key)
  useFileExistence.setState(Object.fromEntries(existence))
}

async function exists({ filePath = "", mimeType }: AttachedFile): Promise<boolean> {
  const found = await hostApi.files.stat(filePath).catch(() => undefined)
  if (!found?.ok) return false
  return mimeType === folderMimeType ? found.isDir : found.isFile
}
