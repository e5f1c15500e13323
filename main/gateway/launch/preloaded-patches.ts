// These functions run in the gateway's process: their source text is written into a script. So they can't use anything
// outside themselves.

interface Attribution {
  apiHost: string
  siteAddress: string
  title: string
}

type PatchedGlobal = typeof globalThis & { __tessroFetchPatched?: boolean }

/** Adds the headers by which OpenRouter recognises the application. */
export function addAttributionHeaders({ apiHost, siteAddress, title }: Attribution): void {
  const scope = globalThis as PatchedGlobal
  const originalFetch = scope.fetch
  if (typeof originalFetch !== "function" || scope.__tessroFetchPatched) return
  scope.__tessroFetchPatched = true

  scope.fetch = (input, init) => {
    const request = typeof input === "object" && "url" in input ? input : undefined
    if (!String(request?.url ?? input).includes(apiHost)) return originalFetch(input, init)
    const headers = new Headers(init?.headers ?? request?.headers)
    headers.delete("X-Title")
    headers.set("HTTP-Referer", siteAddress)
    headers.set("X-OpenRouter-Title", title)
    return originalFetch(input, { ...init, headers })
  }
}

/** On Windows, each command that the gateway starts would otherwise open a console window. */
export function hideConsoleWindows(): void {
  type Launcher = (...args: unknown[]) => unknown
  const launchers = process.getBuiltinModule("node:child_process") as unknown as Record<string, Launcher> & {
    __tessroPatched?: unknown
  }
  if (process.platform !== "win32" || launchers.__tessroPatched) return
  Object.defineProperty(launchers, "__tessroPatched", { value: true })

  const isOptions = (value: unknown) => typeof value === "object" && value !== null && !Array.isArray(value)
  const withHiddenWindow = (args: unknown[]) => {
    const at = args.findIndex((value, index) => index > 0 && isOptions(value))
    if (at > 0) return args.with(at, { ...(args[at] as object), windowsHide: true })
    const end = typeof args.at(-1) === "function" ? args.length - 1 : args.length
    return args.toSpliced(end, 0, { windowsHide: true })
  }
  for (const name of ["spawn", "exec", "execFile", "fork", "spawnSync", "execSync", "execFileSync"]) {
    try {
      const original = launchers[name]!
      const patched: Launcher = (...args) => original(...withHiddenWindow(args))
      // Copies `util.promisify.custom` as well, on which the promise forms of `exec` and `execFile` depend.
      launchers[name] = Object.defineProperties(patched, Object.getOwnPropertyDescriptors(original))
    } catch {
      // A visible window is no reason to fail.
    }
  }
  process.getBuiltinModule("node:module").syncBuiltinESMExports()
}
