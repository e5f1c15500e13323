import { expect, it } from "vitest"
import { chooseProtocolVersion } from "./protocol-version.ts"

it.for<[version: string, protocol: number]>([
  ["2026.5.19", 3],
  ["2026.5.20-beta.1", 4],
  ["2026.10.1", 4],
  ["2026.5", 3],
  ["v2026.7.1", 3],
])("the gateway's version %s uses protocol %i", ([version, protocol]) => {
  expect(chooseProtocolVersion(version)).toBe(protocol)
})
