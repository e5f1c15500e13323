/*
 * Turns requests about marketplace skills into calls on the current provider or on the functions
 * for installed skills, and answers with a result object. Handlers that go through `toResult`
 * don't reject when their work does: they resolve to `success: false` with the error's message.
 * `hidePlatformKey` wraps the whole set.
 */
import type { HostService } from "../../../../common/host-api.ts"
import { messageOf, trimmedText } from "../../../core/text-of.ts"
import { refreshPlatformSkillBundle } from "../bundle/refresh-bundle.ts"
import { hidePlatformKey } from "../hide-platform-key.ts"
import { listInstalled, uninstall } from "./installed-skills.ts"
import { openSkillFolder, openSkillReadme } from "./open-skill.ts"
import { getMarketplaceProvider } from "./provider.ts"

/** The actions for installing skills from a marketplace, and for managing installed ones. */
export const marketplaceActions = hidePlatformKey({
  // The provider is looked up at each call, so one that is set later takes effect without
  // recreating the actions.
  fennoryCapability: async () => ({
    success: true,
    capability: getMarketplaceProvider().getCapability(),
  }),
  fennoryList: () => toResult(async () => ({ results: await listInstalled() })),
  fennorySearch: payload =>
    toResult(async () => ({ results: await getMarketplaceProvider().search({ ...payload }) })),
  fennoryInstall: payload =>
    done(getMarketplaceProvider().install({ slug: slugIn(payload), version: trimmedText(payload?.version) })),
  fennoryUninstall: payload => done(uninstall(slugIn(payload), trimmedText(payload?.baseDir))),
  fennoryOpenSkillReadme: payload => done(openSkillReadme({ ...payload })),
  fennoryOpenSkillPath: payload => done(openSkillFolder({ ...payload })),
  applyPreinstalledUpdatesFromGitHub: refreshPlatformSkillBundle,
} satisfies Partial<HostService<"skills">>)

const slugIn = (payload: { slug: string } | undefined) => trimmedText(payload?.slug) ?? ""

/**
 * The work has already started when it gets here, so its rejection is caught, but not an error
 * thrown before the promise existed.
 */
const done = (work: Promise<void>) => toResult(() => work.then(() => ({})))

async function toResult<Result extends object>(work: () => Promise<Result>) {
  try {
    // The `await` has to stay inside the `try`, or a rejection would pass the `catch` by. Fields
    // of the result come after `success` and would override it.
    return { success: true as const, ...(await work()) }
  } catch (error) {
    return { success: false as const, error: messageOf(error) }
  }
}
