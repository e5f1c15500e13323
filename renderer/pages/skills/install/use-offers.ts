import { useEffect, useState } from "react"
import { useSkillsStore } from "../../../core/stores/skills.ts"

const debounceMs = 300

/**
 * Searches the marketplace while `isOpen`, after each pause in typing (a debounce). An empty query finds the whole
 * catalogue. Returns only the query: the offers are in `searchResults` of `useSkillsStore`.
 */
export function useOffers(isOpen: boolean) {
  const [query, setQuery] = useState("")
  useEffect(() => {
    if (!isOpen) return setQuery("")
    const { searchSkills } = useSkillsStore.getState()
    const wanted = query.trim()
    if (!wanted) return void searchSkills("")
    const pause = setTimeout(() => searchSkills(wanted), debounceMs)
    return () => clearTimeout(pause)
  }, [isOpen, query])
  return { query, setQuery }
}
