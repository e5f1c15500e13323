import { beforeEach, expect, test, vi } from "vitest"
import { createPersistentMap } from "./persistent-map.ts"

const disk = vi.hoisted(() => ({
  values: new Map<string, unknown>(),
  failingReads: {} as Record<string, number>,
}))
vi.mock("./persistent-storage.ts", () => ({
  async readPersistent(key: string) {
    const failing = disk.failingReads[key] ?? 0
    disk.failingReads[key] = failing - 1
    if (failing > 0) throw new Error("The database is closing.")
    return disk.values.get(key)
  },
  writePersistent: async (key: string, value: unknown) => void disk.values.set(key, structuredClone(value)),
}))

async function startPage(failingReads: Record<string, number> = {}) {
  disk.failingReads = failingReads
  const prompts = createPersistentMap<string, string>("prompts", {
    idOf: prompt => prompt,
    toStored: prompt => prompt,
    fromStored: prompt => prompt,
  })
  await prompts.whenRead
  return prompts
}

beforeEach(() => {
  disk.values = new Map([["prompts", ["old"]]])
})

test.each([0, 1, 2, 4])("no stored value is lost if reading fails %i times", async failingReads => {
  const { values, save } = await startPage({ prompts: failingReads })
  for (const prompt of ["new", "newest"]) {
    values.set(prompt, prompt)
    await save()
  }
  const next = await startPage()
  expect([...next.values.keys()]).toEqual(["old", "new", "newest"])
  next.values.delete("new")
  await next.save()
  expect([...(await startPage()).values.keys()]).toEqual(["old", "newest"])
})

test("what was stored separately survives another start whose reads fail", async () => {
  disk.values.set("prompts-separate", ["new"])
  const { values, save } = await startPage({ prompts: 4, "prompts-separate": 2 })
  values.set("newest", "newest")
  await save()
  expect([...(await startPage()).values.keys()]).toEqual(["old", "new", "newest"])
})

test("a value that can't be converted stays stored", async () => {
  const fromStored = () => {
    throw new Error("The value is from another version.")
  }
  const toStored = (prompt: string) => prompt
  const { values, whenRead, save } = createPersistentMap<string, string>("prompts", {
    idOf: toStored,
    toStored,
    fromStored,
  })
  values.set("new", "new")
  await whenRead
  await save()
  expect([...(await startPage()).values.keys()]).toEqual(["old", "new"])
})
