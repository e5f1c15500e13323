import { create } from "zustand"
import { persist } from "zustand/middleware"
import type { PreviewFile } from "./preview-file.ts"

/** "browser" is the tab with the files of the workspace. */
export type PanelTab = "changes" | "preview" | "browser"

/** A change to scroll to. With only a path, it is the first change to the file. */
export interface ChangeFocus {
  relativePath: string
  turnId?: string
  activitySequence?: number
}

/** The state of the panel beside the chat. */
interface ArtifactPanelStore {
  open: boolean
  tab: PanelTab
  focusedFile: PreviewFile | null
  /** The id makes each request a new one, so that the same change can be requested twice. */
  focusedChange: (ChangeFocus & { navigationId: number }) | null
  changeNavigationId: number
  /** The element that the HTML file is placed over. */
  htmlPreviewAnchor: HTMLElement | null
  /** The panel's width in percent of the chat page's width. */
  widthPct: number

  setTab: (tab: PanelTab) => void
  setFocusedFile: (file: PreviewFile | null) => void
  openChanges: (target?: PreviewFile | ChangeFocus | null) => void
  openPreview: (file?: PreviewFile | null) => void
  openBrowser: () => void
  setHtmlPreviewAnchor: (anchor: HTMLElement | null) => void
  toggle: () => void
  close: () => void
  setWidthPct: (width: number) => void
}

export const panelWidth = { min: 28, max: 70, usual: 45 }

const clampWidth = (width: unknown): number =>
  typeof width === "number" && Number.isFinite(width)
    ? Math.min(panelWidth.max, Math.max(panelWidth.min, width))
    : panelWidth.usual

export const useArtifactPanelStore = create<ArtifactPanelStore>()(
  persist(
    (set, get) => ({
      open: false,
      tab: "changes",
      focusedFile: null,
      focusedChange: null,
      changeNavigationId: 0,
      htmlPreviewAnchor: null,
      widthPct: panelWidth.usual,

      setTab: tab => set({ tab }),
      setFocusedFile: focusedFile => set({ focusedFile }),
      openChanges(target = null) {
        const shown = { open: true, tab: "changes" } as const
        if (target && "filePath" in target) return set({ ...shown, focusedFile: target, focusedChange: null })
        const navigationId = get().changeNavigationId + 1
        set({
          ...shown,
          focusedChange: target && { ...target, navigationId },
          changeNavigationId: navigationId,
        })
      },
      openPreview: (file = null) => set({ open: true, tab: "preview", focusedFile: file }),
      openBrowser: () => set({ open: true, tab: "browser" }),
      setHtmlPreviewAnchor: htmlPreviewAnchor => set({ htmlPreviewAnchor }),
      toggle: () => set({ open: !get().open }),
      close: () => set({ open: false, focusedFile: null, focusedChange: null }),
      setWidthPct: width => set({ widthPct: clampWidth(width) }),
    }),
    {
      name: "tessro.artifact-panel",
      partialize: ({ widthPct }) => ({ widthPct }),
      merge: (stored, panel) => ({
        ...panel,
        widthPct: clampWidth((stored as Partial<ArtifactPanelStore> | undefined)?.widthPct),
      }),
    },
  ),
)
