/** Returns the URL of the gateway's own web page. The token is in the fragment, which browsers send nowhere. */
export function buildControlUiUrl(port: number, token: string, { view }: { view?: string } = {}) {
  const page = `http://127.0.0.1:${port}${view === "dreams" ? "/dreaming" : "/"}`
  return token.trim() ? `${page}#${new URLSearchParams({ token: token.trim() })}` : page
}
