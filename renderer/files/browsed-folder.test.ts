import { expect, test, vi } from "vitest"
import { hostApi } from "../core/host/host-api.ts"
import { browseFolder, lendFolder, returnFolder } from "./browsed-folder.ts"

test("after a page of another folder the browsed one is listed last again, however long each takes", async () => {
  const listed: string[] = []
  const waiting = [0, 20, 0]
  vi.spyOn(hostApi.files, "listTree").mockImplementation(async folder => {
    await new Promise(resolve => setTimeout(resolve, waiting.shift()))
    listed.push(folder)
    return { ok: false, error: "notFound" }
  })
  await browseFolder("/w", false)
  lendFolder("/skills/a/")
  returnFolder()
  await vi.waitFor(() => expect(listed).toEqual(["/w", "/skills/a/", "/w"]))
})
