import { type ReactNode, useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { lazyComponent } from "../../../files/lazy-load.tsx"
import { Spinner } from "../../../ui/spinner.tsx"
import { SkillFileSection } from "./skill-file-section.tsx"
import { type SkillFileEntry, type SkillFileGroups, scanSkillFiles } from "./skill-files.ts"

const FilePreviewOverlay = lazyComponent(async () => ({
  default: (await import("../../../files/preview/file-preview-overlay.tsx")).FilePreviewOverlay,
}))

const sections = ["docs", "scripts", "hooks", "assets"] as const

/** Lists a skill's files, and opens them as previews. Must be mounted anew for another folder. */
export function SkillContents({ folder }: { folder: string }) {
  const { t } = useTranslation("skills", { keyPrefix: "detail.sections" })
  const [groups, setGroups] = useState<SkillFileGroups | "unreadable">()
  /** Undefined until the first preview, so that its code isn't loaded before. Null while the preview is closed. */
  const [previewed, setPreviewed] = useState<SkillFileEntry | null>()
  useEffect(() => {
    let isCurrent = true
    scanSkillFiles(folder)
      .catch(error => {
        console.warn(`The skill's folder ${folder} could not be read:`, error)
        return "unreadable" as const
      })
      .then(found => isCurrent && setGroups(found))
    return () => {
      isCurrent = false
    }
  }, [folder])

  if (!groups) return <Spinner className="m-2 text-muted" />
  if (groups === "unreadable") return <Remark>{t("scanFailed")}</Remark>
  if (!Object.values(groups).some(files => files.length)) return <Remark>{t("empty")}</Remark>
  const shown = sections.filter(section => groups[section].length)
  return (
    <>
      {shown.length > 0 && (
        <div className="divide-y divide-line rounded-xl border border-line">
          {shown.map(section => (
            <SkillFileSection
              key={section}
              title={t(section)}
              description={t(`${section}Desc`)}
              files={groups[section]}
              onOpen={setPreviewed}
            />
          ))}
        </div>
      )}
      {previewed !== undefined && (
        <FilePreviewOverlay file={previewed} readOnly onClose={() => setPreviewed(null)} />
      )}
    </>
  )
}

const Remark = ({ children }: { children: ReactNode }) => <p className="text-[13px] text-muted">{children}</p>
