import type { HostService } from "../../../common/host-api.ts"

type Actions = HostService<"skills">

/**
 * Actions whose code is loaded with the first request for one of them: it is much, and the window's first requests
 * would have to wait for it.
 */
export function loadedOnUse<Name extends keyof Actions>(
  names: readonly Name[],
  load: () => Promise<Pick<Actions, Name>>,
): Pick<Actions, Name> {
  const answer = (name: Name) => async (payload: never) => {
    const [actions, { hidePlatformKey }] = await Promise.all([load(), import("./hide-platform-key.ts")])
    return hidePlatformKey(await (actions[name] as (payload: never) => unknown)(payload))
  }
  return Object.fromEntries(names.map(name => [name, answer(name)])) as unknown as Pick<Actions, Name>
}
