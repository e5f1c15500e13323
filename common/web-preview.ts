// A "guest" is the shell's web view that shows an untrusted HTML file.

/**
 * In a guest, a file's URL consists of this host and the file's absolute path. So relative URLs lead to the same files
 * as on the disk. Nothing listens there: the shell intercepts the requests.
 */
const filesHost = "tessro-files.localhost"
const origin = `https://${filesHost}`

export const isGuestUrl = (url: string): boolean => url.startsWith(`${origin}/`)

export const toGuestUrl = (fileUrl: string): string => fileUrl.replace(/^file:\/\//, origin)

/** Returns the "file:" URL for a guest's URL, and any other URL unchanged. */
export const guestUrlToFileUrl = (url: string): string =>
  isGuestUrl(url) ? `file://${url.slice(origin.length)}` : url

/** The name of the shell's session that all guests share. It decides which files they can read. */
export const previewPartition = "persist:tessro-web-browser"
