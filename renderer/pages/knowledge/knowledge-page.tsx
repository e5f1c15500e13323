import { useEffect, useEffectEvent, useRef } from "react"
import { CapturePanel } from "./capture/capture-panel.tsx"
import { useCaptureStore } from "./capture/capture-store.ts"
import { KnowledgeHeader } from "./knowledge-header.tsx"
import { NotePane } from "./note-pane.tsx"
import { useNotesStore } from "./notes-store.ts"
import { NotesTree } from "./notes-tree.tsx"
import { closeNotes, loadTree, openAnyNote } from "./open-notes.ts"
import { useRunAction } from "./use-run-action.ts"

/** Shows the notes that the user keeps for the agents, to read, edit and search them. */
export function KnowledgePage() {
  const selected = useNotesStore(notes => notes.selected)
  const isCapturing = useCaptureStore(capture => capture.isOpen)
  const treeRef = useRef<HTMLDivElement>(null)
  const captureButton = useRef<HTMLButtonElement>(null)
  const runAction = useRunAction()
  const load = useEffectEvent(async () => {
    if (await runAction("loadFailed", loadTree)) await runAction("openFailed", openAnyNote)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: `selected` reloads the tree with each opened note.
  useEffect(() => void load(), [selected])
  useEffect(() => closeNotes, [])

  return (
    <div data-testid="knowledge-page" className="flex h-full flex-col">
      <KnowledgeHeader captureButton={captureButton} />
      {isCapturing && <CapturePanel onLeave={() => captureButton.current?.focus()} />}
      <div className="grid min-h-0 flex-1 grid-cols-[clamp(245px,27%,300px)_minmax(0,1fr)] max-page:flex-none max-page:grid-cols-1 max-page:grid-rows-[180px_420px]">
        <NotesTree treeRef={treeRef} />
        <NotePane onDeleted={() => treeRef.current?.focus()} />
      </div>
    </div>
  )
}
