import { basename } from "node:path"
import type { MarketplaceSkill } from "../../../../common/host/skills.ts"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import type { GatewayManager } from "../../../gateway/manager/gateway-manager.ts"
import { hasPlatformUrl } from "../../../lumarix/endpoints.ts"
import { hasPlatformApiKey } from "../../../lumarix/key-store.ts"
import { requestPlatformApi, requestPlatformApiJson } from "../../../lumarix/platform-api.ts"
import { type MarketplaceProvider, noMarketplace } from "./provider.ts"

interface Platform {
  hasPlatformUrl(): boolean
  hasPlatformApiKey(): boolean
  requestPlatformApi(path: string, options?: { method?: string }): Promise<Response>
  requestPlatformApiJson(path: string): Promise<unknown>
}

const lumarix: Platform = {
  hasPlatformUrl,
  hasPlatformApiKey,
  requestPlatformApi,
  requestPlatformApiJson,
}

/** Creates the platform's marketplace, which requires an account there. */
export function createLumarixSkillMarketplace(
  gateway: Pick<GatewayManager, "rpc">,
  platform: Platform = lumarix,
): MarketplaceProvider {
  const request = async (path: string, what: string) =>
    unwrap(await platform.requestPlatformApiJson(`/tessro/skill/${path}`), what)

  return {
    getCapability() {
      if (!platform.hasPlatformUrl()) return noMarketplace.getCapability()
      const isOpen = platform.hasPlatformApiKey()
      const missing = isOpen ? {} : { reason: "api-key-required" }
      return { mode: "lumarix", canSearch: isOpen, canInstall: isOpen, ...missing }
    },

    async search({ query, limit }) {
      const wanted = trimmedText(query)
      const parameters = new URLSearchParams({
        ...(wanted && { query: wanted }),
        ...(limit && { pageSize: String(Math.min(limit, 100)) }),
      })
      const data = await request(`catalog?${parameters}`, "Skill catalog request")
      return Array.isArray(data) ? data.filter(isPlainObject).flatMap(readOffer) : []
    },

    async install({ slug, version }) {
      const wanted = version ? `?${new URLSearchParams({ version })}` : ""
      const detail = await request(`${encodeURIComponent(slug.trim())}${wanted}`, "Skill detail request")
      if (!isPlainObject(detail) || !trimmedText(detail.archiveUrl) || !trimmedText(detail.sha256)) {
        throw new Error("Skill archive metadata is unavailable")
      }
      const { installSkillArchive } = await import("../archive/install-archive.ts")
      const { baseDir } = await installSkillArchive({ ...detail, provider: "lumarix" })
      const installed = basename(baseDir)
      // A failure of these two requests doesn't undo the install.
      const record = new URLSearchParams({ version: trimmedText(detail.version) ?? "" })
      platform
        .requestPlatformApi(`/tessro/skill/${installed}/install-record?${record}`, { method: "POST" })
        .catch(() => {})
      const { skillKeyOf } = await import("./installed-skills.ts")
      const skillKey = await skillKeyOf(installed)
      await gateway.rpc("skills.update", { skillKey, enabled: true }).catch(() => {})
    },
  }
}

/** Keeps only the text fields of an offer: what the platform leaves open can be null. */
function readOffer(entry: JsonObject): MarketplaceSkill[] {
  const texts: Record<string, string> = {}
  for (const [field, value] of Object.entries(entry)) {
    const text = trimmedText(value)
    if (text) texts[field] = text
  }
  const { slug } = texts
  return slug ? [{ ...texts, slug, name: texts.name ?? slug }] : []
}

/** Returns the data in the platform's response. Throws if the response reports an error. */
function unwrap(response: unknown, what: string): unknown {
  const { code, msg, data } = isPlainObject(response) ? response : {}
  if (typeof code === "number" && code !== 200)
    throw new Error(trimmedText(msg) ?? `${what} failed (${code})`)
  return data
}
