import { expect, test } from "vitest"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { type GatewaySkill, mergeGatewaySkills } from "./merge-gateway-skills.ts"

const skill = (id: string, fields: Partial<SkillRecord> = {}): SkillRecord => ({
  id,
  slug: id,
  name: id,
  description: "",
  enabled: true,
  icon: "📦",
  config: {},
  isCore: false,
  isBundled: false,
  source: "brantlix-managed",
  baseDir: "",
  filePath: "",
  ...fields,
})

test("a gateway skill is merged into the local one with the same folder, which takes over its id", () => {
  const local = [skill("foo", { baseDir: "c:/skills/foo", config: { apiKey: "k" }, description: "Local" })]
  const entry: GatewaySkill = {
    skillKey: "foo-key",
    name: "Foo",
    baseDir: "C:\\Skills\\Foo\\",
    disabled: true,
    config: { env: { A: "1" } },
  }
  expect(mergeGatewaySkills(local, [entry])).toEqual([
    expect.objectContaining({
      id: "foo-key",
      slug: "foo",
      name: "Foo",
      description: "Local",
      enabled: false,
      config: { apiKey: "k", env: { A: "1" } },
    }),
  ])
})

test.each<[GatewaySkill, boolean]>([
  [{ skillKey: "skill-creator", bundled: true, source: "brantlix-extra" }, true],
  [{ skillKey: "shipped", bundled: true, source: "brantlix-extra" }, false],
  [{ skillKey: "plugin", source: " Brantlix-Plugin " }, true],
  [{ skillKey: "managed", source: "brantlix-managed" }, false],
])("the gateway skill %j is shown without a local one: %j", (entry, shown) => {
  expect(mergeGatewaySkills([], [entry])).toHaveLength(Number(shown))
})

test("enabled skills come first, then core ones, then by name", () => {
  const local = [skill("b"), skill("off", { enabled: false }), skill("a"), skill("skill-creator")]
  const merged = mergeGatewaySkills(local, [{ skillKey: "skill-creator", bundled: true, always: true }])
  expect(merged.map(({ id }) => id)).toEqual(["skill-creator", "a", "b", "off"])
})
