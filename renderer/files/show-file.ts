import { useArtifactPanelStore } from "./artifact-panel-store.ts"
import { buildPreviewFile } from "./open-modes.ts"

/** Opens a file in the panel beside the chat. */
export const showFile = (...file: Parameters<typeof buildPreviewFile>): void =>
  useArtifactPanelStore.getState().openPreview(buildPreviewFile(...file))
