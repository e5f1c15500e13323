import { type ComponentType, type ReactNode, useEffect, useState } from "react"

/**
 * A view whose code loads when it is first shown. React's own `lazy` keeps the placeholder for at least 300 ms, also
 * when the view is there after 30.
 */
export function onDemand<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  let known: ComponentType<Props> | undefined
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when its module loads.
  return function OnDemand(props) {
    const [View, setView] = useState(() => known)
    const [failure, setFailure] = useState<unknown>()
    useEffect(() => {
      if (View) return
      load()
        .then(module => {
          known = module.default
          setView(() => known)
        })
        .catch(setFailure)
    }, [View])
    if (failure) throw failure
    return View ? <View {...props} /> : placeholder
  }
}
