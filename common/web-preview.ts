/**
 * Where an untrusted page finds its files: this host, followed by the file's absolute path. So relative addresses lead
 * where they lead on the disk. Nothing listens there, the shell answers itself.
 */
const filesHost = "tessro-files.localhost"
const origin = `https://${filesHost}`

export const isGuestAddress = (url: string): boolean => url.startsWith(`${origin}/`)

export const toGuestAddress = (fileUrl: string): string => fileUrl.replace(/^file:\/\//, origin)

/** Any other address stays as it is. */
export const toFileAddress = (url: string): string =>
  isGuestAddress(url) ? `file://${url.slice(origin.length)}` : url

/** The partition of all previewed pages. */
export const previewPartition = "persist:tessro-web-browser"
