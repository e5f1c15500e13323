let shown: string | undefined

/** The real path of the folder that the user is browsing. Web pages that are previewed in it may read all of it. */
export const shownFolder = (): string | undefined => shown

export function setShownFolder(folder: string): void {
  shown = folder
}
