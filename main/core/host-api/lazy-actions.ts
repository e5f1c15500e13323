/**
 * Actions whose code is loaded with the first request for one of them: it is much, and the window's first requests
 * would have to wait for it.
 */
export function loadedOnUse<Service, Name extends keyof Service>(
  names: readonly Name[],
  load: () => Promise<Service>,
): Pick<Service, Name> {
  const answer = (name: Name) => async (payload: never) =>
    ((await load())[name] as (payload: never) => unknown)(payload)
  return Object.fromEntries(names.map(name => [name, answer(name)])) as Pick<Service, Name>
}
