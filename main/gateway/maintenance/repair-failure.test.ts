import { constants } from "node:os"
import { expect, it } from "vitest"
import { repairFailure } from "./repair-failure.ts"

it("a launch that an exceeded quota prevents says so", () => {
  const exceeded = { code: "UNKNOWN", errno: -constants.errno.EDQUOT, syscall: "write" }
  const cause = Object.assign(new Error("UNKNOWN: unknown error, write"), exceeded)
  expect(repairFailure("it failed", cause, "/home/a").message).toContain("or your share of it, is full")
})
