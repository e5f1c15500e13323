import type { SettingsActions } from "./host/settings.ts"

/**
 * Every request that the page can make of the main process: a module, its actions, what each takes and answers.
 * The main process registers services of these types, and the page's client is derived from them.
 */
export interface HostModules {
  settings: SettingsActions
}

export type HostModuleName = keyof HostModules
export type HostActionName<M extends HostModuleName> = keyof HostModules[M] & string

type Action = (...payload: never[]) => unknown

/** What an action takes, and what it answers once awaited. */
export type HostPayload<
  M extends HostModuleName,
  A extends HostActionName<M>,
> = HostModules[M][A] extends Action ? Parameters<HostModules[M][A]>[0] : never
export type HostResult<
  M extends HostModuleName,
  A extends HostActionName<M>,
> = HostModules[M][A] extends Action ? ReturnType<HostModules[M][A]> : never

/** A module as the main process implements it: the same actions, each free to answer later. */
export type HostService<M extends HostModuleName> = {
  [A in HostActionName<M>]: HostModules[M][A] extends (...payload: infer P) => infer R
    ? (...payload: P) => R | Promise<R>
    : never
}

export type HostServices = { [M in HostModuleName]?: HostService<M> }

export interface HostRequest {
  id: string
  module: string
  action: string
  payload?: unknown
}

export type HostErrorCode = "VALIDATION" | "UNSUPPORTED" | "INTERNAL"

export type HostResponse =
  | { id: string; ok: true; data?: unknown }
  | { id?: string; ok: false; error: { code: HostErrorCode; message: string } }
