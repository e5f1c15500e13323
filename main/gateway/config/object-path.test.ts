/*
 * Checks that `setAt` puts the value on a fresh object, not on `Object.prototype`.
 */
import { expect, test } from "vitest"
import { setAt } from "./object-path.ts"

test("setting a value by its path can't change the prototype of all objects (prototype pollution)", () => {
  setAt({ channels: {} }, "channels.__proto__.enabled", true)
  expect(Object.hasOwn(Object.prototype, "enabled")).toBe(false)
})
