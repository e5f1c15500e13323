import type { ChildProcessWithoutNullStreams, ExecFileOptions, SpawnOptions } from "node:child_process"
import type { NativeImage } from "../../../shell/types.ts"

/** A program of the desktop that can open a file. */
export interface OpenWithHandler {
  id: string
  name: string
  iconDataUrl?: string
  isDefault: boolean
}

/** What stays in the main process. */
export interface FoundProgram extends OpenWithHandler {
  nativeId: string
  applicationPath?: string
  iconSourcePath?: string
}

export interface OpenWithService {
  readonly platform: "darwin" | "win32" | "linux"
  /** The default program first. Never fails. */
  list(path: string): Promise<OpenWithHandler[]>
  /** `revalidate` looks at the file once more, right before it is handed over, and answers its path. */
  open(path: string, handlerId: string, revalidate: () => Promise<string>): Promise<void>
}

/** What the service has of the system, so that it can be tried out on another one. */
export interface System {
  platform: string
  clock(): number
  /** Answers what the program wrote. */
  execFile(program: string, args: string[], options: ExecFileOptions): Promise<string>
  spawn(program: string, args: string[], options: SpawnOptions): ChildProcessWithoutNullStreams
  loadIcon(path: string): Promise<NativeImage>
  resolveHelperPath(): string
}

/** One way to list programs and to open a file with one of them. */
export interface Desktop {
  list(path: string): Promise<FoundProgram[]>
  open(path: string, handlerId: string, currentPath: () => Promise<string>): Promise<void>
}
