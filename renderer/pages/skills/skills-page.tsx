import { FolderOpen } from "lucide-react"
import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { isOwnSkill, type SkillRecord } from "../../../common/skill-record.ts"
import { Page } from "../../core/layout/page.tsx"
import { useSkillsStore } from "../../core/stores/skills.ts"
import { useIsGatewayLost } from "../../core/use-is-gateway-lost.ts"
import { Button } from "../../ui/button.tsx"
import { Callout } from "../../ui/callout.tsx"
import { SkillDetailSheet } from "./detail/skill-detail-sheet.tsx"
import { isMarketplaceOpen, loadHostFacts, useHostFacts } from "./host-facts.ts"
import { InstallSheet } from "./install/install-sheet.tsx"
import { MarketplaceMissing } from "./marketplace-missing.tsx"
import { problemText } from "./problem-text.ts"
import type { SkillFilter } from "./shown-skills.ts"
import { openSkillsFolder, uninstallSkill } from "./skill-actions.ts"
import { SkillList } from "./skill-list.tsx"
import { SkillsToolbar } from "./skills-toolbar.tsx"
import { UninstallOwnDialog } from "./uninstall-own-dialog.tsx"
import { useSkillRefresh } from "./use-skill-refresh.ts"

/** Lists the skills: each is a folder that teaches the agents a way of working. */
export function SkillsPage() {
  const { t } = useTranslation("skills")
  const skills = useSkillsStore(store => store.skills)
  const isLoading = useSkillRefresh()
  const error = useSkillsStore(store => store.error)
  const canInstall = useHostFacts(isMarketplaceOpen)
  const isGatewayLost = useIsGatewayLost()
  const [query, setQuery] = useState("")
  const [filter, setFilter] = useState<SkillFilter>("all")
  const [selected, setSelected] = useState<SkillRecord | null>(null)
  const [isInstalling, setInstalling] = useState(false)
  /** The skill to uninstall once the user confirms it, since it would be lost for good. */
  const [skillToConfirm, setSkillToConfirm] = useState<SkillRecord | null>(null)
  useEffect(loadHostFacts, [])

  const remove = (skill: SkillRecord) => {
    setSkillToConfirm(null)
    setSelected(null)
    uninstallSkill(skill)
  }
  const uninstall = (skill: SkillRecord) => (isOwnSkill(skill) ? setSkillToConfirm(skill) : remove(skill))

  return (
    <>
      <Page
        data-testid="skills-page"
        isLoading={isLoading}
        title={t("title")}
        subtitle={t("subtitle")}
        action={
          skills.some(({ isBundled }) => !isBundled) && (
            <Button variant="ghost" className="-mr-3 -mb-[5px] font-normal!" onClick={openSkillsFolder}>
              <FolderOpen size={15} aria-hidden />
              {t("openFolder")}
            </Button>
          )
        }
      >
        {isGatewayLost && (
          <div data-testid="skills-gateway-banner" data-state="stopped" className="mb-[14px]">
            <Callout tone="warn" title={t("gatewayWarning")} />
          </div>
        )}
        <SkillsToolbar
          skills={skills}
          query={query}
          onQuery={setQuery}
          filter={filter}
          onFilter={setFilter}
          onInstall={() => setInstalling(true)}
        />
        {error && <Callout tone="danger" title={problemText(error)} className="mb-[14px]" />}
        <SkillList skills={skills} query={query} filter={filter} onOpen={setSelected} />
        <MarketplaceMissing />
      </Page>
      <InstallSheet
        open={isInstalling && canInstall}
        onClose={() => setInstalling(false)}
        onUninstall={uninstall}
      />
      <SkillDetailSheet
        // The list may have newer data of this skill.
        skill={selected && (skills.find(({ id }) => id === selected.id) ?? selected)}
        onClose={() => setSelected(null)}
        onUninstall={uninstall}
      />
      <UninstallOwnDialog skill={skillToConfirm} onClose={() => setSkillToConfirm(null)} onConfirm={remove} />
    </>
  )
}
