import { expect, test, vi } from "vitest"
import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { useChatStore } from "../../../chat-state/use-chat-store.ts"
import { getDraft, setDraft } from "../draft.ts"
import { selectedSkill, selectSkill } from "./selected-skill.ts"

vi.mock("../../../core/persistent-storage.ts", () => ({
  readPersistent: async () => undefined,
  writePersistent: async () => {},
}))

const report = { name: "report", aliases: ["weekly"] } as QuickAccessSkill

test("a skill stays selected while the draft contains one of its names", () => {
  setDraft({ text: "/report  Go" })
  selectSkill(report)
  setDraft({ text: "/weekly  Go" })
  expect(selectedSkill()).toBe(report)
  setDraft({ text: "/report Go" })
  expect(selectedSkill()).toBeNull()
})

test("switching the agent removes the selected skill by all its names, but not what the user typed", () => {
  setDraft({ text: "Please /weekly  do src/report  and /letters  it" })
  selectSkill(report)
  useChatStore.setState({ currentAgentId: "another" })
  expect(getDraft().text).toBe("Please do src/report  and /letters  it")
  expect(selectedSkill()).toBeNull()
})
