import { type ComponentType, type ReactNode, useEffect, useState } from "react"

/** Creates a hook that loads something once `isDue` is true, and returns it as soon as it is loaded. */
export function createLazyHook<Loaded>(load: () => Promise<Loaded>): (isDue?: boolean) => Loaded | undefined {
  let known: Loaded | undefined
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each load, when its module loads.
  return function useLoaded(isDue = true) {
    const [loaded, setLoaded] = useState(() => known)
    const [failure, setFailure] = useState<unknown>()
    useEffect(() => {
      if (loaded || !isDue) return
      load()
        .then(result => {
          known = result
          setLoaded(() => result)
        })
        .catch(setFailure)
    }, [loaded, isDue])
    if (failure) throw failure
    // Another component may have loaded it before this one's state has changed.
    return loaded ?? known
  }
}

/**
 * Creates a component whose code is loaded when it is first rendered. React's own `lazy` shows the placeholder for at
 * least 300 ms, even if the code is there after 30 ms.
 */
export function lazyComponent<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  const useModule = createLazyHook(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when its module loads.
  return function OnDemand(props) {
    const View = useModule()?.default
    return View ? <View {...props} /> : placeholder
  }
}
