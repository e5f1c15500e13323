import { diagnostics } from "../diagnostics/index.ts"
import { createLumarixSkillMarketplace } from "../skills/marketplace/lumarix-marketplace.ts"
import { noMarketplace } from "../skills/marketplace/provider.ts"
import type { Extension, ExtensionContext } from "./extension.ts"

type Make = (context: ExtensionContext) => Omit<Extension, "id">

const makers: [id: string, make: Make][] = [
  ["builtin/fennory-marketplace", () => ({ setup() {}, ...noMarketplace })],
  [
    "builtin/lumarix-skill-marketplace",
    ({ gatewayManager }) => ({ setup() {}, ...createLumarixSkillMarketplace(gatewayManager) }),
  ],
  ["builtin/diagnostics", () => diagnostics],
]

export const builtinExtensionIds = makers.map(([id]) => id)

/** Creates a new extension at each call. Returns undefined if the id isn't that of a built-in one. */
export function makeBuiltinExtension(id: string, context: ExtensionContext): Extension | undefined {
  const make = makers.find(([known]) => known === id)?.[1]
  return make && { id, ...make(context) }
}
