import { describe, expect, test } from "vitest"
import type { HostServices } from "../../../common/host-api.ts"
import { createHostDispatcher } from "./host-dispatcher.ts"
import { HostApiRegistry } from "./host-registry.ts"

const unprintable = Object.create(null)

const actions = {
  echo: (payload: unknown) => payload,
  countArguments: (...payload: unknown[]) => payload.length,
  nothing: () => {},
  throwText: () => {
    throw "no luck"
  },
  reject: () => Promise.reject(new Error("too late")),
  throwUnprintable: () => {
    throw unprintable
  },
  version: 7,
}
const dispatch = createHostDispatcher({ app: actions } as unknown as HostServices)

test.each([
  [
    "a request that isn't an object",
    null,
    { ok: false, error: { code: "VALIDATION", message: "Invalid host request format" } },
  ],
  [
    "a number as id",
    { id: 7, module: "app", action: "echo" },
    { id: "7", ok: false, error: { code: "VALIDATION" } },
  ],
  [
    "an id that isn't a string",
    { id: unprintable, module: "app", action: "echo" },
    { id: "[object Object]", ok: false },
  ],
  [
    "no module",
    { id: "a", module: "", action: "echo" },
    { id: "a", ok: false, error: { code: "VALIDATION" } },
  ],
  ["no id", { module: "app", action: "echo" }, { id: "", ok: false, error: { code: "VALIDATION" } }],
  [
    "an unknown module",
    { id: "a", module: "nope", action: "x" },
    { id: "a", ok: false, error: { code: "UNSUPPORTED", message: "Unsupported host request: nope.x" } },
  ],
  ["an inherited method", { id: "a", module: "app", action: "toString" }, { error: { code: "UNSUPPORTED" } }],
  [
    "an action that isn't a function",
    { id: "a", module: "app", action: "version" },
    { error: { code: "UNSUPPORTED" } },
  ],
  ["a payload", { id: "a", module: "app", action: "echo", payload: [1] }, { id: "a", ok: true, data: [1] }],
  ["no payload", { id: "a", module: "app", action: "countArguments" }, { id: "a", ok: true, data: 0 }],
  [
    "a thrown string",
    { id: "a", module: "app", action: "throwText" },
    { error: { code: "INTERNAL", message: "no luck" } },
  ],
  [
    "a rejection",
    { id: "a", module: "app", action: "reject" },
    { error: { code: "INTERNAL", message: "too late" } },
  ],
  [
    "a thrown value that can't be printed",
    { id: "a", module: "app", action: "throwUnprintable" },
    { error: { code: "INTERNAL" } },
  ],
])("the dispatcher returns the right response for %s", async (_name, request, response) => {
  expect(await dispatch(request)).toMatchObject(response)
})

test("a response has no id or data if there is none", async () => {
  expect(await dispatch(null)).not.toHaveProperty("id")
  expect(await dispatch({ id: "a", module: "app", action: "nothing" })).toStrictEqual({ id: "a", ok: true })
})

describe("contributions of extensions", () => {
  const contribute = (registry: HostApiRegistry, owner: string, module: string, action = "run") =>
    registry.registerExtensionContributions(owner, [{ module, actions: { [action]: () => owner } }])

  test("invalid names are rejected, and an action that is taken stays with its owner", () => {
    const registry = new HostApiRegistry()
    registry.registerCoreServices({ gateway: { status: () => "core" } } as unknown as HostServices)
    expect(() => contribute(registry, "x", "7up")).toThrow("Invalid host API module: 7up")
    expect(() => contribute(registry, "x", "notes", "a.b")).toThrow("Invalid host API action: a.b")
    expect(() => contribute(registry, "x", "gateway", "status")).toThrow(
      "Host API action already registered: gateway.status",
    )
    expect(registry.resolve("gateway", "status")?.()).toBe("core")
  })

  test("removing them keeps what another owner has registered since", () => {
    const registry = new HostApiRegistry()
    const removeFirst = contribute(registry, "first", "notes")
    removeFirst()
    expect(registry.modules.size).toBe(0)
    contribute(registry, "second", "notes")
    removeFirst()
    expect(registry.resolve("notes", "run")?.()).toBe("second")
  })
})
