/** Text from a note or a file can't begin or end an internal block. */
export const breakUpMarkers = (text: string): string => text.replace(/\[(\/?)(?=TESSRO_INTERNAL_)/g, "[$1 ")
