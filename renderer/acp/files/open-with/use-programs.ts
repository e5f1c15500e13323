import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import type { OpenHandler } from "../../../../common/host/files.ts"
import { platform } from "../../../core/platform.ts"
import type { OpenTarget } from "../../../files/open-modes.ts"
import { listPrograms, openWithTargetKey } from "./target-actions.ts"

const none: OpenHandler[] = []

/**
 * Returns the programs that can open the file, and searches again each time the menu opens. On Linux, there are none.
 */
export function usePrograms(target: OpenTarget, isOpen: boolean) {
  const { language } = useTranslation().i18n
  const key = openWithTargetKey(target)
  const [found, setFound] = useState<{ key: string; programs: OpenHandler[] }>()
  const isListed = platform() !== "linux"

  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` stands for `target`, a new object each time.
  useEffect(() => {
    if (!isOpen || !isListed) return
    let isCurrent = true
    setFound(undefined)
    listPrograms(target)
      .then(response => (response.ok ? sorted(response.handlers, language) : none))
      .catch(() => none)
      .then(programs => isCurrent && setFound({ key, programs }))
    return () => {
      isCurrent = false
    }
  }, [key, isOpen, isListed, language])

  const isFound = found?.key === key
  return { programs: isFound ? found.programs : none, isLoading: isOpen && isListed && !isFound }
}

function sorted(programs: readonly OpenHandler[], language: string): OpenHandler[] {
  const { compare } = new Intl.Collator(language)
  return programs.toSorted(
    (one, other) => Number(other.isDefault) - Number(one.isDefault) || compare(one.name, other.name),
  )
}
