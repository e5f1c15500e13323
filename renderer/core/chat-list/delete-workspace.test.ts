import { toast } from "sonner"
import { beforeEach, expect, test, vi } from "vitest"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { initTranslations } from "../i18n.ts"
import { useSettingsStore } from "../stores/settings.ts"
import { fakeHost } from "../stores/testing/fake-host.ts"
import { deleteUnavailableWorkspace } from "./delete-workspace.ts"

const host = fakeHost()
const showError = vi.spyOn(toast, "error")
initTranslations("en")

const keys = ["1", "2", "3", "4", "5"]
const removeWorkspace = vi.fn(async () => {})
const page = { hash: "#/settings" }

/** Sets what the main process returns for the folder, and which of the chats can't be deleted. */
function setUp(folder: unknown, failedKeys: string[] = []) {
  host.responses["files.resolveWorkspaceContext"] = folder
  useChatStore.setState({
    sessions: keys.map(key => ({ key, workspacePath: "/w/gone" })),
    currentSessionKey: "1",
    deleteSessions: async wanted => {
      const deletedKeys = wanted.filter(key => !failedKeys.includes(key))
      useChatStore.setState({ sessions: failedKeys.map(key => ({ key, workspacePath: "/w/gone" })) })
      return { deletedKeys, failedKeys }
    },
  })
  useSettingsStore.setState({ removeWorkspace })
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.stubGlobal("location", page)
  page.hash = "#/settings"
})

test("a missing workspace is removed with its last chat, and the page shows another chat", async () => {
  setUp({ ok: false, error: "notFound" })
  expect(await deleteUnavailableWorkspace("/w/gone")).toBe(true)
  expect(removeWorkspace).toHaveBeenCalledWith("/w/gone")
  expect(showError).not.toHaveBeenCalled()
  expect(page.hash).toBe("/")
})

test("a missing workspace stays if some of its chats can't be deleted", async () => {
  setUp({ ok: false, error: "notFound" }, ["1", "4"])
  await deleteUnavailableWorkspace("/w/gone")
  expect(removeWorkspace).not.toHaveBeenCalled()
  expect(showError).toHaveBeenCalledWith("2 sessions could not be deleted and remain in the workspace.")
  expect(page.hash).toBe("#/settings")
})

test.each([
  ["the folder exists again", { ok: true }, 0],
  ["the folder can't be checked", new Error("no answer"), 1],
])("nothing is deleted if %s", async (_, answer, errors) => {
  setUp(answer)
  expect(await deleteUnavailableWorkspace("/w/gone")).toBe(false)
  expect(useChatStore.getState().sessions).toHaveLength(5)
  expect(removeWorkspace).not.toHaveBeenCalled()
  expect(showError).toHaveBeenCalledTimes(errors)
})
