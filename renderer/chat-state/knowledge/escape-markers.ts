/**
 * Breaks the markers of internal blocks in a note or file, which could otherwise pose as our instructions (prompt
 * injection).
 */
export const escapeMarkers = (text: string): string => text.replace(/\[(\/?)(?=TESSRO_INTERNAL_)/g, "[$1 ")
