let quitting = false

/** Whether the application is on its way out: its window then closes instead of hiding. */
export function isAppQuitting(): boolean {
  return quitting
}

export function markAppQuitting(): void {
  quitting = true
}
