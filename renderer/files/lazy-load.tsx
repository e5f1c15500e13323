import { type ComponentType, type ReactNode, useEffect, useState } from "react"

/** Makes a hook that loads something when it is first due, and answers it as soon as it is there. */
export function loadedOnDemand<Loaded>(load: () => Promise<Loaded>): (isDue?: boolean) => Loaded | undefined {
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
    // Whoever draws before it is told of it has it as well.
    return loaded ?? known
  }
}

/**
 * A view whose code loads when it is first shown. React's own `lazy` keeps the placeholder for at least 300 ms, also
 * when the view is there after 30.
 */
export function onDemand<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  const useModule = loadedOnDemand(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when its module loads.
  return function OnDemand(props) {
    const View = useModule()?.default
    return View ? <View {...props} /> : placeholder
  }
}
