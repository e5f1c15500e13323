const chunkLength = 40

/** Splits a long list into chunks, counted from its end: a new row at the top leaves all chunks below it unchanged. */
export function splitIntoChunks<Row>(rows: readonly Row[]): { position: number; chunk: Row[] }[] {
  const chunks = []
  for (let end = rows.length; end > 0; end -= chunkLength) {
    chunks.unshift({ position: rows.length - end, chunk: rows.slice(Math.max(0, end - chunkLength), end) })
  }
  return chunks
}
