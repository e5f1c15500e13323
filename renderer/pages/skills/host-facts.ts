import { create } from "zustand"
import type { MarketplaceCapability } from "../../../common/host/skills.ts"
import { hostApi } from "../../core/host/host-api.ts"

interface HostFacts {
  /** The folder of the user's skills. */
  folder: string
  marketplace?: MarketplaceCapability
}

/** Facts that the page requests at each visit. Until the response arrives, those of the last visit hold. */
export const useHostFacts = create<HostFacts>()(() => ({ folder: "~/.brantlix/skills" }))

export function loadHostFacts(): void {
  hostApi.brantlix
    .getSkillsDir()
    .then(folder => folder && useHostFacts.setState({ folder }))
    .catch(error => console.warn("Failed to find the folder of the skills:", error))
  hostApi.skills
    .fennoryCapability()
    .then(response =>
      useHostFacts.setState({ marketplace: response.success ? response.capability : undefined }),
    )
    .catch(error => {
      console.warn("Failed to ask for the skill marketplace:", error)
      useHostFacts.setState({ marketplace: undefined })
    })
}

export const isMarketplaceOpen = ({ marketplace }: HostFacts) =>
  Boolean(marketplace?.canInstall || marketplace?.canSearch)
