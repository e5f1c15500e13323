import { GlobalWorkerOptions, PDFWorker } from "pdfjs-dist/legacy/build/pdf.mjs"
import source from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url"

GlobalWorkerOptions.workerSrc = source

/** A worker that waits for the next file: starting one takes longer than reading a small file. */
let idle: PDFWorker | undefined

export function acquireWorker(): PDFWorker {
  const worker = idle ?? new PDFWorker()
  idle = undefined
  return worker
}

export function releaseWorker(worker: PDFWorker): void {
  if (idle) worker.destroy()
  else idle = worker
}
