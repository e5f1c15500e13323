const pieceLength = 40

/** Cuts a long list into pieces, counted from its end: new rows come at the top, and those below keep their piece. */
export function piecesOf<Row>(rows: readonly Row[]): { position: number; piece: Row[] }[] {
  const pieces = []
  for (let end = rows.length; end > 0; end -= pieceLength) {
    pieces.unshift({ position: rows.length - end, piece: rows.slice(Math.max(0, end - pieceLength), end) })
  }
  return pieces
}
