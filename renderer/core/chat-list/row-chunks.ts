const chunkLength = 40

/** Splits a long list into chunks, counted from its end: a new row at the top leaves all chunks below it unchanged. */
export function splitIntoChunks<Row>(rows: readonly Row[]): { position: number; piece: Row[] }[] {
  const pieces = []
  for (let end = rows.length; end > 0; end -= chunkLength) {
    pieces.unshift({ position: rows.length - end, piece: rows.slice(Math.max(0, end - chunkLength), end) })
  }
  return pieces
}
