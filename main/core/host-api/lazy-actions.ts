/**
 * Returns actions whose code is imported at the first call of one of them: it is large, and would delay the window's
 * first requests.
 */
export function lazyActions<Service, Name extends keyof Service>(
  names: readonly Name[],
  load: () => Promise<Service>,
): Pick<Service, Name> {
  const lazyAction = (name: Name) => async (payload: never) =>
    ((await load())[name] as (payload: never) => unknown)(payload)
  return Object.fromEntries(names.map(name => [name, lazyAction(name)])) as Pick<Service, Name>
}
