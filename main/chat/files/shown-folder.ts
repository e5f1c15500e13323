let shown: string | undefined

/** The folder whose files the user is looking through, as a real path. Pages shown there may read all of it. */
export const shownFolder = (): string | undefined => shown

export function noteShownFolder(folder: string): void {
  shown = folder
}
