import { AnnotationMode, getDocument, type PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs"
import { EventBus, LinkTarget, PDFLinkService, PDFViewer } from "pdfjs-dist/legacy/web/pdf_viewer.mjs"
import "pdfjs-dist/legacy/web/pdf_viewer.css"
import { acquireWorker, releaseWorker } from "./workers.ts"

/** A file of 1 KB can name millions of pages. The viewer creates an element for each at once, and blocks the window. */
const maxPages = 50_000

type PDFViewerOptions = ConstructorParameters<typeof PDFViewer>[0]

/** The folder with the fonts and decoders for texts without embedded fonts, and for images in rare formats. */
const resources = new URL("pdf/", document.baseURI).href

interface PdfViewOptions {
  /** Its only child gets the pages. */
  container: HTMLDivElement
  /** Pixels. The initial scroll position. */
  top: number
  /** Returns the width of a page for the width of the container. */
  pageWidth: (container: number) => number
  onShown: () => void
  onFail: (error: unknown) => void
}

/** Renders a PDF's pages as they come into view. Returns a function that ends this. */
export function showDocument(bytes: Uint8Array, viewOptions: PdfViewOptions): () => void {
  const worker = acquireWorker()
  const ended = new AbortController()
  let isLoading = true
  const loading = getDocument({
    // A copy, since the bytes are transferred to the worker, and are then gone here.
    data: bytes.slice(),
    worker,
    cMapUrl: `${resources}cmaps/`,
    standardFontDataUrl: `${resources}standard_fonts/`,
    wasmUrl: `${resources}wasm/`,
    isEvalSupported: false,
  })
  loading.promise
    .finally(() => {
      isLoading = false
    })
    .then(pages => ended.signal.aborted || draw(pages, viewOptions, ended.signal))
    .catch(error => ended.signal.aborted || viewOptions.onFail(error))
  return () => {
    ended.abort()
    const closed = loading.destroy()
    // A worker that is still reading would make the next file wait.
    if (isLoading) worker.destroy()
    closed.then(() => worker.destroyed || releaseWorker(worker)).catch(() => worker.destroy())
  }
}

function draw(pages: PDFDocumentProxy, viewOptions: PdfViewOptions, signal: AbortSignal): void {
  const { container, top, pageWidth, onShown } = viewOptions
  if (pages.numPages > maxPages) throw new Error("The file is too large to be shown.")
  const eventBus = new EventBus()
  const linkService = new PDFLinkService({ eventBus, externalLinkTarget: LinkTarget.BLANK })
  const options: PDFViewerOptions & { abortSignal: AbortSignal } = {
    container,
    eventBus,
    linkService,
    annotationMode: AnnotationMode.ENABLE,
    abortSignal: signal,
  }
  const viewer = new PDFViewer(options)
  let width = 0
  const fitWidth = () => {
    const { clientWidth } = container
    // The container has no width while another tab is shown.
    if (!clientWidth || clientWidth === width) return
    const isFirst = !width
    width = clientWidth
    viewer.currentScale *= pageWidth(width) / viewer.getPageView(0).width
    if (isFirst) container.scrollTop = top
  }
  const sizes = new ResizeObserver(fitWidth)
  eventBus.on("pagesinit", () => sizes.observe(container))
  eventBus.on("pagerendered", onShown, { once: true })
  signal.addEventListener("abort", () => {
    sizes.disconnect()
    viewer.setDocument(null as unknown as PDFDocumentProxy)
  })
  linkService.setViewer(viewer)
  linkService.setDocument(pages)
  viewer.setDocument(pages)
}
