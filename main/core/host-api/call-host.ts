import type { HostActionName, HostModuleName, HostParameters, HostResult } from "../../../common/host-api.ts"
import type { HostApiRegistry } from "./host-registry.ts"

export type CallHost = ReturnType<typeof createHostCaller>

/** Returns a function that calls the host modules directly, for requests that don't come through the dispatcher. */
export const createHostCaller =
  (registry: HostApiRegistry) =>
  async <M extends HostModuleName, A extends HostActionName<M>>(
    module: M,
    action: A,
    ...payload: HostParameters<M, A>
  ): Promise<HostResult<M, A>> => {
    const run = registry.resolve(module, action)
    if (!run) throw new Error(`Unsupported host request: ${module}.${action}`)
    return (await run(...payload)) as HostResult<M, A>
  }
