import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { useArtifactPanelStore } from "../artifact-panel-store.ts"

/**
 * Returns an element, `layer`, that is either in its place in the panel or covers the whole window. It is moved, not
 * rendered again, so its content keeps its state.
 */
export function useFullscreen(toggle: RefObject<HTMLElement | null>) {
  const { t } = useTranslation("chat")
  const label = t("artifactPanel.preview.fullscreenLabel")
  const place = useRef<HTMLDivElement>(null)
  const [layer] = useState(() => document.createElement("div"))
  const [isFullscreen, setFullscreen] = useState(false)

  useLayoutEffect(() => {
    const home = place.current!
    const wasFullscreen = layer.dataset.testid !== undefined
    const attributes = {
      role: "dialog",
      "aria-modal": "true",
      "aria-label": label,
      "data-testid": "file-preview-fullscreen-layer",
    }
    for (const [name, value] of Object.entries(attributes)) {
      if (isFullscreen) layer.setAttribute(name, value)
      else layer.removeAttribute(name)
    }
    const restore = keepScrolled(layer)
    layer.className = isFullscreen ? "fixed inset-0 z-100 bg-canvas" : "h-full"
    const parent = isFullscreen ? document.body : home
    if (layer.parentElement !== parent) parent.append(layer)
    restore()
    if (isFullscreen !== wasFullscreen) toggle.current?.focus()
  }, [isFullscreen, layer, label, toggle])
  useEffect(() => () => layer.remove(), [layer])

  useEffect(() => {
    if (!isFullscreen) return
    const leave = () => setFullscreen(false)
    // The editor's search handles the first Escape key itself.
    const onKeyDown = (event: KeyboardEvent) => event.key === "Escape" && !event.defaultPrevented && leave()
    addEventListener("keydown", onKeyDown)
    const stop = useArtifactPanelStore.subscribe(({ tab }) => tab !== "preview" && leave())
    return () => {
      removeEventListener("keydown", onKeyDown)
      stop()
    }
  }, [isFullscreen])

  return { place, layer, isFullscreen, setFullscreen }
}

/** Returns a function that restores the scroll positions in an element. Moving the element resets them. */
function keepScrolled(layer: HTMLElement): () => void {
  const places = [...layer.querySelectorAll("*")]
    .map(element => ({ element, top: element.scrollTop }))
    .filter(({ top }) => top > 0)
  return () => {
    for (const { element, top } of places) element.scrollTop = top
  }
}
