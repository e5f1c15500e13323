import type { ChildProcessWithoutNullStreams, ExecFileOptions, SpawnOptions } from "node:child_process"
import type { NativeImage } from "../../../shell/types.ts"

/** A program of the desktop that can open a file. */
export interface OpenWithHandler {
  id: string
  name: string
  iconDataUrl?: string
  isDefault: boolean
}

/** A program with the details that stay in the main process. */
export interface FoundProgram extends OpenWithHandler {
  /** The operating system's own id of the program: on macOS its bundle id, on Windows mostly its path. */
  nativeId: string
  applicationPath?: string
  iconSourcePath?: string
}

export interface OpenWithService {
  readonly platform: "darwin" | "win32" | "linux"
  /** Returns the default program first. Never rejects. */
  list(path: string): Promise<OpenWithHandler[]>
  /** `revalidate` is called right before the file is opened. It checks the file again and returns its path. */
  open(path: string, handlerId: string, revalidate: () => Promise<string>): Promise<void>
}

/** What the service uses of the operating system. Tests replace it, to run as on another one. */
export interface System {
  platform: string
  clock(): number
  /** Resolves with the program's output. */
  execFile(program: string, args: string[], options: ExecFileOptions): Promise<string>
  spawn(program: string, args: string[], options: SpawnOptions): ChildProcessWithoutNullStreams
  loadIcon(path: string): Promise<NativeImage>
  resolveHelperPath(): string
}

/** How programs are listed and files opened with them on one operating system. */
export interface OpenWithBackend {
  list(path: string): Promise<FoundProgram[]>
  open(path: string, handlerId: string, currentPath: () => Promise<string>): Promise<void>
}
