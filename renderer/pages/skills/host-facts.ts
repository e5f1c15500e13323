import { create } from "zustand"
import type { MarketplaceCapability } from "../../../common/host/skills.ts"
import { hostApi } from "../../core/host/host-api.ts"

interface HostFacts {
  /** Where the user's skills lie. */
  folder: string
  marketplace?: MarketplaceCapability
}

/** What the page asks at each visit. Until there is an answer, that of the last visit holds. */
export const useHostFacts = create<HostFacts>()(() => ({ folder: "~/.brantlix/skills" }))

export function loadHostFacts(): void {
  hostApi.brantlix
    .getSkillsDir()
    .then(folder => folder && useHostFacts.setState({ folder }))
    .catch(error => console.warn("Failed to find the folder of the skills:", error))
  hostApi.skills
    .fennoryCapability()
    .then(answer => useHostFacts.setState({ marketplace: answer.success ? answer.capability : undefined }))
    .catch(error => {
      console.warn("Failed to ask for the skill marketplace:", error)
      useHostFacts.setState({ marketplace: undefined })
    })
}

export const isMarketplaceOpen = ({ marketplace }: HostFacts) =>
  Boolean(marketplace?.canInstall || marketplace?.canSearch)
