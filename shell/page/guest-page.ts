/** Restricts an untrusted page. Runs before the page's own scripts, also in each frame inside it. */
export function restrictPage(): void {
  // WebRTC bypasses the page's content security policy and the shell.
  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection"]) Reflect.deleteProperty(window, name)
  // In a sandboxed frame, these throw when they are accessed. Pages that don't find them do without.
  for (const name of ["indexedDB", "caches"]) Reflect.deleteProperty(window, name)
  Reflect.deleteProperty(Navigator.prototype, "serviceWorker")
  // A sandboxed frame has neither cookies nor storage, and many small pages break without them.
  emulateCookies()
  for (const name of ["localStorage", "sessionStorage"]) {
    Object.defineProperty(window, name, { value: createStorage(), configurable: true, enumerable: true })
  }
}

/** Ignores all attributes: a cookie that the page deletes by its date stays, with an empty value. */
function emulateCookies(): void {
  const cookies = new Map<string, string>()
  Object.defineProperty(document, "cookie", {
    get: () => [...cookies].map(([name, value]) => `${name}=${value}`).join("; "),
    set(text: unknown) {
      const [, name = "", value = ""] = /^\s*([^=;]*?)\s*=\s*([^;]*)/.exec(String(text)) ?? []
      cookies.set(name, value)
    },
    configurable: true,
  })
}

/** Returns a replacement for the browser's storage, in memory. Its content is lost with the page. */
function createStorage(): Storage {
  const items = new Map<string, string>()
  const methods: Storage = {
    get length() {
      return items.size
    },
    getItem: name => items.get(String(name)) ?? null,
    setItem: (name, value) => void items.set(String(name), String(value)),
    removeItem: name => void items.delete(String(name)),
    clear: () => items.clear(),
    key: index => [...items.keys()][index] ?? null,
  }
  return new Proxy(methods, {
    get: (_methods, name) => (name in methods ? methods[name as keyof Storage] : items.get(String(name))),
    set: (_methods, name, value) => Boolean(items.set(String(name), String(value))),
    has: (_methods, name) => name in methods || items.has(String(name)),
    deleteProperty: (_methods, name) => items.delete(String(name)) || true,
    ownKeys: () => [...items.keys()],
    getOwnPropertyDescriptor: (_methods, name) =>
      items.has(String(name))
        ? { value: items.get(String(name)), configurable: true, enumerable: true, writable: true }
        : undefined,
  })
}

/**
 * Reports the Escape key from the shell's own world, which the untrusted page can't access. The key is also meant for
 * the application's page, which doesn't get it while the focus is here.
 */
export function watchEscape(report: () => void): void {
  addEventListener(
    "keydown",
    event => {
      if (event.isTrusted && event.key === "Escape" && !event.isComposing) report()
    },
    true,
  )
}
