import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"
import { cloudRoot, localRoot, uncategorized } from "../../../common/knowledge-notes.ts"

export type ShownNames = ReturnType<typeof useShownNames>

/**
 * Translates the names of the two roots, and of the folders that Tessro creates. In a note's path, they are always
 * Chinese.
 */
export function useShownNames() {
  const { t } = useTranslation("knowledge")
  return useMemo(
    () =>
      shownNames(
        new Map([
          [localRoot, t("folders.local")],
          [cloudRoot, t("folders.cloud")],
        ]),
        new Map([
          ["公司资料", t("folders.companies")],
          ["项目资料", t("folders.projects")],
          ["聊天记录", t("folders.chats")],
          [uncategorized, t("folders.uncategorized")],
        ]),
      ),
    [t],
  )
}

export function shownNames(roots: Map<string, string>, categories: Map<string, string>) {
  const nameAt = (name: string, depth: number) => [roots, categories][depth]?.get(name) ?? name
  return {
    nameOf(relPath: string): string {
      const names = relPath.split("/")
      return nameAt(names.at(-1)!, names.length - 1)
    },

    pathOf: (relPath: string): string => relPath.split("/").map(nameAt).join("/"),

    /**
     * Returns the folder on disk for a path that the user has typed as the page shows it. A folder that really has the
     * typed name comes first.
     */
    storedFolder(typed: string, entries: KnowledgeEntry[] = []): string {
      const [first, ...rest] = typed.split(/[\\/]+/).filter(name => name.trim())
      const names = first === roots.get(localRoot) ? rest : [first ?? "", ...rest]
      const folders = entries[0]?.children?.filter(({ isDir }) => isDir) ?? []
      const isNamed = folders.some(({ name }) => name === names[0])
      const meant = isNamed ? undefined : folders.find(({ name }) => categories.get(name) === names[0])
      return [...(meant ? [meant.name] : names.slice(0, 1)), ...names.slice(1)].join("/")
    },
  }
}
