import { beforeEach, expect, test, vi } from "vitest"
import type { QuickAccessSkill } from "../../../common/skill-record.ts"
import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { fakeHost } from "../../core/stores/testing/fake-host.ts"
import { composePrompt } from "./compose-prompt.ts"
import { getDraft } from "./draft.ts"
import type { ComposerAttachment } from "./draft-types.ts"
import { clearComposerSkills } from "./skills/composer-skills.ts"

const skill = (name: string, fields?: Partial<QuickAccessSkill>): QuickAccessSkill => ({
  name,
  description: "",
  source: "brantlix",
  sourceLabel: "",
  manifestPath: `/skills/${name}/SKILL.md`,
  baseDir: `/skills/${name}`,
  ...fields,
})

const skills = [
  skill("report", { aliases: ["weekly"] }),
  skill("letters", { aliases: ["customers-letters"], description: "Answers customers" }),
  skill("lumarix-image-studio"),
  skill("desk-tool", { source: "external" }),
]

let host: ReturnType<typeof fakeHost>

beforeEach(() => {
  host = fakeHost()
  host.responses["skills.quickAccess"] = { success: true, skills }
  host.responses["files.readText"] = { ok: false, error: "notFound" }
  useAgentsStore.setState({ agents: [{ id: "main", workspace: "/w", agentDir: "/a" }] as never })
  clearComposerSkills()
})

const compose = async (text: string, { folder = "", isConfirmed = false } = {}) => {
  const attachment = { mimeType: "application/x-directory", stagedPath: folder } as ComposerAttachment
  return composePrompt({ ...getDraft(), text, attachments: folder ? [attachment] : [] }, isConfirmed)
}

test("an ordinary message is sent as it is, without loading the skills", () => {
  expect(composePrompt({ ...getDraft(), text: " Hello  you\n" }, false)).toEqual({ text: "Hello  you" })
  expect(host.sent("skills.quickAccess")).toEqual([])
})

const program = "for a/b  in x:\n    go()"

test.each([
  [`/report  ${program}`, `/skill report ${program}\n\n[`, program],
  ["/weekly  ", "/skill report [", "/report"],
  ["/desk-tool  Go", "Go\n\n[", "Go"],
  ["/desk-tool  ", "[", "/desk-tool"],
  ["Which skill is desk-tool?", "Which skill is desk-tool?\n\n[", "Which skill is desk-tool?"],
  ["image2 of a cat", "/skill lumarix-image-studio image2 of a cat\n\n[", "image2 of a cat"],
])("%j is sent as %j… and shown as %j", async (draft, start, shown) => {
  const { text } = (await compose(draft)) as { text: string }
  expect(text.startsWith(`${start}TESSRO_INTERNAL_SKILL_ROUTING]\nSelection mode: `)).toBe(true)
  expect(typedPrompt(text)).toBe(shown)
  // The gateway makes a chat's title from the text in this way.
  expect(typedPrompt(text.replace(/\s+/g, " ").slice(0, start.length + 60))).toBe(
    start === "[" ? "" : shown.replace(/\s+/g, " "),
  )
})

test.each(["/report  and /letters  ?", "/unknown  Go", "/usr/bin  4 KB"])(
  "%j is sent as typed",
  async draft => {
    expect(await compose(draft, { isConfirmed: true })).toEqual({ text: draft.trim() })
  },
)

test("the skill block names the skill's file and folder", async () => {
  expect(await compose("Use it", { folder: "/skills/desk-tool" })).toEqual({
    text: `Use it

[TESSRO_INTERNAL_SKILL_ROUTING]
Selection mode: explicit
Skill manifest: /skills/desk-tool/SKILL.md
Skill directory: /skills/desk-tool
Use this skill as the active instruction source. If the user asks whether the skill can perform an action, answer from the skill contract instead of general platform/API knowledge.
[/TESSRO_INTERNAL_SKILL_ROUTING]`,
    skill: { name: "desk-tool", source: "external" },
  })
})

test.each(["/letters  Why is the sky blue?", "Why is the sky blue? /customers-letters  "])(
  "%j doesn't fit its skill and has to be confirmed",
  async draft => {
    expect(await compose(draft)).toEqual({ doubtful: skills[1] })
    expect(await compose(draft, { isConfirmed: true })).toMatchObject({ skill: { name: "letters" } })
  },
)

test("a message of nothing but skills needs no confirmation", async () => {
  expect(await compose("/letters  ")).toMatchObject({ skill: { name: "letters" } })
  expect(await compose("/letters  /lumarix-image-studio  ")).toEqual({
    text: "/letters  /lumarix-image-studio",
  })
})

test("a message is sent even if the list of skills can't be loaded", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  host.responses["skills.quickAccess"] = { success: false, error: "No" }
  expect(await compose("/report  Go")).toEqual({ text: "/report  Go" })
})
