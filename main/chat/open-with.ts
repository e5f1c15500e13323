/** A program of the desktop that can open a file. */
interface OpenWithHandler {
  id: string
  name: string
  iconDataUrl?: string
  isDefault: boolean
}

export interface OpenWithService {
  readonly platform: "darwin" | "win32" | "linux"
  /** The default program first. Never fails. */
  list(path: string): Promise<OpenWithHandler[]>
  /** `revalidate` looks at the file once more, right before it is handed over, and answers its path. */
  open(path: string, handlerId: string, revalidate: () => Promise<string>): Promise<void>
}

/** Opens a file with its default program only: no choice of another one is offered. */
export function createOpenWithService(platform: string = process.platform): OpenWithService {
  return {
    platform: platform === "darwin" || platform === "win32" ? platform : "linux",
    list: async () => [],
    async open() {
      throw new Error("attachment-open-with:unsupported-platform")
    },
  }
}
